/** Styled pieces of text: cleaning, joining and splitting them. */

import { sameStyle } from '../pdf/typesetting/styled-text.ts';
import type { FlowBlock, FlowRun } from './flow-document.ts';

export const LINE_BREAK = '\u2028';

const signTable = (plain: string, shifted: string): Record<string, string> =>
  Object.fromEntries(Array.from(plain, (sign, at) => [sign, shifted[at]]));

const RAISED = signTable('0123456789+-−()n', '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁻⁽⁾ⁿ');
const LOWERED = signTable('0123456789', '₀₁₂₃₄₅₆₇₈₉');

/** What Office files call text above or below the line. */
export const OFFSETS: Record<string, number> = { superscript: 1, subscript: -1 };

/**
 * 10² must not become 102, nor H₂O H2O. Words off the line, as in "1st", read alike on it and stay as they are. `offset`
 * is how far the text stands above the line, in any unit.
 */
export function shifted(text: string, offset: number): string {
  if (!offset) return text;
  const signs = offset > 0 ? RAISED : LOWERED;
  const found = Array.from(text, (sign) => signs[sign]);
  return found.includes(undefined as never) ? text : found.join('');
}

/** As type that is set in capitals shows it: "ß" stays. */
export const capitals = (text: string): string => text.replace(/[^ß]+/g, (part) => part.toLocaleUpperCase('de'));

export const raised = (text: string): string => shifted(text, 1);

/**
 * White space becomes single blanks, neighbours of one style become one run, both ends are trimmed. Tabs in front of a text
 * stay: it stands in a further column.
 */
export function normalizeRuns(runs: readonly FlowRun[]): FlowRun[] {
  const kept: FlowRun[] = [];
  for (const run of runs) {
    const text = run.text.replace(/[\t\n\r ]+/g, ' ').replace(/ ?\u2028 ?/g, LINE_BREAK);
    if (!text) continue;
    const last = kept.at(-1);
    if (last && sameStyle(last, run)) last.text += text;
    else kept.push({ ...run, text });
  }
  if (!kept.some(({ text }) => text.trim())) return [];
  if (!kept[0].tabStops) kept[0].text = kept[0].text.trimStart();
  kept.at(-1)!.text = kept.at(-1)!.text.trimEnd();
  return kept.filter(({ text }) => text);
}

export function joinRunText(runs: readonly FlowRun[]): string {
  return runs.map(({ text }) => text).join('');
}

/** Every line of a paragraph becomes a paragraph that continues the one before. */
export function splitLineSeparators(blocks: readonly FlowBlock[]): FlowBlock[] {
  return blocks.flatMap((block): FlowBlock[] => {
    if (block.kind !== 'paragraph' || !block.runs.some(({ text }) => text.includes(LINE_BREAK))) return [block];
    const lines: FlowRun[][] = [[]];
    for (const run of block.runs) {
      for (const [index, text] of run.text.split(LINE_BREAK).entries()) {
        if (index > 0) lines.push([]);
        lines.at(-1)!.push({ ...run, text });
      }
    }
    return lines
      .map(normalizeRuns)
      .filter((runs) => runs.length > 0)
      .map((runs, index) => ({ ...block, runs, ...(index > 0 && { continues: true }) }));
  });
}

/** The lines of a table cell. Empty ones stay: they keep the lines of neighbouring cells side by side. */
export function joinLines(lines: readonly FlowRun[][]): FlowRun[] {
  const last = lines.findLastIndex((runs) => runs.length > 0);
  const joined: FlowRun[] = [];
  for (const [index, runs] of lines.slice(0, last + 1).entries()) {
    if (index > 0) joined.push({ text: LINE_BREAK });
    joined.push(...runs);
  }
  return joined;
}

/** Joins the texts of neighbouring blocks so that no words run together. */
export function joinWith(separator: string, parts: readonly FlowRun[][]): FlowRun[] {
  return parts
    .filter((runs) => runs.some(({ text }) => text.trim()))
    .flatMap((runs, index) => (index > 0 ? [{ text: separator }, ...runs] : runs));
}
