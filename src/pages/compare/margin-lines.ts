/** What of headers and footers is compared: a date that is new on hundreds of pages is one change, and a page more is none. */

import { groupBy } from '../../formats/group-by.ts';

/** Left and right pages of a book have headers of their own, so the next page but one counts as well. */
export const NEIGHBOURS = [1, 2];

/** Stands for the number of a page and for how many there are. */
const COUNTED = '…';

/** Between the two. */
const OF = /^\s*(?:von|of|[/|–-])\s*$/i;

export interface MarginLine {
  text: string;
  /** The same for lines that only differ in their numbers. */
  key: string;
  /** Counted from 0. */
  page: number;
}

const numbersOf = (text: string) => (text.match(/\d+/g) ?? []).map(Number);

/** The lines without their page numbers, so that a page more leaves every other "Seite 3 von 12" as it was. */
function withoutPageNumbers(versions: readonly (readonly MarginLine[])[], pageCounts: readonly number[]) {
  const offsetsOf = ({ key, text, page }: MarginLine) =>
    numbersOf(text).map((number, at) => `${key} ${at} ${number - page}`);
  const pagesWith = versions.map((lines) => {
    const pages = new Map<string, Set<number>>();
    for (const line of lines) {
      for (const offset of offsetsOf(line)) pages.set(offset, (pages.get(offset) ?? new Set()).add(line.page));
    }
    return pages;
  });
  return versions.map((lines, version) =>
    lines.map((line): MarginLine => {
      // A version with a single page doesn't show what counts there.
      const counts = offsetsOf(line).map((offset) => pagesWith.some((pages) => (pages.get(offset)?.size ?? 0) > 1));
      let [at, end] = [0, -1];
      const text = line.text.replace(/\d+/g, (number, start: number) => {
        const isTotal =
          counts[at - 1] && OF.test(line.text.slice(end, start)) && Number(number) === pageCounts[version];
        end = start + number.length;
        return counts[at++] || isTotal ? COUNTED : number;
      });
      return { ...line, text };
    }),
  );
}

/** Where a line begins and how long before the end it stops, when it stands on each page or each other one in between. */
function rangeOf(lines: readonly MarginLine[], pageCount: number): string | undefined {
  const first = lines[0].page;
  const step = lines.length > 1 ? lines[1].page - first : 1;
  const isEven = NEIGHBOURS.includes(step) && lines.every(({ page }, at) => page === first + at * step);
  const left = pageCount - 1 - lines[lines.length - 1].page;
  return isEven ? `${first} ${Math.floor(left / step)}` : undefined;
}

/** What stands on all pages counts once: a new date there is one change, not hundreds. */
function onceForAllPages(versions: readonly (readonly MarginLine[])[], pageCounts: readonly number[]): MarginLine[][] {
  const ranges = versions.map((lines, version) => {
    const groups = groupBy(lines, ({ text }) => text);
    return new Map(Array.from(groups, ([text, group]) => [text, rangeOf(group, pageCounts[version])]));
  });
  const isEverywhere = ({ text }: MarginLine) => {
    const own = ranges.flatMap((range) => (range.has(text) ? [range.get(text)] : []));
    return own.every((range) => range !== undefined && range === own[0]);
  };
  return versions.map((lines) => {
    const seen = new Set<string>();
    return lines.filter((line) => {
      if (!isEverywhere(line)) return true;
      const isFirst = !seen.has(line.text);
      seen.add(line.text);
      // Not a word: a version whose pages are numbered is no other text.
      return isFirst && /[\p{L}\p{N}]/u.test(line.text);
    });
  });
}

export function marginsToCompare(
  versions: readonly (readonly MarginLine[])[],
  pageCounts: readonly number[],
): MarginLine[][] {
  return onceForAllPages(withoutPageNumbers(versions, pageCounts), pageCounts);
}
