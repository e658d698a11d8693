/** Programs draw headers and footers before the text or after it. Here they stand where people see them. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

/** Lines at either end of what was drawn. */
const MOST_LINES = 3;

function linesOf(items: readonly PageTextItem[]): PageTextItem[][] {
  const lines: PageTextItem[][] = [[]];
  for (const item of items) {
    lines[lines.length - 1].push(item);
    if (item.hasEOL) lines.push([]);
  }
  return lines.filter((line) => line.length > 0);
}

const heightsOf = (lines: readonly PageTextItem[][]) =>
  lines.flat().flatMap(({ str, transform }) => (str.trim() && transform ? transform[5] : []));

export function withMarginsInPlace(items: readonly PageTextItem[]): readonly PageTextItem[] {
  // On turned pages "above" is another direction.
  if (items.some(({ str, transform }) => str.trim() && !(transform?.[0] > 0 && transform[3] > 0))) return items;
  const lines = linesOf(items);
  const text = heightsOf(lines.slice(MOST_LINES, -MOST_LINES));
  if (text.length === 0) return items;
  const [lowest, highest] = text.reduce(([low, high], y) => [Math.min(low, y), Math.max(high, y)], [text[0], text[0]]);
  const headers = lines.slice(-MOST_LINES).filter((line) => heightsOf([line]).some((y) => y > highest));
  const footers = lines.slice(0, MOST_LINES).filter((line) => heightsOf([line]).some((y) => y < lowest));
  if (headers.length + footers.length === 0) return items;
  const moved = new Set([...headers, ...footers]);
  const ordered = [...headers, ...lines.filter((line) => !moved.has(line)), ...footers];
  return ordered.flatMap((line) => [...line.slice(0, -1), { ...line[line.length - 1], hasEOL: true }]);
}
