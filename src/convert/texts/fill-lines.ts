/**
 * The lines of a form to write on: tabs that draw a line or dots up to their stop, and underlined blanks. All other tabs are
 * the room between columns: without it, "12" and "345,00" would read as one number. Many blanks in a row are such room too:
 * with them people put "Mieter" below the second of two lines to sign on.
 */

import { sameStyle, type TabStop, USUAL_TAB_STEP } from '../../pdf/typesetting/styled-text.ts';
import type { FlowRun } from '../flow-document.ts';
import { LINE_BREAK } from '../flow-runs.ts';

export interface TabbedRun extends FlowRun {
  isTab?: boolean;
}

/** The mean width of a letter, in points. The lines themselves are measured once they are drawn. */
const LETTER_WIDTH = 5.3;

/** Where the text has come to, in points. */
function afterText(at: number, text: string): number {
  const lineStart = text.lastIndexOf(LINE_BREAK) + 1;
  return (lineStart > 0 ? 0 : at) + (text.length - lineStart) * LETTER_WIDTH;
}

/** What a tab draws. "Preis ...... 12 €" and "1. Beginn", underlined with its number, are text with a gap. */
function signOf(tab: TabbedRun, stop: TabStop | undefined, next: TabbedRun | undefined): string | undefined {
  const isBeforeText = next && !next.isTab && !next.text.trimStart().startsWith(LINE_BREAK);
  if (stop?.sign) return isBeforeText && stop.shareBefore ? undefined : stop.sign;
  return tab.underline && !(isBeforeText && next.underline) ? '_' : undefined;
}

const BLANKS = /^[ \u00a0]{4,}$/;
/** Of an underscore's width. */
const BLANK_WIDTH = 0.55;

const UNDERSCORES = /^_{4,}$/;
const GAPS_AND_LINES = /([ \u00a0]{4,}|_{4,})/;
/** In points, as in the fonts that letters are mostly written in. */
const UNDERSCORE_WIDTH = 5.6;

/** Some files write the first blank with the word before it, and the others by themselves. */
function withWholeGaps(all: readonly TabbedRun[]): TabbedRun[] {
  const joined: TabbedRun[] = [];
  for (const run of all) {
    const last = joined.at(-1);
    const isOne = last && [last, run].every(({ isTab, text }) => !isTab && !text.includes(LINE_BREAK));
    if (isOne && sameStyle(last, run)) joined[joined.length - 1] = { ...last, text: last.text + run.text };
    else joined.push(run);
  }
  return joined;
}

/** Underscores end where they did in the file, or the captions below them would stand elsewhere. */
function withGaps(all: readonly TabbedRun[]): readonly TabbedRun[] {
  const pieces = withWholeGaps(all).flatMap((run) =>
    run.isTab ? run : run.text.split(GAPS_AND_LINES).flatMap((text) => (text ? { ...run, text } : [])),
  );
  const isText = ({ isTab, text }: TabbedRun) => !isTab && text.trim() !== '' && !text.includes(LINE_BREAK);
  const isGap = (at: number) =>
    BLANKS.test(pieces[at].text) && [at - 1, at + 1].every((beside) => pieces[beside] && isText(pieces[beside]));
  if (!pieces.some((_, at) => isGap(at))) return all;
  let end = 0;
  return pieces.map((piece, at) => {
    const { text } = piece;
    if (isGap(at)) {
      end += text.length * BLANK_WIDTH * UNDERSCORE_WIDTH;
      return { ...piece, text: ' ', tabStops: [{ at: end }] };
    }
    end = UNDERSCORES.test(text) ? end + text.length * UNDERSCORE_WIDTH : afterText(end, text);
    return UNDERSCORES.test(text) ? { ...piece, text: '_', fillTo: end } : piece;
  });
}

function asLine<Run extends TabbedRun>(run: Run): Run {
  if (!run.underline || !BLANKS.test(run.text)) return run;
  return { ...run, underline: false, text: '_'.repeat(Math.round(BLANK_WIDTH * run.text.length)) };
}

/** `parent` is what holds the runs in its file. A table's cells have no room for wide gaps. */
export function withFillLines(all: readonly TabbedRun[], parent: Element, stops: readonly TabStop[] = []): FlowRun[] {
  const runs = all.map(asLine);
  if (!runs.some(({ isTab }) => isTab)) return parent.closest('tc, table-cell') ? runs : [...withGaps(runs)];
  const following: (TabbedRun | undefined)[] = [];
  let next: TabbedRun | undefined;
  for (const run of runs.toReversed()) {
    following.unshift(next);
    if (run.isTab || run.text.trim() || run.text.includes(LINE_BREAK)) next = run;
  }
  let at = 0;
  return runs.map(({ isTab, ...run }, index) => {
    if (!isTab) {
      at = afterText(at, run.text);
      return run;
    }
    const stop = stops.find((one) => one.at > at + 1);
    at = stop?.at ?? (Math.floor(at / USUAL_TAB_STEP) + 1) * USUAL_TAB_STEP;
    const sign = signOf(runs[index], stop, following[index]);
    if (!sign) return { ...run, tabStops: stops };
    const { underline: _, ...look } = run;
    return { ...look, text: sign, fillTo: at };
  });
}
