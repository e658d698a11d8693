/*
 * Draws PDFs with text at known places, shows them in a viewer, selects in the drawn text layer
 * and compares the resulting quads and caret with the drawing. Positions thus travel from the file
 * to the screen and back to PDF coordinates, and an error in a conversion shows as a distance. The
 * tests keep their view in one shared variable, closed after each of them, and wait for a page to
 * be drawn before they look up its text.
 */
import { degrees, StandardFonts } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { type PageView, pageElementsOf } from '../registry.ts';
import { rotateView } from '../view-commands.ts';
import { A5, makePages, openTestDocument, pageDrawn, type ShownView, showDocument } from '../view-fixture.tsx';
import { selectionCaret } from './selection-caret.ts';
import { selectionQuads } from './selection-quads.ts';

let shown: ShownView | undefined;
afterEach(() => {
  shown?.close();
  // Cleared so that a later test that fails before it shows a document doesn't close the same view
  // twice.
  shown = undefined;
});

/** The text layer's piece of text with exactly this content. */
function textNode(page: PageView, text: string): Text {
  const span = [...page.div.querySelectorAll('.textLayer span')].find(({ textContent }) => textContent === text);
  return span!.firstChild as Text;
}

/** Of equal letters: the layer of selectable text is set in a typeface of the machine, whose other widths differ. */
const [FIRST, SECOND] = ['nnnnnnnnnnn', 'uuuuuu'];

/** Two lines of 20 points that run in a direction on a cropped page, turned by the file. */
async function showLines(turn: number, angle: number) {
  const widths = { start: 0, end: 0 };
  const bytes = await makePages([A5, A5], async (pdf) => {
    const font = await pdf.embedFont(StandardFonts.Helvetica);
    // The selection will start after the sixth letter, so its quad should reach from this width to
    // that of all eleven: about 66.7 to 122.3 points.
    widths.start = font.widthOfTextAtSize(FIRST.slice(0, 6), 20);
    widths.end = font.widthOfTextAtSize(FIRST, 20);
    const page = pdf.getPage(0);
    page.setRotation(degrees(turn));
    // The visible area starts at (10, 20) instead of the origin. A conversion that ignored it
    // would be off by far more than the tolerance of 1.
    page.setCropBox(10, 20, 400, 560);
    const rotate = degrees(angle);
    const radians = (angle * Math.PI) / 180;
    const options = { font, size: 20, rotate };
    page.drawText(FIRST, { ...options, x: 200, y: 250 });
    // Moves 30 units down at a right angle to the text: to (200, 220) at 0°, to (230, 250) at 90°.
    // Letters of 20 points then don't overlap, so the lines stay two quads.
    page.drawText(SECOND, { ...options, x: 200 + 30 * Math.sin(radians), y: 250 - 30 * Math.cos(radians) });
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  return { id: doc.id, widths };
}

// The second row's two turns cancel out, so its text is upright on the screen. The last one has a
// slanted text, where the box around a caret is no longer a plain upright or flat line.
test.each([
  [0, 0, 0],
  [90, 90, 0],
  [0, 0, 270],
  [180, 30, 90],
])('selected lines become quads in the file: page turned %i°, text %i°, view %i°', async (turn, angle, view) => {
  const { id, widths } = await showLines(turn, angle);
  rotateView(id, view);
  const page = await pageDrawn(shown!.entry, 1);
  const [first, second] = [textNode(page, FIRST), textNode(page, SECOND)];
  getSelection()!.setBaseAndExtent(first, 6, second, 6);

  const [{ page: number, quads }, ...more] = selectionQuads(id);
  expect([number, quads.length, more.length]).toEqual([1, 2, 0]);
  const radians = (angle * Math.PI) / 180;
  // A quad lists its upper corners first, so corners 2 and 3 are the lower left and lower right.
  const [left, right] = [2, 3].map((corner) => {
    const [x, y] = [quads[0][corner * 2] - 200, quads[0][corner * 2 + 1] - 250];
    // Turns the offset back into the text's own frame. At 90° a corner at (4, 66.7) from the start
    // becomes 66.7 along and -4 up, so one set of limits fits all angles.
    return { along: x * Math.cos(radians) + y * Math.sin(radians), up: y * Math.cos(radians) - x * Math.sin(radians) };
  });
  expect(Math.abs(left.along - widths.start)).toBeLessThan(1);
  expect(Math.abs(right.along - widths.end)).toBeLessThan(1);
  // Around the baseline: some below, most above.
  expect(left.up).toBeLessThan(0);
  expect(left.up).toBeGreaterThan(-8);

  const caret = selectionCaret(id)!;
  expect(caret.before).toBe(FIRST.slice(0, 6));
  expect(caret.height).toBeGreaterThan(18);
  expect(caret.height).toBeLessThan(26);
  const [x, y] = [caret.point[0] - 200, caret.point[1] - 250];
  // The caret's point should lie on the baseline, so its distance across the text is near 0 at any
  // angle.
  expect(Math.abs(y * Math.cos(radians) - x * Math.sin(radians))).toBeLessThan(2);
});

test('at the start of a piece of text, only what stands directly before it counts as before', async () => {
  const bytes = await makePages([A5], (pdf) => {
    for (const [text, x] of [
      ['Rechts', 250],
      ['Links', 20],
    ] as const)
      pdf.getPage(0).drawText(text, { x, y: 300 });
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  // Rechts stands at the same height, so only its distance from Links can rule it out as the text
  // before.
  getSelection()!.collapse(textNode(await pageDrawn(shown.entry, 1), 'Links'), 0);
  expect(selectionCaret(doc.id)?.before).toBe('');
});

test('a selection over two pages gives the lines of each', async () => {
  const doc = await openTestDocument(await makePages([A5, A5]));
  shown = await showDocument(doc);
  const [first, second] = [await pageDrawn(shown.entry, 1), await pageDrawn(shown.entry, 2)];
  // Ends after the word on the second page, without its number; part of a line still counts as one
  // quad.
  getSelection()!.setBaseAndExtent(textNode(first, 'Seite 1'), 0, textNode(second, 'Seite 2'), 5);
  const found = selectionQuads(doc.id);
  expect(found.map(({ page, quads }) => [page, quads.length])).toEqual([
    [1, 1],
    [2, 1],
  ]);
  expect(pageElementsOf(shown.entry)).toHaveLength(2);
});
