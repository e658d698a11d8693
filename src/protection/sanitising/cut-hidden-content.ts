/**
 * Cuts what hidden layers draw out of one content stream. Hidden content still sets colours, clips and positions for
 * what follows it, so whatever reaches beyond a cut stays and the page looks as before.
 */

import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { dictEntry, operandNumber } from '../../pdf/content/operands.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { interpretTextRuns, type TextRun } from '../../pdf/content/text-runs.ts';
import type { FontInfo } from '../../pdf/fonts/font-info.ts';

export interface HiddenNames {
  /** Names of property lists, as they follow /OC. */
  isHiddenLayer(name: string): boolean;
  isHiddenObject(name: string): boolean;
  font(name: string): FontInfo | null;
}

interface Cut {
  content: Uint8Array;
  /** Outermost hidden sequences and hidden objects drawn outside of them. */
  count: number;
  /** The numbers by which the structure tree knows what was cut. */
  markIds: number[];
}

const words = (text: string) => new Set(text.split(' '));
const SHOWS = words(`Tj TJ ' "`);
const PATH = words('m l c v y h re');
const PATH_ENDS = words('S s f F f* B B* b b* n');
/** Draw or describe something, and leave the state alone. */
const CONTENT = words('Do BI sh BMC BDC EMC MP DP');
const TEXT_POSITION = words('BT ET Td Tm T*');

function nameOf({ operands }: ContentOp, index: number): string {
  const operand = operands[index];
  return operand?.type === 'name' ? operand.value : '';
}

/** The index of the operation that closes the one at `start`; -1 when none does up to `last`. */
function closing(ops: readonly ContentOp[], start: number, last: number, opens: RegExp, closes: string): number {
  let depth = 0;
  for (let index = start; index <= last; index++) {
    if (ops[index].operator === closes && --depth === 0) return index;
    if (opens.test(ops[index].operator)) depth++;
  }
  return -1;
}

/** A movement as long as the text was, for visible text that goes on in the same line. */
export function skipText({ operator, operands }: ContentOp, run: TextRun | undefined): string {
  const [word, letter] = operands.map((operand) => formatPdfNumber(operandNumber(operand)));
  const lineStart = operator === '"' ? `${word} Tw ${letter} Tc T* ` : operator === "'" ? 'T* ' : '';
  const shift = run ? (-1000 * run.advance) / (run.fontSize * run.horizontalScale) : 0;
  return `${lineStart}[${formatPdfNumber(shift)}] TJ`;
}

function spanEdits(
  ops: readonly ContentOp[],
  first: number,
  last: number,
  runAt: (index: number) => TextRun | undefined,
) {
  const edits: ContentEdit[] = [];
  const replace = (from: number, to: number, text = '') =>
    edits.push({ start: ops[from].start, end: ops[to].end, text });
  let textEnd = -1;
  let pathStart = -1;
  let clips = false;
  for (let index = first; index <= last; index++) {
    const { operator } = ops[index];
    const restore = operator === 'q' ? closing(ops, index, last, /^q$/, 'Q') : -1;
    if (operator === 'BT') textEnd = closing(ops, index, last, /^BT$/, 'ET');
    if (restore >= 0) {
      replace(index, restore);
      index = restore;
    } else if (PATH.has(operator)) pathStart = pathStart < 0 ? index : pathStart;
    else if (operator === 'W' || operator === 'W*') clips = true;
    else if (PATH_ENDS.has(operator)) {
      if (clips || pathStart < 0) replace(index, index, 'n');
      else replace(pathStart, index);
      [pathStart, clips] = [-1, false];
    } else if (index <= textEnd && (TEXT_POSITION.has(operator) || SHOWS.has(operator))) replace(index, index);
    else if (SHOWS.has(operator)) replace(index, index, skipText(ops[index], runAt(index)));
    else if (CONTENT.has(operator)) replace(index, index);
  }
  return edits;
}

function markId({ operator, operands: [, properties] }: ContentOp): number[] {
  const id = operator === 'BDC' && properties?.type === 'dict' ? dictEntry(properties.entries, 'MCID') : undefined;
  return id?.type === 'number' ? [id.value] : [];
}

/** Undefined when nothing in it is hidden. */
export function cutHiddenContent(content: Uint8Array, names: HiddenNames): Cut | undefined {
  const ops = parseContentOps(content);
  let runs: Map<number, TextRun> | undefined;
  const runAt = (index: number) => {
    runs ??= new Map(interpretTextRuns(ops, names.font).map((run) => [run.index, run]));
    return runs.get(index);
  };
  const edits: ContentEdit[][] = [];
  const markIds: number[][] = [];
  for (let index = 0; index < ops.length; index++) {
    const op = ops[index];
    let last = index;
    if (op.operator === 'BDC' && nameOf(op, 0) === 'OC' && names.isHiddenLayer(nameOf(op, 1))) {
      last = closing(ops, index, ops.length - 1, /^B[DM]C$/, 'EMC');
      if (last < 0) last = ops.length - 1;
    } else if (op.operator !== 'Do' || !names.isHiddenObject(nameOf(op, 0))) continue;
    edits.push(spanEdits(ops, index, last, runAt));
    markIds.push(ops.slice(index, last + 1).flatMap(markId));
    // A sequence around nothing but the cut describes just that.
    if (index > 0 && ops[last + 1]?.operator === 'EMC') markIds.push(markId(ops[index - 1]));
    index = last;
  }
  if (edits.length === 0) return undefined;
  return { content: spliceContent(content, edits.flat()), count: edits.length, markIds: markIds.flat() };
}
