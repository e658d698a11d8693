/** Styled text as the editors hand it around: runs that only say where they differ from a base style. */

import type { FontFamily, FontStyle } from '../../pdf/fonts/standard-fonts.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';

export interface TextStyle {
  font: FontStyle;
  /** Points. */
  size: number;
  /** 0 to 1. */
  color: Rgb;
}

export type TextAlignment = 'center' | 'right' | 'justify';

export interface TextLayout {
  /** Points; text wraps inside and is aligned in it. */
  width?: number;
  /** Line distance as a factor of the size; 1.25 when absent. */
  leading?: number;
  /** Left when absent. */
  align?: TextAlignment;
}

/** What is absent follows the base style. A newline inside the text is a hard break. */
export interface RichRun {
  text: string;
  family?: FontFamily;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  size?: number;
  color?: Rgb;
  /** A background behind the text. */
  highlight?: Rgb;
  script?: 'super' | 'sub';
}

export const DEFAULT_LEADING = 1.25;

function runStyleKey(run: RichRun): string {
  const { family, bold, italic, underline, strike, size, color, highlight, script } = run;
  return JSON.stringify([family, bold, italic, !!underline, !!strike, size, color, highlight, script]);
}

/** Joins neighbours of one look and drops empty runs. */
export function mergeRuns(runs: readonly RichRun[]): RichRun[] {
  const merged: RichRun[] = [];
  for (const run of runs) {
    const last = merged.at(-1);
    if (!run.text) continue;
    if (last && runStyleKey(last) === runStyleKey(run)) last.text += run.text;
    else merged.push({ ...run });
  }
  return merged;
}

export function runsText(runs: readonly RichRun[]): string {
  return runs.map(({ text }) => text).join('');
}

/** The size of a run. Editors round sizes to halves: the base size, rounded, still means the base size. */
export function runSize(run: RichRun, style: TextStyle): number {
  const rounded = Math.round(style.size * 2) / 2;
  return run.size === undefined || Math.abs(run.size - rounded) < 0.01 ? style.size : run.size;
}

export function runFont({ family, bold, italic }: RichRun, { font }: TextStyle): FontStyle {
  return { family: family ?? font.family, bold: bold ?? font.bold, italic: italic ?? font.italic };
}

export function runsDifferFromStyle(runs: readonly RichRun[], style: TextStyle): boolean {
  const { family, bold, italic } = style.font;
  return runs.some(
    (run) =>
      (run.family !== undefined && run.family !== family) ||
      (run.bold !== undefined && run.bold !== bold) ||
      (run.italic !== undefined && run.italic !== italic) ||
      run.underline ||
      run.strike ||
      run.highlight !== undefined ||
      run.script !== undefined ||
      Math.abs(runSize(run, style) - style.size) > 0.01 ||
      run.color?.some((channel, index) => Math.abs(channel - style.color[index]) > 0.002),
  );
}

const FAMILIES: readonly unknown[] = ['sans', 'serif', 'mono'] satisfies FontFamily[];
const SCRIPTS: readonly unknown[] = ['super', 'sub'] satisfies RichRun['script'][];

function isColor(value: unknown): value is Rgb {
  return Array.isArray(value) && value.length === 3 && value.every(Number.isFinite);
}

/** Runs from a file that anyone may have written: only what is a run's is taken over. Nothing for any other text. */
export function parseRuns(json: string): RichRun[] | undefined {
  let values: unknown;
  try {
    values = JSON.parse(json);
  } catch {
    return undefined;
  }
  if (!Array.isArray(values)) return undefined;
  const runs = values.flatMap((value: Partial<Record<keyof RichRun, unknown>> | null): RichRun[] => {
    if (typeof value?.text !== 'string') return [];
    const run: RichRun = { text: value.text };
    if (FAMILIES.includes(value.family)) run.family = value.family as FontFamily;
    for (const flag of ['bold', 'italic', 'underline', 'strike'] as const) {
      const set = value[flag];
      if (typeof set === 'boolean') run[flag] = set;
    }
    if (Number.isFinite(value.size) && (value.size as number) > 0) run.size = value.size as number;
    if (isColor(value.color)) run.color = value.color;
    if (isColor(value.highlight)) run.highlight = value.highlight;
    if (SCRIPTS.includes(value.script)) run.script = value.script as RichRun['script'];
    return [run];
  });
  return runs.length > 0 ? runs : undefined;
}
