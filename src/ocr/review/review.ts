/** The words that the engine was unsure of, and what the person makes of them. */

import { NUMBER_FORMAT, pluralCount } from '../../ui/formats.ts';
import type { OcrPageResult, OcrWord } from '../words/words.ts';

export const LOW_CONFIDENCE = 70;
const MOST_REVIEWED = 200;

/** What was typed, by the key of the word. */
export type Corrections = Readonly<Record<string, string>>;

export interface UncertainWord {
  key: string;
  result: OcrPageResult;
  word: OcrWord;
}

const keyOf = ({ page }: OcrPageResult, index: number) => `${page}:${index}`;

export function uncertainWords(results: readonly OcrPageResult[]): UncertainWord[] {
  return results
    .flatMap((result) =>
      result.words.flatMap((word, index) =>
        word.confidence < LOW_CONFIDENCE ? [{ key: keyOf(result, index), result, word }] : [],
      ),
    )
    .slice(0, MOST_REVIEWED);
}

export function withCorrections(results: readonly OcrPageResult[], corrections: Corrections): OcrPageResult[] {
  return results.map((result) => ({
    ...result,
    words: result.words.map((word, index) => ({ ...word, text: corrections[keyOf(result, index)] ?? word.text })),
  }));
}

/** Blank and illegible pages have none. */
export const countPagesWithWords = (results: readonly OcrPageResult[]) =>
  results.filter(({ words }) => words.length > 0).length;

export function describeAmount(words: number, pages: number): string {
  return `${NUMBER_FORMAT.format(words)} Wörter auf ${pluralCount(pages, 'Seite', 'Seiten')}`;
}
