/*
 * Searches generated scans for places, with entries written after the first search or before it.
 * After it, the stored result has to serve the new version of the document; before it, the picture
 * is searched without the entries. Both ways an entry has to mark its place as filled and not hide
 * it.
 */
import { expect, test, vi } from 'vitest';
import { addOwnText } from '../../editing/own-text/own-text.ts';
import type { TextStyle } from '../../editing/rich-text/rich-runs.ts';
import { SCAN, scannedPdf } from '../../ocr/scan-fixture.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { turnBox } from '../../pdf/text/page-turn.ts';
import { loadScanSlots } from './scan-slots.ts';
import { nextEmptySlot } from './slot.ts';

const STYLE: TextStyle = { font: { family: 'sans', bold: false, italic: false }, size: 12, color: [0, 0, 0] };

async function shownDocument(bytes: Uint8Array) {
  return { bytes, proxy: await openRenderDocument(bytes) };
}

test.each([
  ['upright', { slant: 0 }],
  ['slanted', { slant: 2 }],
  ['turned', { slant: 0, rotate: 90 }],
] as const)(
  'the lines of an %s scan are places to write, row by row, and taken once something stands there',
  async (_, how) => {
    const lines = ['Name: ______ Ort: _____', 'Tel.: ______ Fax: _____'];
    const form = await shownDocument(await scannedPdf([{ lines, ...how }]));
    const { slots, turn } = await loadScanSlots(form, 1);
    // Turned into reading direction, so that the same expectations fit all three scans.
    const asRead = slots.map((slot) => turnBox(slot, turn));
    expect(slots.map(({ kind, filled }) => [kind, filled])).toEqual(Array(4).fill(['line', false]));
    expect(asRead[0].x1).toBeLessThan(asRead[1].x1 - 100);
    expect(asRead.map(({ baseline, y1 }) => Math.round(baseline! - y1))).toEqual([2, 2, 2, 2]);
    expect(Math.abs(asRead[0].baseline! - asRead[2].baseline! - 27)).toBeLessThan(1);
    // Slots keep page coordinates, in which the rows of the turned scan run up or down. The step
    // therefore follows the order of the list, from the end of one row to the start of the next.
    expect(nextEmptySlot(slots, slots[1])).toBe(slots[2]);

    const changed = await loadPdf(form.bytes);
    await addOwnText(changed, 0, [slots[1].x1 + 4, slots[1].y1 + 4], 'Ulm', STYLE, turn);
    const next = await shownDocument(await savePdf(changed));
    // The spy has to stand before the second search. The entry changes the bytes but not the
    // picture, its placement, the crop box or the rotation, so the key stays the same and the
    // earlier slots are used again.
    const draw = vi.spyOn(await next.proxy.getPage(1), 'render');
    const after = await loadScanSlots(next, 1);
    expect(after.slots.map(({ filled }) => filled)).toEqual([false, true, false, false]);
    expect(draw).not.toHaveBeenCalled();
  },
);

test('marks and entries of an earlier day keep their places: the box can be unticked, and nobody is led to a written line', async () => {
  const document = await loadPdf(await scannedPdf([{ lines: ['□ ja', 'Name: ______ Ort: _____'] }]));
  await addOwnText(document, 0, [SCAN.left + 1, SCAN.height - SCAN.top + 1], 'X', STYLE);
  // 27 points is the distance between two rows. At most the first 8 points of an entry decide its
  // place, so this one fills the line behind "Name".
  await addOwnText(document, 0, [SCAN.left + 60, SCAN.height - SCAN.top - 27], 'Yılmaz', STYLE);
  const { slots } = await loadScanSlots(await shownDocument(await savePdf(document)), 1);
  expect(slots.map(({ kind, filled }) => [kind, filled])).toEqual([
    ['check', true],
    ['line', true],
    ['line', false],
  ]);
});
