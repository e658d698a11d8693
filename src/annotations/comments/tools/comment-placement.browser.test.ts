import { afterEach, expect, test, vi } from 'vitest';
import type { PlacePick } from '../../../viewer/placing/placement-mode.ts';
import { closedDrafts } from '../../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { makeForm } from '../../../workspace/documents/fixtures/form.ts';
import { reopenDrafts } from '../../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { commentPlacement, type PlacingValues } from './comment-placement.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

const PICK: PlacePick = { page: 1, rect: [50, 50, 90, 80], start: [50, 50], end: [90, 80], scale: 1, click: false };

test.each([
  ['rect', 'Square'],
  ['arrow', 'Line'],
  ['stamp', 'Stamp'],
] as const)('a comment that was still being written at a crash is written again (%s)', async (tool, subtype) => {
  const bytes = await makeForm();
  const subtypes = async (id: string) => {
    const page = await getDocument(id)!.proxy.getPage(1);
    return (await page.getAnnotations()).map((one) => one.subtype).filter((one) => one !== 'Widget');
  };
  const values: PlacingValues = { tool, pen: '#B8243C', width: '2', stamp: 'Approved', fill: false, opacity: 1 };
  const first = (await openDocumentBytes('Scan.pdf', bytes))!;
  const { onPlace } = commentPlacement(first, values, () => {})!;
  onPlace(PICK);
  const kept = structuredClone(closedDrafts(first, 0));
  await vi.waitFor(async () => expect(await subtypes(first)).toEqual([subtype]), { timeout: 20_000 });

  const second = (await openDocumentBytes('Scan.pdf', bytes))!;
  reopenDrafts(second, {}, kept);
  await vi.waitFor(async () => expect(await subtypes(second)).toEqual([subtype]), { timeout: 20_000 });
});
