/**
 * Footnotes, headers and page numbers interrupt the text wherever a page happens to end, which is somewhere else in the
 * other version. So they are compared by themselves, after the text.
 */

import { countsPages } from '../../pdf/text/running-lines.ts';
import type { TextPiece } from './compare-words.ts';
import { type MarginLine, marginsToCompare, NEIGHBOURS } from './margin-lines.ts';
import { markNotes } from './note-marks.ts';

/** More lines than this hardly any header has. */
const MOST_LINES = 6;

const keyOf = (line: string) => line.trim().replace(/\s+/g, ' ').replace(/\d+/g, '#');

type Page = readonly string[];

/** Of both ends of a page, from the outside in. */
function edgesOf(page: Page): [top: Page, foot: Page] {
  return [page.slice(0, MOST_LINES), page.slice(-MOST_LINES).reverse()];
}

const goesOn = (line: string, other: string | undefined, distance: number) =>
  other !== undefined && keyOf(line) === keyOf(other) && countsPages(line, other, distance);

/** Contracts with a long annex number only their own pages. */
const fewestNumbered = (pageCount: number) => (pageCount > 4 ? Math.max(3, pageCount / 4) : 2);

function runningKeys(pages: readonly Page[]): string[] {
  const edges = pages.map(edgesOf);
  const pagesOf = new Map<string, Set<number>>();
  for (const [index, page] of edges.entries()) {
    for (const [edge, lines] of page.entries()) {
      for (const distance of NEIGHBOURS) {
        const next = edges[index + distance]?.[edge];
        const own = lines.findIndex((line, at) => !goesOn(line, next?.[at], distance));
        for (const line of lines.slice(0, own < 0 ? lines.length : own)) {
          const key = keyOf(line);
          pagesOf.set(key, (pagesOf.get(key) ?? new Set()).add(index).add(index + distance));
        }
      }
    }
  }
  const counts = new Map<string, number>();
  for (const line of pages.flat()) {
    const key = keyOf(line);
    if (pagesOf.has(key)) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return [...pagesOf].flatMap(([key, { size }]) => {
    // A sentence that a contract often repeats also ends two pages in a row. Numbers by themselves fill tables as well,
    // and the last ones of a few pages can count these by chance.
    const isText = /\p{L}/u.test(key) ? counts.get(key)! > 2 * size : size < fewestNumbered(pages.length);
    return isText ? [] : key;
  });
}

/** How many of the lines belong to a header. Each stands there once: what looks like it after that is text. */
function countRunning(lines: Page, running: ReadonlySet<string>): number {
  const found = new Set<string>();
  for (const line of lines) {
    const key = keyOf(line);
    if (!running.has(key) || found.has(key)) break;
    found.add(key);
  }
  return found.size;
}

/** The end of a page may divide a word. Its other half comes to the first one. */
function joinAtPageEnds(texts: string[]): void {
  for (let index = 1; index < texts.length; index++) {
    const rest = /\p{L}-$/u.test(texts[index - 1]) && /^\p{L}\S*/u.exec(texts[index]);
    if (!rest) continue;
    texts[index - 1] += `\n${rest[0]}`;
    texts[index] = texts[index].slice(rest[0].length);
  }
}

const linesOf = (text: string) => text.split('\n').filter((line) => line.trim());

/**
 * Takes the text of each page, with form feeds around its footnotes. What runs on in one version counts in the other too,
 * which may have a single page.
 */
export function withRunningTextLast(versions: readonly (readonly string[])[]): TextPiece[][] {
  const cut = versions.map((texts) =>
    texts.map((text) => {
      const [before, notes = '', after = ''] = text.split('\f');
      return { lines: [...linesOf(before), ...linesOf(after)], notes };
    }),
  );
  markNotes(cut.flat());
  const running = new Set(cut.flatMap((pages) => runningKeys(pages.map(({ lines }) => lines))));
  for (const page of cut.flat()) {
    // Footers are as small as the notes above them.
    const notes = linesOf(page.notes);
    const own = notes.findLastIndex((line) => !running.has(keyOf(line))) + 1;
    page.lines.push(...notes.slice(own));
    page.notes = notes.slice(0, own).join('\n');
  }
  const margins: MarginLine[][] = cut.map(() => []);
  const texts = cut.map((pages, version) => {
    const own = pages.map(({ lines }, page) => {
      const [top, foot] = edgesOf(lines);
      const start = countRunning(top, running);
      const end = Math.max(start, lines.length - countRunning(foot, running));
      for (const text of [...lines.slice(0, start), ...lines.slice(end)]) {
        margins[version].push({ text, key: keyOf(text), page });
      }
      return lines.slice(start, end).join('\n').trim();
    });
    joinAtPageEnds(own);
    return own;
  });
  const once = marginsToCompare(
    margins,
    cut.map((pages) => pages.length),
  );
  return cut.map((pages, version) => [
    ...[texts[version], pages.map(({ notes }) => notes)].flatMap((part) =>
      part.map((text, index) => ({ text, page: index + 1 })),
    ),
    ...once[version].map(({ text, page }) => ({ text, page: page + 1 })),
  ]);
}
