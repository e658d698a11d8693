/** Finds the place of a suggestion in the lines of a page, and gives the line's text with the suggestion carried out. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { SuggestionItem } from './suggestions.ts';

/** Along the line from its start, and up from its baseline. */
function onLine({ origin, dir: [dx, dy] }: TextLine, [x, y]: Point): Point {
  const [a, b] = [x - origin[0], y - origin[1]];
  return [a * dx + b * dy, -a * dy + b * dx];
}

export function findLineAtPoint(lines: readonly TextLine[], point: Point): TextLine | undefined {
  return lines.find((line) => {
    const [along, up] = onLine(line, point);
    return along >= -2 && along <= line.width + 2 && up >= -0.45 * line.size && up <= 1.1 * line.size;
  });
}

/** How many of the line's letters stand before the point. Blanks don't count: the text layer and the line disagree on them. */
export function lettersBefore(line: TextLine, items: readonly PageTextItem[], point: Point): number {
  const [wanted] = onLine(line, point);
  let count = 0;
  for (const { str = '', transform = [], width = 0, letterStops } of line.items.map((index) => items[index])) {
    const [start] = onLine(line, [transform[4], transform[5]]);
    const stop = (index: number) => letterStops?.[index] ?? index / str.length;
    for (const { index } of str.matchAll(/\S/g))
      if (start + (width * (stop(index) + stop(index + 1))) / 2 < wanted) count++;
  }
  return count;
}

/**
 * The occurrence of the anchor, whatever the blanks, whose start or end is nearest to `near` letters; of two as near, the
 * earlier. Occurrences may overlap, as in a row of equal amounts.
 */
function findAnchorNear(text: string, anchor: string, near: number, edge: 'start' | 'end') {
  const places = Array.from(text.matchAll(/\S/g), ({ index }) => index);
  const [letters, wanted] = [text, anchor].map((part) => part.replace(/\s/g, ''));
  if (!wanted) {
    const at = places[near] ?? text.length;
    return { start: at, end: at };
  }
  const offBy = (at: number) => Math.abs(at + (edge === 'end' ? wanted.length : 0) - near);
  let best = letters.indexOf(wanted);
  for (let at = best; at >= 0; at = letters.indexOf(wanted, at + 1)) if (offBy(at) < offBy(best)) best = at;
  return best < 0 ? undefined : { start: places[best], end: places[best + wanted.length - 1] + 1 };
}

/** What is typed right after a word is a word of its own. */
export function textToInsert(before: string, typed: string): string {
  return /\S$/.test(before) ? ` ${typed.trim()}` : typed;
}

function inserted(head: string, text: string, rest: string): string {
  const startsWord = !/\S$/.test(head);
  const wordFollows = rest.trim() && (startsWord || /^[\s\p{L}\p{N}]/u.test(rest));
  const middle = startsWord ? text.trimStart() : text;
  return wordFollows ? `${head}${middle.trimEnd()} ${rest.trimStart()}` : head + middle + rest;
}

/** `near`: the letters before the suggestion's mark. */
export function suggestedText(
  line: string,
  { kind, anchor, text }: Pick<SuggestionItem, 'kind' | 'anchor' | 'text'>,
  near: number,
): string {
  const match = findAnchorNear(line, anchor, near, kind === 'replace' ? 'start' : 'end');
  if (!match) throw new Error(`„${anchor}“ steht nicht mehr in dieser Zeile.`);
  const [head, rest] = [line.slice(0, match.end), line.slice(match.end)];
  if (kind === 'replace') return line.slice(0, match.start) + text + rest;
  if (!/\S\s+$/.test(anchor)) return inserted(head, text, rest);
  const blanks = /^\s*/.exec(rest)![0];
  return inserted(head + (blanks || ' '), text, rest.slice(blanks.length));
}
