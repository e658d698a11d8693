/** What a page shows as text already: a recognition that adds to it must not write those words a second time. */

import type { PDFPageProxy } from 'pdfjs-dist';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { turnItem } from '../../pdf/text/page-turn.ts';
import type { OcrPageResult, OcrWord } from './words.ts';

const INVISIBLE = 3;
/** Below and above the baseline, in shares of the text size. */
const [DEEPEST, HIGHEST] = [-0.3, 1.1];

function covers({ transform: [a, b, c, d, x, y], width }: PageTextItem, [left, bottom, right, top]: OcrWord['rect']) {
  const [fromX, fromY] = [(left + right) / 2 - x, (bottom + top) / 2 - y];
  const along = (fromX * a + fromY * b) / (Math.hypot(a, b) || 1);
  const up = (fromX * c + fromY * d) / (c * c + d * d || 1);
  return along >= 0 && along <= width && up >= DEEPEST && up <= HIGHEST;
}

/** Where fewer of the words are the same, the page's letters are stored as others than one sees, and can't be searched. */
const LEAST_ALIKE = 0.3;
/** So few words may all be misread. */
const FEWEST_TO_COMPARE = 5;

const isSearchable = (items: readonly PageTextItem[], words: readonly OcrWord[]) => {
  const text = items.map(({ str }) => str.replace(/\s/g, '')).join('');
  const alike = words.filter((word) => text.includes(word.text));
  return words.length < FEWEST_TO_COMPARE || alike.length >= LEAST_ALIKE * words.length;
};

/** Points between the start of a text as the engine tells it and as the page's content does. */
const SAME_PLACE = 0.5;

/** Text that a picture covers, or that has no opacity, passes for shown: only the page's content tells, by `readRuns`. */
export async function withoutShownText(
  page: PDFPageProxy,
  result: OcrPageResult,
  readRuns: () => Promise<readonly TextRun[]>,
): Promise<OcrPageResult> {
  // Hidden text is an earlier recognition's, which the new one replaces.
  const drawn = (await measuredTextItems(page)).filter(({ str, wordReach }) => str.trim() && !wordReach);
  if (drawn.length === 0) return result;
  const hidden = (await readRuns()).filter(({ renderMode }) => renderMode === INVISIBLE);
  const shown = drawn.filter(({ transform: [, , , , x, y] }) =>
    hidden.every(({ origin }) => Math.hypot(origin[0] - x, origin[1] - y) > SAME_PLACE),
  );
  if (shown.length === 0) return result;
  const items = shown.map((item) => turnItem(item, result.turn));
  const shownWords = new Set(result.words.filter(({ rect }) => items.some((item) => covers(item, rect))));
  if (shownWords.size === 0 || !isSearchable(items, [...shownWords])) return result;
  return { ...result, words: result.words.filter((word) => !shownWords.has(word)), hasOwnText: true };
}
