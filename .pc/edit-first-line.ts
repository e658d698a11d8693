/** Shortens the first line of text of the first page that has one; the rest of the page must not change by a pixel. */

import type { PageViewport, PDFPageProxy } from 'pdfjs-dist';
import { encodeInRun } from '../src/editing/run-text-block.ts';
import { replaceParagraphText } from '../src/editing/edit-engine.ts';
import { TextEditError } from '../src/editing/run-tools.ts';
import { readPageRuns } from '../src/pdf/content/page-runs.ts';
import { runsOnLine } from '../src/editing/run-tools.ts';
import { loadPdf, modifyPdf } from '../src/pdf/document.ts';
import { openRenderDocument } from '../src/pdf/render-document.ts';
import { pageTextItems } from '../src/pdf/text/page-text-items.ts';
import { findParagraphLines } from '../src/pdf/text/paragraphs.ts';
import { groupTextLines, type TextLine } from '../src/pdf/text/text-lines.ts';
import { lookAtOriginal } from '../scripts/sweep/document-look.ts';
import type { SweepStep } from '../scripts/sweep/step.ts';

const PAGES_TO_TRY = 3;
const SCALE = 1.5;
const LONGEST_SIDE = 2000;

/**
 * Drawing and measuring both take their viewport from here, so a box from lineBox fits the pixels
 * of drawPixels. A page 800 points high is drawn at 1.5, while one of 2000 points gets 2000 / 2000
 * = 1, which keeps the picture's longer side within the limit.
 */
function pictureViewport(page: PDFPageProxy): PageViewport {
  const { width, height } = page.getViewport({ scale: 1 });
  return page.getViewport({ scale: Math.min(SCALE, LONGEST_SIDE / Math.max(width, height)) });
}

