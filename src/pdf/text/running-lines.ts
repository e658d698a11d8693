/** Headers and footers that repeat on the pages of a document. */

import type { PageTextItem } from './page-text-items.ts';
import { placeLine } from './reading-order.ts';
import { groupTextLines, type TextLine } from './text-lines.ts';

/** The same for a header on every page, whatever page number or date it shows. */
export function runningLineKey(line: TextLine): string {
  const text = line.text.replace(/\d+/g, '#').replace(/\s+/g, ' ').trim().toLowerCase();
  return `${text}@${Math.round(placeLine(line).baseline / 12)}`;
}

/** The keys of the lines that most of the given pages share. */
export function findRunningLines(pages: readonly (readonly PageTextItem[])[]): Set<string> {
  const counts = new Map<string, number>();
  for (const items of pages) {
    const lines = groupTextLines(items).filter((line) => line.text.trim() && line.text.length <= 100);
    for (const key of new Set(lines.map(runningLineKey))) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  const needed = Math.max(2, Math.ceil(0.6 * pages.length));
  return new Set([...counts].filter(([, count]) => count >= needed).map(([key]) => key));
}
