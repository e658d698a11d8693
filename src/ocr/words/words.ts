/** What the engine found in a picture, as words in the points of the page. */

import { groupBy } from '../../formats/group-by.ts';
import { describePageList } from '../../pages/page-texts.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTurn } from '../../pdf/text/page-turn.ts';

/** Pixels from the top left. */
export interface PixelBox {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

export interface RecognizedLine {
  baseline: PixelBox;
  bbox: PixelBox;
  rowAttributes?: { rowHeight: number };
  words: {
    text: string;
    confidence: number;
    bbox: PixelBox;
    /** Its letters, as the engine read them. */
    symbols?: { text: string; bbox: PixelBox }[];
  }[];
  /** Lines with the same number stand together. */
  block?: number;
}

export interface Recognition {
  blocks?: { paragraphs: { lines: RecognizedLine[] }[] }[] | null;
  /** The same as markup, which alone tells each word's language. */
  hocr?: string | null;
}

export function linesOf({ blocks }: Recognition): RecognizedLine[] {
  return (blocks ?? []).flatMap(({ paragraphs }, block) =>
    paragraphs.flatMap(({ lines }) => lines).map((line) => ({ ...line, block })),
  );
}

/** Points of confidence: what is doubted gets the one, which offers it for review and is no nonsense yet; from the other on no figure was seen to be misread. */
export const [DOUBTFUL, CERTAIN] = [60, 96];

/** In points of the page as it is read: a turned page is turned upright around its origin. */
export interface OcrWord {
  text: string;
  /** 0 to 100. */
  confidence: number;
  /** Left and right end on the baseline. */
  x0: number;
  x1: number;
  /** At the left end. */
  baseline: number;
  size: number;
  rect: Rect;
}

export interface OcrPageResult {
  /** Counted from 1, at the time of the recognition. */
  page: number;
  /** Finds the page again after others were moved or deleted. Absent for a page that is no object of its own. */
  objectNumber?: number;
  /** How the page was turned when it was read. */
  turn: PageTurn;
  /** None when they can't be right. */
  words: OcrWord[];
  /** The mean of the words'; 0 without words. */
  confidence: number;
  /** There is text, but what was read of it is nonsense or runs up the page, as on a sheet that lies upside down or on its side. */
  isIllegible: boolean;
  /** The same holds for a part of the page only, whose words were left out. */
  isPartlyIllegible?: boolean;
  /** Words that the page shows as text already were left out. */
  hasOwnText?: boolean;
}

/** Of the letters on a page. Poor copies reach some 70, pages upside down up to 45. */
const LEAST_CONFIDENCE = 55;
const SIZE_PER_LINE_HEIGHT = 0.82;
const MIN_SIZE = 4;
/** Of a word's height: the least that parts it from the next one. */
const BLANK = 0.15;

/** The Greek data often gives the sign for "micro", which looks the same and isn't found by a search for the word. */
const withGreekMu = (text: string) => (/\p{Script=Greek}/u.test(text) ? text.replaceAll('\u00b5', '\u03bc') : text);

export function meanConfidence(words: readonly OcrWord[]): number {
  return words.reduce((sum, word) => sum + word.confidence, 0) / (words.length || 1);
}

/** Shorter ones may be as high as they are wide. */
const LEAST_LETTERS_OF_A_ROW = 4;
/** A few may run up the edge of an upright page. */
const MOST_BESIDE_TEXT = 2;

/** On such a sheet the engine finds the words of one direction, but their layer would be squeezed and out of order. */
function runUpThePage(words: readonly OcrWord[]): boolean {
  const long = words.filter(({ text }) => text.length >= LEAST_LETTERS_OF_A_ROW);
  const upright = long.filter(({ rect: [left, bottom, right, top] }) => top - bottom > right - left);
  return upright.length > Math.max(MOST_BESIDE_TEXT, long.length / 2);
}

type Reading = Pick<OcrWord, 'text' | 'confidence'>;

/** The mean confidence of the letters: a speck read as a sign says little about the words beside it. */
export function certaintyOf(words: readonly Reading[]): number {
  const letters = words.reduce((sum, { text }) => sum + text.length, 0);
  return words.reduce((sum, { text, confidence }) => sum + text.length * confidence, 0) / (letters || 1);
}

const isNonsense = (words: readonly Reading[]) => words.length > 0 && certaintyOf(words) < LEAST_CONFIDENCE;

/** Letters of a block: a smaller one may be a drawing or a signature. */
const LEAST_LETTERS_OF_A_BLOCK = 60;

/** Of two receipts on a sheet, one may lie on its head. A table may stand between the lines of a block, whose order stays. */
export function withoutNonsense(lines: readonly RecognizedLine[]): RecognizedLine[] {
  const blocks = [...groupBy(lines, ({ block }) => block).values()];
  const dropped = blocks.filter((block) => {
    const words = block.flatMap((line) => line.words);
    const letters = words.reduce((sum, { text }) => sum + text.length, 0);
    return letters >= LEAST_LETTERS_OF_A_BLOCK && isNonsense(words);
  });
  const nonsense = new Set(dropped.flat());
  return lines.filter((line) => !nonsense.has(line));
}

export function assessWords(words: OcrWord[]): Pick<OcrPageResult, 'words' | 'confidence' | 'isIllegible'> {
  const isIllegible = isNonsense(words) || runUpThePage(words);
  return { words: isIllegible ? [] : words, confidence: meanConfidence(words), isIllegible };
}

/** Names the pages without a text layer for the person, if there are any. */
export function unreadNotice(results: readonly OcrPageResult[]): string | undefined {
  const listed = (pages: readonly OcrPageResult[]) => describePageList(pages.map(({ page }) => page - 1));
  const illegible = results.filter(({ isIllegible }) => isIllegible);
  const partly = results.filter(({ isPartlyIllegible }) => isPartlyIllegible);
  const empty = results.filter((page) => !page.isIllegible && !page.hasOwnText && page.words.length === 0);
  const notices = [
    illegible.length > 0 &&
      `Nicht lesbar: ${listed(illegible)}. Liegt ein Blatt auf dem Kopf oder auf der Seite, drehe es in „Seiten organisieren“ und starte die Erkennung noch einmal. Ist ein Foto dunkel oder unscharf, nimm es neu auf.`,
    partly.length > 0 &&
      `Nur zum Teil lesbar: ${listed(partly)}. Sieh dort nach, ob etwas fehlt, etwa unter einem Stempel. Steht etwas auf dem Kopf oder auf der Seite, scanne es einzeln.`,
    empty.length > 0 && `Kein Text gefunden: ${listed(empty)}.`,
  ];
  return notices.filter(Boolean).join(' ') || undefined;
}

/** The engine lets some words reach over the next one, which would then be found before them. */
export function endBefore(box: PixelBox, next: PixelBox | undefined): PixelBox {
  const isOver = next && next.x0 > (box.x0 + box.x1) / 2 && next.x0 < box.x1;
  return isOver ? { ...box, x1: next.x0 - BLANK * (box.y1 - box.y0) } : box;
}

/** Of a word's height: how far above its lower edge the baseline may be, and how far below it. */
const [HIGHEST_FOOT, LOWEST_FOOT] = [0.4, -0.2];
/** Of the same: what a "g" or a comma takes below the baseline, and how large the text is at least. */
const [DESCENT, LEAST_SIZE] = [0.22, 0.8];

/**
 * Where a word stands, and its text size in pixels. The baseline of a line is straight and its height that of most of
 * its words: on a bent or slanted sheet the line misses some of them, and a mark over their text would leave them to be
 * read.
 */
function standOf(text: string, { x0, x1, y0, y1 }: PixelBox, onBaseline: number, size: number): [number, number] {
  const height = y1 - y0;
  const isUpright = text.length < LEAST_LETTERS_OF_A_ROW || x1 - x0 > height;
  if (!isUpright || !/[\p{L}\p{N}]/u.test(text)) {
    // The baseline of a line that runs up the margin would lead its words off the page.
    const isFar = onBaseline < y0 - size || onBaseline > y1 + size;
    return [isFar ? y1 : onBaseline, size];
  }
  const above = (y1 - onBaseline) / height;
  const foot = /[gjpqy,;()]/.test(text) ? y1 - DESCENT * height : y1;
  return [above > HIGHEST_FOOT || above < LOWEST_FOOT ? foot : onBaseline, Math.max(size, LEAST_SIZE * height)];
}

/** `scale` is in pixels per point, and the sheet that was scanned so many times larger than the page. */
export function wordsFromRecognition(
  lines: readonly RecognizedLine[],
  toPdf: (x: number, y: number) => Point,
  scale: number,
  enlarged = 1,
): OcrWord[] {
  return lines.flatMap(({ baseline, bbox: lineBox, rowAttributes, words }) => {
    const slope = baseline.x1 === baseline.x0 ? 0 : (baseline.y1 - baseline.y0) / (baseline.x1 - baseline.x0);
    const height = rowAttributes?.rowHeight || lineBox.y1 - lineBox.y0;
    return words
      .filter(({ text }) => text.trim())
      .map(({ text, confidence, bbox: box }, index, all): OcrWord => {
        const bbox = endBefore(box, all[index + 1]?.bbox);
        const onBaseline = baseline.y0 + (bbox.x0 - baseline.x0) * slope;
        const [foot, size] = standOf(text.trim(), bbox, onBaseline, height * SIZE_PER_LINE_HEIGHT);
        const [start, end] = [toPdf(bbox.x0, foot), toPdf(bbox.x1, foot)];
        const [[ax, ay], [bx, by]] = [toPdf(bbox.x0, bbox.y1), toPdf(bbox.x1, bbox.y0)];
        return {
          text: withGreekMu(text.trim()),
          confidence,
          x0: Math.min(start[0], end[0]),
          x1: Math.max(start[0], end[0]),
          baseline: start[1],
          size: Math.max(MIN_SIZE / enlarged, size / scale),
          rect: [Math.min(ax, bx), Math.min(ay, by), Math.max(ax, bx), Math.max(ay, by)],
        };
      });
  });
}
