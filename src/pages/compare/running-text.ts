/**
 * Footnotes, headers and page numbers interrupt the text wherever a page happens to end, which is somewhere else in the
 * other version. So they are compared by themselves, after the text.
 */

import { countsPages } from '../../pdf/text/running-lines.ts';
import type { TextPiece } from './compare-words.ts';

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

/** Left and right pages of a book have headers of their own, so the next page but one counts as well. */
const NEIGHBOURS = [1, 2];

function runningKeys(pages: readonly Page[]): string[] {
  const edges = pages.map(edgesOf);
  return edges.flatMap((page, index) =>
    page.flatMap((lines, edge) =>
      NEIGHBOURS.flatMap((distance) => {
        const next = edges[index + distance]?.[edge];
        const own = lines.findIndex((line, at) => !goesOn(line, next?.[at], distance));
        return lines.slice(0, own < 0 ? lines.length : own).map(keyOf);
      }),
    ),
  );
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
  const running = new Set(cut.flatMap((pages) => runningKeys(pages.map(({ lines }) => lines))));
  return cut.map((pages) => {
    const margins: string[] = [];
    const texts = pages.map(({ lines }) => {
      const [top, foot] = edgesOf(lines);
      const start = countRunning(top, running);
      const end = Math.max(start, lines.length - countRunning(foot, running));
      margins.push([...lines.slice(0, start), ...lines.slice(end)].join('\n'));
      return lines.slice(start, end).join('\n').trim();
    });
    joinAtPageEnds(texts);
    const parts = [texts, pages.map(({ notes }) => notes), margins];
    return parts.flatMap((part) => part.map((text, index) => ({ text, page: index + 1 })));
  });
}
