import { afterEach, expect, test } from 'vitest';
import { writeLetterhead } from '../../editing/letterhead/write-letterhead.ts';
import { toggleCheckMark } from '../../editing/own-text/check-mark.ts';
import { readOwnTexts } from '../../editing/own-text/own-text.ts';
import type { Slot } from '../../forms/slots/slot.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { closedDrafts } from '../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { undoEdit } from '../../workspace/documents/undo.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { cropAutomatically } from '../format/crop-commands.ts';
import { numberedPages, pageOrder } from '../pages-fixture.ts';
import { writePageStep } from './page-steps.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

const open = async () => (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(4))))!;
const contentOf = (id: string) => loadPdf(getDocument(id)!.bytes);

test('steps on pages and ticks that no copy held are taken again after a crash, but none that was undone', async () => {
  const id = await open();
  const slot: Slot = { kind: 'check', filled: false, x1: 50, y1: 50, x2: 60, y2: 60 };
  await writePageStep(id, { label: 'Löschen', step: { kind: 'delete', pages: [0] } });
  await toggleCheckMark(id, 1, slot);
  await writePageStep(id, { label: 'Verschieben', step: { kind: 'move', pages: [0], place: 3 } });
  await writePageStep(id, { label: 'Leere Seite', step: { kind: 'blank', place: 0 } });
  await undoEdit(id);
  const kept = structuredClone(closedDrafts(id, 0));
  expect(pageOrder(await contentOf(id))).toEqual([2, 3, 1]);

  const again = await open();
  // The tick is written twice, as if a copy already had it.
  reopenDrafts(again, {}, [kept[0], kept[1], ...kept.slice(1)]);
  await writeDrafts(again);
  const doc = await contentOf(again);
  expect(pageOrder(doc)).toEqual([2, 3, 1]);
  expect(readOwnTexts(doc, 2).map(({ text }) => text)).toEqual(['X']);
});

test('an automatic crop and a letterhead that no copy held are written again after a crash', async () => {
  const pages = await numberedPages(2);
  pages.getPage(1).drawRectangle({ x: 100, y: 100, width: 50, height: 80 });
  const bytes = await savePdf(pages);
  const openPages = async () => (await openDocumentBytes('Akte.pdf', bytes))!;
  const result = async (id: string) => {
    const doc = await contentOf(id);
    const [first] = doc.getPages();
    return [doc.getPage(1).getCropBox(), new TextDecoder().decode(readPageContent(doc, first)).includes('/Background')];
  };

  const id = await openPages();
  await cropAutomatically(id, [1]);
  await writeLetterhead(id, 'Hintergrund', 'first', async () => ({ color: [1, 0, 0] }));
  const kept = structuredClone(closedDrafts(id, 0));
  const [crop] = await result(id);
  expect(crop).not.toEqual(pages.getPage(1).getMediaBox());

  const again = await openPages();
  reopenDrafts(again, {}, kept);
  await writeDrafts(again);
  expect(await result(again)).toEqual([crop, true]);
});
