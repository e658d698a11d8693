/*
 * Checks that a comment whose writing was cut short can be written again from its kept draft. Each
 * case places a comment in one document, copies the drafts at once, and hands them to a second
 * document opened from the same bytes. Both must end up with exactly one annotation of the
 * expected subtype.
 */
import { afterEach, expect, test } from 'vitest';
import type { PlacePick } from '../../../viewer/placing/placement-mode.ts';
import type { PageQuads } from '../../../viewer/selection/selection-quads.ts';
import { closedDrafts } from '../../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { makeForm } from '../../../workspace/documents/fixtures/form.ts';
import { reopenDrafts } from '../../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { commentPlacement, type PlacingValues } from './comment-placement.ts';
import { markSelectedText } from './marked-text.ts';

// The store is shared between the cases, so the documents of one must not stay open for the next.
afterEach(() => documentStore.setState({ docs: [], active: null }));

/**
 * `click` is false because the tools that drag ignore a mere click. The stamp uses only the page
 * and `start`, so one pick serves all of them.
 */
const PICK: PlacePick = { page: 1, rect: [50, 50, 90, 80], start: [50, 50], end: [90, 80], scale: 1, click: false };

const placeWith = (tool: PlacingValues['tool']) => (documentId: string) => {
  const values: PlacingValues = { tool, pen: '#B8243C', width: '2', stamp: 'Approved', fill: false, opacity: 1 };
  commentPlacement(documentId, values, () => {})!.onPlace(PICK);
};

const WORDS: PageQuads = {
  page: 1,
  quads: [[50, 80, 90, 80, 50, 60, 90, 60]],
  letters: [{ item: 0, text: 'Miete', start: 0, end: 5 }],
};

test.each([
  ['Square', placeWith('rect')],
  ['Line', placeWith('arrow')],
  ['Stamp', placeWith('stamp')],
  ['Underline', (documentId: string) => void markSelectedText(documentId, [WORDS], 'Underline')],
])('a comment that was still being written at a crash is written again (%s)', async (subtype, place) => {
  const bytes = await makeForm();
  // The form brings its own fields, which are left out of the comparison.
  const subtypes = async (id: string) => {
    const page = await getDocument(id)!.proxy.getPage(1);
    return (await page.getAnnotations()).map((one) => one.subtype).filter((one) => one !== 'Widget');
  };
  const first = (await openDocumentBytes('Scan.pdf', bytes))!;
  place(first);
  // Has to come before the first await: once the comment is written, there may be no draft left to
  // keep. The clone stays as it is when the drafts change later.
  const kept = structuredClone(closedDrafts(first, 0));
  await expect.poll(() => subtypes(first)).toEqual([subtype]);

  // The original bytes hold no comment yet, so what appears here can only come from the kept
  // draft.
  const second = (await openDocumentBytes('Scan.pdf', bytes))!;
  reopenDrafts(second, {}, kept);
  await expect.poll(() => subtypes(second)).toEqual([subtype]);
});
