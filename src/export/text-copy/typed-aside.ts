/**
 * Words typed across an amount, such as "Bezahlt", would be read as a part of it. Where text is read, they get a free
 * place. What was typed into a gap of a form, over a hint such as "TT.MM.JJJJ" or over something covered stays in place.
 */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { numbersOf, rectOf, setEntries } from '../../annotations/appearances/annotation-entries.ts';
import { matrixBefore } from '../../editing/images/image-edits.ts';
import { readOwnTexts } from '../../editing/own-text/own-text.ts';
import { runsInSpan } from '../../editing/own-text/own-text-hits.ts';
import { ANNOT_FLAGS, annotFlags, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { isBlankGlyph, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { invertMatrix, type Matrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import { annotationGlyphs, type PlacedGlyph, placeGlyph } from '../../validation/revisions/annotation-glyphs.ts';
import { roomOf } from './free-room.ts';

/** Of a digit, as a share of the text size. */
const HEIGHT = 0.7;
/** Letters that lie this far over each other were typed across each other: a share of the smaller one. */
const OVERLAP = 0.25;
/** Fewer are ticks and crosses, which belong where they stand. */
const FEWEST_TYPED = 3;
/**
 * A single touched letter may be a neighbour that was typed a bit too close.
 */
const FEWEST_CROSSED = 2;

/**
 * Leaves out underscores, dots and other signs, so a name typed on a line of "____" crosses
 * nothing.
 */
const isLetter = ({ text }: { text?: string }) => /[\p{L}\p{N}]/u.test(text ?? '');

/**
 * From the baseline up to HEIGHT, in the glyph's own units, then brought onto the page. For
 * slanted text this is the upright rectangle around it.
 */
const boxOf = ({ matrix, width }: PlacedGlyph): Rect =>
  boundingRect(cornersOf([0, 0, width, HEIGHT]).map((corner) => transformPoint(matrix, corner)));

const isIn = ([x1, y1, x2, y2]: Rect, [x, y]: Point) => x > x1 && x < x2 && y > y1 && y < y2;

const middleOf = ([x1, y1, x2, y2]: Rect): Point => [(x1 + x2) / 2, (y1 + y2) / 2];

/**
 * Both the width and the height have to overlap enough. Letters 6 and 8 wide that share 2 pass for
 * the width, as 2 is more than a quarter of 6; letters that are apart share a negative length and
 * fail.
 */
const crosses = (a: Rect, b: Rect) =>
  [0, 1].every((side) => {
    const shared = Math.min(a[side + 2], b[side + 2]) - Math.max(a[side], b[side]);
    return shared > OVERLAP * Math.min(a[side + 2] - a[side], b[side + 2] - b[side]);
  });

interface Typed {
  letters: Rect[];
  /** By a way on the page. */
  move: (way: Point) => void;
}

/** A filled box is a correction that hides what lies beneath. */
const isClearBox = (annot: PDFDict) =>
  hasName(annot, 'Subtype', 'FreeText') &&
  !(annotFlags(annot) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView)) &&
  numbersOf(annot, 'C').length === 0;

/**
 * Collects the typed texts and the letters beneath them, picks those that lie across an amount and
 * looks for a free place for each. Text boxes move at once through their Rect. Texts in the
 * content only note their edits, which are written together at the end, since their offsets refer
 * to the content as it was read.
 */
async function moveOnPage(doc: PDFDocument, proxy: PDFDocumentProxy, index: number): Promise<boolean> {
  const page: PDFPage = doc.getPage(index);
  const texts = readOwnTexts(doc, index);
  const boxes = pageAnnots(page).filter(isClearBox);
  if (texts.length + boxes.length === 0) return false;
  const pageRuns = readPageRuns(doc, page);
  const { content, ops, runs } = pageRuns;
  const glyphs = pageGlyphs(pageRuns).filter((glyph) => !isBlankGlyph(glyph) && isLetter(glyph));
  const edits: { start: number; end: number; text: string }[] = [];
  // The typed texts take their own runs out of this set below, so it has to be complete before
  // `beneath` is gathered. Otherwise typed words would be found lying across themselves.
  const written = new Set(runs);
  const typed = texts.map((span): Typed => {
    const own = new Set(runsInSpan(pageRuns, span));
    for (const run of own) written.delete(run);
    return {
      letters: glyphs.filter(({ run }) => own.has(run)).map((glyph) => boxOf(placeGlyph(glyph))),
      // The shift is written inside the content, where other units may hold: if the content is
      // scaled by 2, a way of 10 has to be written as 5. The matrix loses its offset first,
      // because a way has a direction and a length but no position. The q and Q keep the shift
      // from reaching what is drawn afterwards.
      move: ([x, y]) => {
        const [a, b, c, d] = matrixBefore(
          ops,
          ops.findIndex(({ start }) => start >= span.start),
        );
        const way = transformPoint(invertMatrix([a, b, c, d, 0, 0] as Matrix), [x, y]);
        edits.push({ start: span.start, end: span.start, text: `q 1 0 0 1 ${way.map(formatPdfNumber).join(' ')} cm ` });
        edits.push({ start: span.end, end: span.end, text: ' Q ' });
      },
    };
  });
  for (const box of boxes) {
    const letters = annotationGlyphs(doc, box, 'FreeText').filter(isLetter).map(boxOf);
    const [x1, y1, x2, y2] = rectOf(box);
    const move = ([x, y]: Point) => setEntries(box, { Rect: [x1 + x, y1 + y, x2 + x, y2 + y] });
    typed.push({ letters, move });
  }
  // Only a filling drawn after a letter and over its middle hides it. One drawn earlier is a
  // background, such as a shaded table row.
  const covers = readPageScene(ops).shapes.filter(({ filled }) => filled);
  const beneath = glyphs.flatMap((glyph) => {
    const box = boxOf(placeGlyph(glyph));
    const isCovered = covers.some(
      ({ first, points }) => first > glyph.run.index && isIn(boundingRect(points), middleOf(box)),
    );
    return written.has(glyph.run) && !isCovered ? [{ box, text: glyph.text ?? '' }] : [];
  });
  // A date over "TT.MM.JJJJ" crosses many letters but no digit, so it stays. "Bezahlt" over
  // "112,50" crosses digits and has to move.
  const across = typed.filter(({ letters }) => {
    if (letters.length < FEWEST_TYPED) return false;
    const crossed = beneath.filter(({ box }) => letters.some((letter) => crosses(letter, box)));
    return crossed.length >= FEWEST_CROSSED && crossed.some(({ text }) => /\d/.test(text));
  });
  if (across.length === 0) return false;
  const { seen, wayToRoom } = roomOf(page, (await readTextContent(await proxy.getPage(index + 1))).items);
  const stamps = pageAnnots(page).filter((annot) => hasName(annot, 'Subtype', 'Stamp'));
  // Places that are no longer free. It grows with each text moved below, so that two of them don't
  // end up on each other.
  const taken = stamps.map((stamp) => seen(cornersOf(rectOf(stamp))));
  let isMoved = false;
  for (const { letters, move } of across) {
    const place = seen(letters.flatMap((letter) => cornersOf(letter)));
    const way = wayToRoom(place, taken);
    // With no free room the words stay across the amount, and this alone doesn't count as a
    // change.
    if (!way) continue;
    move(way);
    isMoved = true;
    taken.push(seen(letters.flatMap(cornersOf).map(([x, y]) => [x + way[0], y + way[1]])));
  }
  // There are no edits when only text boxes were moved, and the content is then left alone.
  if (edits.length > 0) writePageContent(doc, page, spliceContent(content, edits));
  return isMoved;
}

/** Changes `doc`, whose pages `proxy` shows. True when something was moved. */
export async function moveTypedAside(
  doc: PDFDocument,
  proxy: PDFDocumentProxy,
  pageNumbers: readonly number[],
): Promise<boolean> {
  let isMoved = false;
  for (const pageNumber of new Set(pageNumbers)) {
    // An error on one page is only logged, so the other pages still get their turn and the export
    // goes on.
    try {
      if (await moveOnPage(doc, proxy, pageNumber - 1)) isMoved = true;
    } catch (error) {
      console.warn(error);
    }
  }
  return isMoved;
}
