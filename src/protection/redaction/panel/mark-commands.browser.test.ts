import { afterEach, expect, test } from 'vitest';
import { numberedPages } from '../../../pages/pages-fixture.ts';
import { savePdf } from '../../../pdf/document.ts';
import { closedDrafts } from '../../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { reopenDrafts, writeDrafts } from '../../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { markPlaces, redactionMarksOf } from './mark-commands.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

test('a mark whose edit a crash has ended is set again where the letters stand', async () => {
  const bytes = await savePdf(await numberedPages(2));
  const [id, again] = [await openDocumentBytes('Akte.pdf', bytes), await openDocumentBytes('Akte.pdf', bytes)];
  const rect: [number, number, number, number] = [20, 30, 80, 60];
  const marking = markPlaces(id!, 'Text markieren', Promise.resolve([{ page: 2, rect }]), { reason: 'Datenschutz' });
  await expect.poll(() => closedDrafts(id!, 0)).toHaveLength(1);
  reopenDrafts(again!, {}, structuredClone(closedDrafts(id!, 0)));
  await Promise.all([marking, writeDrafts(again!)]);
  const { rows } = await redactionMarksOf(getDocument(again!)!);
  expect(rows).toMatchObject([{ pageNumber: 2, reason: 'Datenschutz', rect }]);
});