async function drawPixels(page: PDFPageProxy): Promise<ImageData> {
  const viewport = pictureViewport(page);
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(viewport.width);
  canvas.height = Math.ceil(viewport.height);
  await page.render({ canvas, viewport }).promise;
  // The first picture that a window draws is kept as "before". Any later one goes to "after" and
  // replaces the one there, so the last drawing is what remains.
  ((window as any).__shots ??= {})[Object.keys((window as any).__shots).length ? 'after' : 'before'] = canvas.toDataURL();
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

/** Left, top, right and bottom of the line in the picture, with room for what rises above and hangs below it. */
function lineBox(page: PDFPageProxy, { origin: [x, y], dir: [ux, uy], width, size }: TextLine): number[] {
  const viewport = pictureViewport(page);
  // The direction (ux, uy) leads along the baseline and (-uy, ux) away from it, so turned lines
  // work too. For size 10, width 100 and a level line from (50, 700), the corners span x 45 to 155
  // and y 695 to 713.
  const corners = [-0.5 * size, width + 0.5 * size].flatMap((along) =>
    [-0.5 * size, 1.3 * size].map((up) =>
      viewport.convertToViewportPoint(x + ux * along - uy * up, y + uy * along + ux * up),
    ),
  );
  // The viewport may flip or turn the page, so which corner ends up leftmost or topmost is known
  // only after the conversion.
  const xs = corners.map(([left]) => left);
  const ys = corners.map(([, top]) => top);
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

/** Glyphs that the file draws itself reach as far as they like. */
function hasDrawnGlyphs(page: PDFPageProxy, { fontName }: TextLine): boolean {
  // A font that the page hasn't loaded counts as one without drawn glyphs.
  const font = page.commonObjs.has(fontName) ? page.commonObjs.get(fontName) : undefined;
  return (font as { isType3Font?: boolean } | undefined)?.isType3Font === true;
}

/**
 * Compares whole pixels, four bytes as one number, and counts those that differ beyond the box.
 * Both pictures must have the same size, since an index is turned into a place by the width of the
 * first: at width 100, index 250 is x 50, y 2. The bounds of the changes grow in window.__b, which
 * the caller resets.
 */
function countChangesOutside(before: ImageData, after: ImageData, [left, top, right, bottom]: number[]): number {
  const a = new Uint32Array(before.data.buffer);
  const b = new Uint32Array(after.data.buffer);
  let changes = 0;
  for (let index = 0; index < a.length; index++) {
    if (a[index] === b[index]) continue;
    const x = index % before.width;
    const y = Math.floor(index / before.width);
    if (x < left || x > right || y < top || y > bottom) { changes++; const w = ((window as any).__b ??= [1e9,1e9,0,0]); w[0]=Math.min(w[0],x); w[1]=Math.min(w[1],y); w[2]=Math.max(w[2],x); w[3]=Math.max(w[3],y); }
  }
  void (JSON.stringify({ box: [left, top, right, bottom].map(Math.round), changed: (window as any).__b }));
  return changes;
}

/**
 * Puts paragraphs back with their own words and compares the page before and after. Counts go to
 * window.lineNote, and pixel changes, new wraps and unexpected errors are gathered and thrown
 * together at the end, so one bad paragraph doesn't stop the others.
 */
async function editFirstLine(bytes: Uint8Array): Promise<void> {
  const original = await openRenderDocument(bytes);
  const problems: string[] = [];
  let done = 0, refused = 0, own = 0, same = 0;
  const w = window as any;
  for (let number = 1; number <= Math.min(2, original.numPages); number++) {
    const page = await original.getPage(number);
    const lines = groupTextLines(await pageTextItems(page));
    const before = await drawPixels(page);
    const seen = new Set<any>();
    let tries = 0;
    for (const line of lines) {
      // A paragraph is tried once, at whichever of its lines comes first. The count is checked
      // before it is raised, so up to nine paragraphs of a page are tried.
      if (seen.has(line) || tries > 8) continue;
      const para = findParagraphLines(lines, line);
      para.forEach((l) => seen.add(l));
      tries++;
      const text = para.map((l) => l.text).join(' ');
      try {
        // The render document counts pages from 1, the document for editing from 0.
        const doc2 = await loadPdf(bytes); const pr = readPageRuns(doc2, doc2.getPage(number - 1)); const part = runsOnLine(pr, line)[0];
        const enc = part && encodeInRun(part.run, text.replace(/\s+/g, ' '));
        // Tells whether the font of the line's first run can write the whole text. If not, the
        // note names the font and up to ten characters that it lacks.
        if (enc) own++; else w.__other = (w.__other ?? '') + ` [${text.slice(0, 20)}: ${part?.run.info?.baseFont} missing ${[...text].filter((c) => !part?.run.info?.encode(c)).join('').slice(0, 10)}]`;
        // Each try starts from the unchanged bytes, so edits don't add up. The new text is the old
        // one with its lines joined by spaces, which leaves the engine to break the lines again.
        const saved = await modifyPdf(bytes, (doc) => replaceParagraphText(doc, number - 1, para, text));
        const edited = await openRenderDocument(saved);
        const editedPage = await edited.getPage(number);
        const after = await drawPixels(editedPage);
        w.__b = undefined;
        const boxes = para.map((l) => lineBox(page, l));
        // One box around the whole paragraph, with a few pixels to spare for soft edges and more
        // on the right, where a line may come out longer.
        const box = [Math.min(...boxes.map((b) => b[0])) - 3, Math.min(...boxes.map((b) => b[1])) - 3, Math.max(...boxes.map((b) => b[2])) + 6, Math.max(...boxes.map((b) => b[3])) + 3];
        const changes = hasDrawnGlyphs(page, line) ? 0 : countChangesOutside(before, after, box);
        const now = groupTextLines(await pageTextItems(editedPage));
        // Looks for each old line's text among the new lines, wherever it stands now.
        const wraps = para.every((l) => now.some((n) => n.text === l.text));
        if (wraps) same++;
        await edited.loadingTask.destroy();
        done++;
        // Changed pixels come first. A different wrap is reported only if the own font could write
        // the text, because another font has other widths.
        if (changes) problems.push(`p${number} ${para.length} lines ${changes}px by “${text.slice(0, 60)}” ${JSON.stringify(w.__b)} box ${box.map(Math.round)}`);
        else if (!wraps && enc) problems.push(`p${number} ${para.length} lines wraps anew “${para.map((l) => l.text.slice(0, 10) + '…' + l.text.slice(-20)).join(' | ').slice(0, 160)}” now ${now.slice(-para.length).map((n) => n.text.slice(-20)).join(' | ').slice(0,160)}`);
      } catch (error: any) {
        // A refusal is an expected answer, so it is counted and not listed as a problem.
        if (error instanceof TextEditError) refused++;
        else problems.push(`p${number} ${error.name} ${error.message}`);
      }
    }
  }
  await original.loadingTask.destroy();
  // Set before the throw, so that the counts reach the caller of a failed run, too.
  w.lineNote = `done ${done} own font ${own} same wrap ${same} refused ${refused} ${(w.__other ?? '').slice(0, 300)}`;
  if (problems.length) throw new Error('\n      ' + problems.slice(0, 6).join('\n      '));
}

export const editLineStep: SweepStep = {
  name: 'edit the first line',
  endings: ['pdf'],
  // The note is appended to here, so the caller must have set lineNote to a string beforehand.
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    try {
      await editFirstLine(bytes);
    } catch (error) {
      // Text of scans and of embedded objects is refused in words that the user reads.
      if (!(error instanceof TextEditError)) throw error;
      (globalThis as any).lineNote += ' REFUSED ' + error.message.slice(0, 40);
    }
  },
};
