/*
 * Checks that leaving a place at the end of a page leads on to the next page. Each test draws two
 * equal pages, opens the last place of the first one with a typed text, and calls finishPlacement
 * with the direction that the key stands for. The result is read from textPlacementStore, which
 * the tests share, so each of them empties it at the end.
 */
import { rgb } from '@cantoo/pdf-lib';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { loadPageSlots } from '../../forms/slots/page-slots.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openTestDocument, showDocument } from '../../viewer/view-fixture.tsx';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { contribute } from '../../workspace/tools/contributed.ts';
import { TextEditors } from '../text-editors/text-editors.tsx';
import { finishPlacement } from './finish-placement.ts';
import { placementForSlot, textPlacementStore } from './text-placement.ts';

beforeAll(() => contribute({ mainViewParts: [async () => TextEditors] }));
afterEach(() => documentStore.setState({ docs: [], active: null }));

test('Tab leads from the last place of a page to the first of the next one, and back to what was typed', async () => {
  const pdf = await createPdf();
  for (let index = 0; index < 2; index++) {
    const page = pdf.addPage([300, 300]);
    for (const y of [200, 100]) page.drawLine({ start: { x: 50, y }, end: { x: 250, y }, thickness: 0.7 });
  }
  const doc = await openTestDocument(await savePdf(pdf));
  const shown = await showDocument(doc);
  // The page, the line and the text of the open place. The lines lie at 200 and 100, so 2 means
  // the upper one and 1 the lower one.
  const place = () => {
    const { open, draft } = textPlacementStore.getState();
    return open && [open.page, Math.round((open.cell?.y1 ?? 0) / 100), draft.text];
  };
  try {
    const last = (await loadPageSlots(doc, 1)).slots.at(-1)!;
    textPlacementStore.getState().set(placementForSlot(doc.id, 1, last));
    textPlacementStore.getState().patch({ text: 'Ende' }, true);
    await finishPlacement('right');
    expect(place()).toEqual([2, 2, '']);
    await finishPlacement('left');
    // Going back has to open the lower line of page 1 with its text, not as an empty place.
    expect(place()).toEqual([1, 1, 'Ende']);
  } finally {
    textPlacementStore.getState().set(null);
    shown.close();
    await doc.proxy.loadingTask.destroy();
  }
});

test('Enter in the last row of a table goes on in its column where the next page continues it', async () => {
  const pdf = await createPdf();
  for (let index = 0; index < 2; index++) {
    const page = pdf.addPage([300, 300]);
    // Two columns and two rows on each page: the last cell begins at x 150 and y 180. Going down
    // from there must keep the column and reach the top row of page 2, at y 200, not its first
    // cell at x 50.
    for (const [x, y] of [50, 150].flatMap((x) => [200, 180].map((y) => [x, y]))) {
      page.drawRectangle({ x, y, width: 100, height: 20, borderWidth: 0.7, borderColor: rgb(0, 0, 0) });
    }
  }
  const doc = await openTestDocument(await savePdf(pdf));
  const shown = await showDocument(doc);
  try {
    const last = (await loadPageSlots(doc, 1)).slots.at(-1)!;
    textPlacementStore.getState().set(placementForSlot(doc.id, 1, last));
    textPlacementStore.getState().patch({ text: 'Ende' }, true);
    await finishPlacement('down');
    const { open } = textPlacementStore.getState();
    expect([open?.page, open?.cell]).toMatchObject([2, { x1: 150, y1: 200 }]);
  } finally {
    textPlacementStore.getState().set(null);
    shown.close();
    await doc.proxy.loadingTask.destroy();
  }
});
