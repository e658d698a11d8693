/** Shortens the first line of text of the first page that has one; the rest of the page must not change by a pixel. */

import type { PageViewport, PDFPageProxy } from 'pdfjs-dist';
import { replaceLineText } from '../../../src/editing/existing-text/edit-engine.ts';
import { TextEditError } from '../../../src/editing/existing-text/run-tools.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { pageTextItems } from '../../../src/pdf/text/page-text-items.ts';
import { groupTextLines, type TextLine } from '../../../src/pdf/text/text-lines.ts';
import { lookAtOriginal } from '../document-look.ts';
import type { SweepStep } from '../step.ts';

const PAGES_TO_TRY = 3;
const SCALE = 1.5;
const LONGEST_SIDE = 2000;

function pictureViewport(page: PDFPageProxy): PageViewport {
  const { width, height } = page.getViewport({ scale: 1 });
  // A page of 600 by 800 is drawn at 1.5, since 2000 / 800 is larger; one of 4000 by 3000 is drawn
  // at 0.5, which keeps its longer side at 2000 pixels.
  return page.getViewport({ scale: Math.min(SCALE, LONGEST_SIDE / Math.max(width, height)) });
}

async function drawPixels(page: PDFPageProxy): Promise<ImageData> {
  const viewport = pictureViewport(page);
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(viewport.width);
  canvas.height = Math.ceil(viewport.height);
  await page.render({ canvas, viewport }).promise;
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

/** Left, top, right and bottom of the line in the picture, with room for what rises above and hangs below it. */
function lineBox(page: PDFPageProxy, { origin: [x, y], dir: [ux, uy], width, size }: TextLine): number[] {
  // This must be the same viewport that drawPixels uses, or the box would not lie over the line in
  // the picture.
  const viewport = pictureViewport(page);
  // The corners are worked out in page units along the line and at right angles to it, so slanted
  // lines work too. A level line at (100, 700) with width 200 and size 10 spans 95 to 305 across
  // and 695 to 713 up.
  const corners = [-0.5 * size, width + 0.5 * size].flatMap((along) =>
    [-0.5 * size, 1.3 * size].map((up) =>
      viewport.convertToViewportPoint(x + ux * along - uy * up, y + uy * along + ux * up),
    ),
  );
  // The viewport turns the y axis round and may rotate the page, so which corner is leftmost or
  // topmost is known only after the conversion.
  const xs = corners.map(([left]) => left);
  const ys = corners.map(([, top]) => top);
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

/** Glyphs that the file draws itself reach as far as they like. */
function hasDrawnGlyphs(page: PDFPageProxy, { fontName }: TextLine): boolean {
  // Asking commonObjs for an object that hasn't arrived throws, hence the check first. A font that
  // isn't there counts as an ordinary one, so the pixels are compared.
  const font = page.commonObjs.has(fontName) ? page.commonObjs.get(fontName) : undefined;
  return (font as { isType3Font?: boolean } | undefined)?.isType3Font === true;
}

function countChangesOutside(before: ImageData, after: ImageData, [left, top, right, bottom]: number[]): number {
  // Seen as 32-bit numbers, the four colour bytes of a pixel are compared in one step, and an
  // index counts pixels, not bytes.
  const a = new Uint32Array(before.data.buffer);
  const b = new Uint32Array(after.data.buffer);
  let changes = 0;
  for (let index = 0; index < a.length; index++) {
    if (a[index] === b[index]) continue;
    // The pictures are read row by row: at a width of 1000, index 2345 is x 345 in row 2. Both
    // pictures must have the same size for equal indexes to mean the same place.
    const x = index % before.width;
    const y = Math.floor(index / before.width);
    if (x < left || x > right || y < top || y > bottom) changes++;
  }
  return changes;
}

async function editFirstLine(bytes: Uint8Array): Promise<void> {
  const original = await openRenderDocument(bytes);
  try {
    for (let number = 1; number <= Math.min(PAGES_TO_TRY, original.numPages); number++) {
      const page = await original.getPage(number);
      const [line] = groupTextLines(await pageTextItems(page));
      // Pages without text are passed over. If none of the pages tried has a line, the loop ends
      // and nothing is edited or compared.
      if (!line) continue;
      // Array.from splits by code points, so a character made of two surrogates is not cut in
      // half. "Hallo" keeps three of its five letters and becomes "Hal"; a single letter stays as
      // it is.
      const letters = Array.from(line.text);
      const text = letters
        .slice(0, Math.ceil(letters.length / 2))
        .join('')
        .trim();
      const saved = await modifyPdf(bytes, (doc) => replaceLineText(doc, number - 1, line, text));
      const edited = await openRenderDocument(saved);
      const editedPage = await edited.getPage(number);
      const before = await drawPixels(page);
      const after = await drawPixels(editedPage);
      // For glyphs drawn by the file only the pixel comparison is dropped; the new text must still
      // be found. The font is looked up after the page has been drawn, when its fonts have been
      // loaded.
      const changes = hasDrawnGlyphs(page, line) ? 0 : countChangesOutside(before, after, lineBox(page, line));
      const lines = groupTextLines(await pageTextItems(editedPage));
      // Closed before the two checks, because they throw and the finally below only closes the
      // original.
      await edited.loadingTask.destroy();
      if (changes) throw new Error(`${changes} pixels changed beside “${line.text}” on page ${number}`);
      if (!lines.some((now) => now.text === text)) throw new Error(`“${text}” is not on page ${number}`);
      return;
    }
  } finally {
    await original.loadingTask.destroy();
  }
}

export const editLineStep: SweepStep = {
  name: 'edit the first line',
  endings: ['pdf'],
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    try {
      await editFirstLine(bytes);
    } catch (error) {
      // Text of scans and of embedded objects is refused in words that the user reads.
      if (!(error instanceof TextEditError)) throw error;
    }
  },
};
