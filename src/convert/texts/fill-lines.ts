/**
 * The lines of a form to write on: tabs that draw a line or dots up to their stop, and underlined blanks. All other tabs are
 * the room between columns: without it, "12" and "345,00" would read as one number.
 */

import { type TabStop, USUAL_TAB_STEP } from '../../pdf/typesetting/styled-text.ts';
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

function asLine<Run extends TabbedRun>(run: Run): Run {
  if (!run.underline || !BLANKS.test(run.text)) return run;
  return { ...run, underline: false, text: '_'.repeat(Math.round(BLANK_WIDTH * run.text.length)) };
}

export function withFillLines(all: readonly TabbedRun[], stops: readonly TabStop[] = []): FlowRun[] {
  const runs = all.map(asLine);
  if (!runs.some(({ isTab }) => isTab)) return runs;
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
