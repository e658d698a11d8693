/** Tells whether a drawing lets the text beneath it be read, as that of a highlighter does. */

import { type PDFDict, type PDFDocument, PDFName, type PDFRawStream } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { readPageScene, type Setting, type Shape } from '../../pdf/content/page-scene.ts';
import { findPlacedForms } from '../../pdf/content/placed-forms.ts';
import { dictAt, entryAt, flagAt, itemsOf, numberAt } from '../../pdf/objects/dict-entries.ts';
import { brightness } from './entry-style.ts';

/** With these, white hides black text as it does without any. */
const HIDING_MODES = ['Normal', 'Compatible', 'Screen', 'Lighten', 'ColorDodge', 'HardLight', 'Luminosity'];
/** So dark a marker leaves no black text to be read, however its colour mixes with what is beneath. */
export const DARKEST = 0.08;
/** With more of a colour, nobody reads what is beneath. */
const DENSEST = 0.75;
const MAX_DEPTH = 8;

/** The first of a list of modes counts. */
function blendMode(state: PDFDict): string | undefined {
  const mode = entryAt(state, 'BM');
  const first = mode instanceof PDFName ? mode : itemsOf(mode)[0];
  return first instanceof PDFName ? first.decodeText() : undefined;
}

interface Paint {
  filled?: boolean;
  stroked?: boolean;
  isDark?: boolean;
}

/** Whether anything in the drawing fills an area in next to black. */
function fillsDark(doc: PDFDocument, form: PDFRawStream, depth = 0): boolean {
  const ops = parseContentOps(decodeStreamBytes(doc, form) ?? new Uint8Array());
  const isDark = ({ filled, painting }: Shape) => {
    const color = painting.findLast(({ operator }) => /^(g|rg|k|scn?)$/.test(operator))?.operands;
    return filled && brightness(color?.map((part) => operandNumber(part)) ?? [0]) < DARKEST;
  };
  const inner = depth < MAX_DEPTH ? findPlacedForms(dictAt(form.dict, 'Resources'), ops) : [];
  return readPageScene(ops).shapes.some(isDark) || inner.some((placed) => fillsDark(doc, placed.form, depth + 1));
}

/** What the graphics states in force, in their order, make of a colour. */
function isThin(
  states: readonly PDFDict[],
  canBlend: boolean,
  { filled = true, stroked = false, isDark = false }: Paint = {},
): boolean {
  const mode = states.map(blendMode).findLast((name) => name !== undefined);
  if (canBlend && mode && !HIDING_MODES.includes(mode) && !isDark) return true;
  const density = (key: string) => states.map((state) => numberAt(state, key)).findLast((value) => value !== undefined);
  const densities = [...(filled ? [density('ca')] : []), ...(stroked ? [density('CA')] : [])];
  return densities.every((value) => (value ?? 1) <= DENSEST);
}

interface Around {
  /** The graphics states in force where the drawing is placed. */
  states?: readonly PDFDict[];
  /** Off inside a group of its own, whose colours mix with nothing beneath it. */
  canBlend?: boolean;
  depth?: number;
  isDark?: boolean;
}

export function letsThrough(doc: PDFDocument, form: PDFRawStream, around: Around = {}): boolean {
  const { states = [], canBlend = true, depth = 0 } = around;
  const group = dictAt(form.dict, 'Group');
  // A group is painted as a whole, and begins with no states of its own.
  const { isDark = fillsDark(doc, form) } = around;
  if (group && isThin(states, canBlend, { isDark })) return true;
  if (depth > MAX_DEPTH) return false;
  const outer = group ? [] : states;
  const blends = canBlend && flagAt(group, 'I') !== true;
  const resources = dictAt(form.dict, 'Resources');
  const listed = dictAt(resources, 'ExtGState');
  const ops = parseContentOps(decodeStreamBytes(doc, form) ?? new Uint8Array());
  if (ops.some(({ operator }) => operator === 'sh')) return false;
  const inner = findPlacedForms(resources, ops);
  const placing = new Set(inner.map(({ op }) => op));
  const { shapes, settings } = readPageScene(ops);
  const others = [...settings].flatMap(([at, setting]) => (placing.has(ops[at]) ? [] : setting));
  const isClear = ({ painting, ...paint }: Pick<Setting, 'painting'> & Paint) => {
    const set = painting.flatMap(({ operator, operands: [name] }) =>
      operator === 'gs' && name?.type === 'name' ? (dictAt(listed, name.value) ?? []) : [],
    );
    return isThin([...outer, ...set], blends, { ...paint, isDark });
  };
  return (
    [...shapes, ...others].every(isClear) &&
    inner.every((placed) =>
      letsThrough(doc, placed.form, {
        states: [...outer, ...placed.states],
        canBlend: blends,
        depth: depth + 1,
        isDark,
      }),
    )
  );
}
