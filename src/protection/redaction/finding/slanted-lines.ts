/** The engine ends a line behind each word of a scan that lies askew, which tears numbers and names apart. */

import type { PageText, TextSpan } from '../../../pdf/text/text-index.ts';

/** All as shares of the text size. How far the next word may lie above or below the line, and how far behind it. */
const ASIDE = 0.35;
const [LEAST_GAP, WIDEST_GAP] = [-0.3, 1.4];

function goesOn({ item }: TextSpan, next: TextSpan): boolean {
  const [a, b, c, d, x, y] = item.transform;
  const [nextX, nextY] = next.item.transform.slice(4);
  const [scale, size] = [Math.hypot(a, b), Math.hypot(c, d)];
  if (b === 0 || !scale || !size) return false;
  const along = ((nextX - x) * a + (nextY - y) * b) / scale - item.width;
  const aside = Math.abs((nextY - y) * a - (nextX - x) * b) / scale;
  return aside < ASIDE * size && along > LEAST_GAP * size && along < WIDEST_GAP * size;
}

/** The same text, letter for letter, with a blank where such a line goes on. */
export function onSlantedLines({ text, spans }: PageText): PageText {
  const letters = text.split('');
  for (const [index, span] of spans.entries()) {
    const next = spans[index + 1];
    if (text[span.end] === '\n' && next?.start === span.end + 1 && goesOn(span, next)) letters[span.end] = ' ';
  }
  return { text: letters.join(''), spans };
}
