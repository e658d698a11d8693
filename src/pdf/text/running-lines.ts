/** Headers and footers that repeat on the pages of a document. */

import type { PageTextItem } from './page-text-items.ts';
import { placeLine } from './reading-order.ts';
import { groupTextLines, type TextLine, withSingleBlanks } from './text-lines.ts';

/** The same for a header on every page, whatever page number or date it shows. */
export function runningLineKey(line: TextLine): string {
  const text = withSingleBlanks(line.text.replace(/\d+/g, '#')).trim().toLowerCase();
  return `${text}@${Math.round(placeLine(line).baseline / 12)}`;
}

/** The keys of the lines that most of the given pages share. */
export function findRunningLines(pages: readonly (readonly PageTextItem[])[]): Set<string> {
  const linesOfPages = pages.map((items) => groupTextLines(items).filter((line) => line.text.trim()));
  // A page that stands twice says nothing about what is a header.
  const distinct = [
    ...new Map(linesOfPages.map((lines) => [lines.map(({ text }) => text).join('\n'), lines])).values(),
  ];
  const counts = new Map<string, number>();
  for (const lines of distinct) {
    const keys = new Set(lines.filter(({ text }) => text.length <= 100).map(runningLineKey));
    for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  const needed = Math.max(2, Math.ceil(0.6 * distinct.length));
  const running = new Set([...counts].filter(([, count]) => count >= needed).map(([key]) => key));
  // Pages that differ only in their numbers, such as tickets: what repeats is their text.
  return distinct.flat().every((line) => running.has(runningLineKey(line))) ? new Set() : running;
}
