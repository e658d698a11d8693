/** Whether a text names columns or fills them: years, classes and scales look like values, and are names. */

import { sharedWidth } from '../../../../pdf/text/placed-lines.ts';
import type { FlowRow } from '../../flow-rows.ts';
import { isNumeric, YEAR } from '../cells/numeric-text.ts';
import type { Atom } from '../cells/row-atoms.ts';

/** A sign that something applies to a row, or an empty box for it. */
export const APPLIES = /^[×xX✓✔✗✘☐☑☒●•■□]$/;

/** As "2021", "2020/21" and "2021-2022". */
const YEARS = /^(?:19|20)\d\d(?: ?[/\u2013-] ?(?:\d\d){1,2})?$/;

export const isYear = ({ text }: { text: string }): boolean => YEARS.test(text);

/** As in "($1,000)": what the numbers below are counted in. */
const THOUSANDS = /^\([$€£]?1[,. ]?000(?:[,. ]?000)?\)$/;

/** As in "(n =" with "1,204)" on the next line. */
const REST_OF_BRACKETS = /^[^(]*\)$/;

/** As in "December 31," with the year on the next line. */
const OPEN_DATE = /^\d{1,2},$/;

/** Years name columns more often than they fill them, also in brackets. */
export const isNumber = ({ text }: { text: string }) =>
  isNumeric(text) &&
  !text.split(' ').every((word) => YEAR.test(word.replace(/^\((.*)\)$/, '$1'))) &&
  !OPEN_DATE.test(text) &&
  !THOUSANDS.test(text) &&
  !REST_OF_BRACKETS.test(text);

/** As in "1 000" and "1.000 €" above several columns: what their numbers are counted in. */
const SCALE = /^[$€£]?1[,. ]?000(?:[,. ]?000)?(?: ?\p{L}+| ?[$€£])?$/u;

export const isScale = (text: string): boolean => SCALE.test(text);

/** Whether a row says below the names of several columns what they are counted in. */
export function areScales(texts: readonly { text: string }[]): boolean {
  const numbers = texts.filter(isNumber);
  return numbers.length > 1 && numbers.every(({ text }) => isScale(text));
}

const FEWEST_COUNTED = 3;

/** Columns are counted, or named by classes, months and the like. */
export function areCounted(atoms: readonly { text: string }[]): boolean {
  const numbers = atoms.flatMap(({ text }) => /^\(?(\d{1,2})\)?$/.exec(text)?.[1] ?? []).map(Number);
  const steps = numbers.slice(1).map((number, index) => number - numbers[index]);
  return numbers.length >= FEWEST_COUNTED && steps.every((step) => step === 1);
}

/**
 * As in "(1) (2) (3)", a row of its own above or below the names; without brackets the numbers can end names that are the
 * same but for them.
 */
export const areColumnNumbers = (atoms: readonly Atom[], names: readonly Atom[] = []) =>
  areCounted(atoms) &&
  (atoms.every(({ text }) => /^\(\d+\)$/.test(text)) ||
    (new Set(names.map(({ text }) => text)).size > 1 && atoms.every(({ text }, index) => text === `${index + 1}`)));

/** As in "(n = 115)": how many persons a group has. */
const SIZE_OF_GROUP = /^\(?n ?= ?\d[\d.,]*\)?$/i;

/** Whether texts name groups, also by their dose, as "Placebo" and "10 mg" do: below each of them stands its size. */
export const nameCountedGroups = (atoms: readonly Atom[], below: { atoms: readonly Atom[] } | undefined) =>
  atoms.length > 1 &&
  atoms.every((atom) => below?.atoms.some((other) => SIZE_OF_GROUP.test(other.text) && sharedWidth(other, atom) > 0));

/** As in "5–14", "15–24": classes of ages or sizes, each of which begins where the one before ended. */
export function areClasses(atoms: readonly { text: string }[]): boolean {
  const classes = atoms.flatMap(({ text }) => {
    const [, from, to] = /^(\d[\d.,]*) ?[-–—] ?(\d[\d.,]*)$/.exec(text) ?? [];
    return to ? [[from, to].map((limit) => Number(limit.replace(/[.,]/g, '')))] : [];
  });
  const goesOn = ([from]: number[], index: number) => [0, 1].includes(from - classes[index][1]);
  return classes.length > 1 && classes.slice(1).every(goesOn);
}

/** Also a number with a remark, as in "1.00 (reference)". */
export const isValue = (atom: Atom) => isNumber(atom) || /^[\d.,]+ \(/.test(atom.text);

const DATE = /^\d{1,2}\.\d{1,2}\.(?:19|20)\d\d$/;

/** Dates name the columns of a balance sheet, and fill those of a list. */
export const isDate = ({ text }: { text: string }) => DATE.test(text);

export const hasNumbers = ({ pieces }: FlowRow) => pieces.slice(1).some(isNumber) && !areScales(pieces);
