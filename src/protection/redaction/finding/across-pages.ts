/** Finds names that begin at the end of one page and end at the start of the next. */

import type { PageText, TextSpan } from '../../../pdf/text/text-index.ts';
import { findSensitiveMatches, type SensitiveMatch } from './sensitive-matches.ts';

/** From one baseline to the next, as a share of the text size. Footers mostly stand further off, or are smaller. */
const WIDEST_PITCH = 1.8;
/** Lines of a header or footer that are as large as the text. */
const LONGEST_MARGIN = 3;
/** The columns of a letter's footer stand below its text, and a header above the next page's. */
const MOST_LINES = 8;
/** Characters on either side of the break. */
const REACH = 40;
/** Keeps what is compared apart; no term has it. */
const BORDER = '\0';

interface Line {
  /** Offset in the page's text. */
  start: number;
  text: string;
  /** From where to where it stands, along the text. */
  from: number;
  to: number;
  /** Above the page's origin, as the text runs. */
  up: number;
  size: number;
}

function lineOf(spans: readonly TextSpan[], text: string): Line {
  const [a, b, c, d, x, y] = spans[0].item.transform;
  const length = Math.hypot(a, b) || 1;
  const along = spans.flatMap(({ item: { transform, width } }) => {
    const from = (transform[4] * a + transform[5] * b) / length;
    return [from, from + width];
  });
  const start = spans[0].start;
  return {
    start,
    text: text.slice(start, spans[spans.length - 1].end).trimEnd(),
    from: Math.min(...along),
    to: Math.max(...along),
    up: (y * a - x * b) / length,
    size: Math.hypot(c, d) || 1,
  };
}

function linesOf({ text, spans }: PageText): Line[] {
  const lines: TextSpan[][] = [];
  let end = -1;
  for (const span of spans.filter(({ item }) => item.str.trim())) {
    if (end < 0 || text.slice(end, span.start).includes('\n')) lines.push([]);
    lines[lines.length - 1].push(span);
    end = span.end;
  }
  return lines.map((line) => lineOf(line, text));
}

/** Those that end the page's text, or begin it, nearest to that edge first. */
function outerLines(page: PageText, edge: 'bottom' | 'top'): Line[] {
  const lines = linesOf(page);
  const towards = (line: Line, other: Line) => (edge === 'top' ? other.up - line.up : line.up - other.up);
  const isOuter = (line: Line) => {
    const beyond = lines
      .filter(({ from, to, size }) => from < line.to && line.from < to && Math.abs(size - line.size) < 0.05 * line.size)
      .map((other) => towards(line, other) / line.size)
      .filter((distance) => distance > 0.5);
    return beyond.length <= LONGEST_MARGIN && beyond.every((distance) => distance > WIDEST_PITCH);
  };
  return lines
    .filter(isOuter)
    .sort((a, b) => towards(a, b))
    .slice(0, MOST_LINES);
}

/** The part of each such name on the one page, and the part on the next. */
export function findAcrossPages(page: PageText, next: PageText, terms: readonly string[]) {
  const ends: SensitiveMatch[] = [];
  const starts: SensitiveMatch[] = [];
  if (!terms.some((term) => term.trim())) return { ends, starts };
  const heads = outerLines(next, 'top');
  const breaks: { at: number; last: Line; first: Line }[] = [];
  let text = '';
  for (const last of outerLines(page, 'bottom')) {
    for (const first of heads) {
      text += last.text.slice(-REACH);
      breaks.push({ at: text.length, last, first });
      text += `\n${first.text.slice(0, REACH)}${BORDER}`;
    }
  }
  for (const found of findSensitiveMatches(text, [], terms)) {
    const crossed = breaks.find(({ at }) => found.start < at && at + 1 < found.end);
    if (!crossed) continue;
    const { at, last, first } = crossed;
    const end = last.start + last.text.length;
    ends.push({ ...found, start: end - (at - found.start), end });
    starts.push({ ...found, start: first.start, end: first.start + found.end - at - 1 });
  }
  return { ends, starts };
}
