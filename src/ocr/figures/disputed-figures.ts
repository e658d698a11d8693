/** Figures that another reading of the same page takes for others: nobody can tell which is right but the person. */

import { isBeside } from '../words/letter-rows.ts';
import { CERTAIN, DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

const middleOf = ({ x0, x1 }: PixelBox) => (x0 + x1) / 2;

/** Specks at either end are no part of a figure. */
const figureIn = (text: string) => text.replace(/^[^\p{L}\d+−-]+|[^\p{L}\d%€]+$/gu, '');

/** Also single signs that only one reading has. Makes words doubtful, so that they are reviewed. */
export function offerDisputedFigures(lines: readonly RecognizedLine[], others: readonly RecognizedLine[]): void {
  if (others.length === 0) return;
  const words = others.flatMap((line) => line.words);
  for (const word of lines.flatMap((line) => line.words)) {
    if (word.confidence >= CERTAIN) continue;
    const { x0, x1 } = word.bbox;
    const same = words
      .filter(({ bbox }) => middleOf(bbox) > x0 && middleOf(bbox) < x1 && isBeside(bbox, word.bbox))
      .sort((a, b) => a.bbox.x0 - b.bbox.x0);
    const [one, other] = [word.text, same.map(({ text }) => text).join('')].map(figureIn);
    const isDisputed = other ? one !== other && /\d/.test(one + other) : word.text.trim().length === 1;
    if (isDisputed) word.confidence = Math.min(word.confidence, DOUBTFUL);
  }
}
