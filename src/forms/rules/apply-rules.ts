/** Puts the rules of a form in order and applies them: the same steps for what is being typed and for the stored form. */

import { entryAmount } from './entry-amount.ts';
import type { Aggregate, Calculation, FieldRules, ShowWhen } from './field-rules.ts';
import { evaluateFormula, formulaFieldNames, type NumberLookup, parseFormula } from './formula.ts';
import { isNumberText, numberToValue, parseNumberText } from './numbers.ts';

const sum = (numbers: number[]) => numbers.reduce((a, b) => a + b);

const AGGREGATES: Record<Aggregate, (numbers: number[]) => number> = {
  SUM: sum,
  PRD: (numbers) => numbers.reduce((a, b) => a * b),
  AVG: (numbers) => sum(numbers) / numbers.length,
  MIN: (numbers) => numbers.reduce((a, b) => Math.min(a, b)),
  MAX: (numbers) => numbers.reduce((a, b) => Math.max(a, b)),
};

interface PreparedCalculation {
  /** The names of the fields it reads. */
  inputs: string[];
  compute: (lookup: NumberLookup) => number;
  /** A formula can't do without any of them; a sum counts what is there. */
  needsAll: boolean;
}

/** In other programs the name of a group stands for all fields in it: "Posten" for "Posten.1" and "Posten.2". */
export function withFieldsOfGroups(calculation: Calculation, own: string, names: ReadonlySet<string>): Calculation {
  if (calculation.kind === 'formula') return calculation;
  const fieldsOf = (name: string) => {
    const inGroup = names.has(name) ? [] : [...names].filter((one) => one.startsWith(`${name}.`) && one !== own);
    return inGroup.length > 0 ? inGroup : name;
  };
  return { ...calculation, fields: calculation.fields.flatMap(fieldsOf) };
}

/** Undefined for a formula that can't be read. */
export function prepareCalculation(calculation: Calculation): PreparedCalculation | undefined {
  if (calculation.kind === 'aggregate') {
    const { op, fields } = calculation;
    const compute = (lookup: NumberLookup) => (fields.length > 0 ? AGGREGATES[op](fields.map(lookup)) : 0);
    return { inputs: fields, compute, needsAll: false };
  }
  try {
    const formula = parseFormula(calculation.formula);
    const inputs = [...formulaFieldNames(formula)];
    return { inputs, compute: (lookup) => evaluateFormula(formula, lookup), needsAll: true };
  } catch {
    return undefined;
  }
}

/** What is done for one field, with its formula already parsed. */
export interface RuleStep {
  name: string;
  showWhen?: ShowWhen;
  calculation?: PreparedCalculation;
}

/**
 * A step for each field that is calculated or shown by a rule, after all such fields that it reads, and otherwise in the
 * given order. Null when they depend on each other in a circle. `names` are those of all fields.
 */
export function orderRules(
  rules: ReadonlyMap<string, FieldRules>,
  names: ReadonlySet<string>,
  given: readonly string[] = [],
): RuleStep[] | null {
  const waiting = new Map<string, RuleStep>();
  for (const [name, { calculation, showWhen }] of rules) {
    if (!calculation && !showWhen) continue;
    const prepared = calculation && prepareCalculation(withFieldsOfGroups(calculation, name, names));
    waiting.set(name, { name, showWhen, calculation: prepared });
  }
  const ordered: RuleStep[] = [];
  const open = new Set<string>();
  // A list instead of recursion: a running total over thousands of rows is one long chain.
  const path: { step: RuleStep; reads: string[] }[] = [];
  const enter = (name: string) => {
    const step = waiting.get(name);
    if (!step) return;
    waiting.delete(name);
    open.add(name);
    const reads = [...(step.calculation?.inputs ?? []), ...(step.showWhen ? [step.showWhen.field] : [])];
    path.push({ step, reads: reads.filter((other) => other !== name).reverse() });
  };
  for (const name of [...given, ...waiting.keys()]) {
    enter(name);
    while (path.length > 0) {
      const { step, reads } = path.at(-1)!;
      const next = reads.pop();
      if (next === undefined) {
        path.pop();
        open.delete(step.name);
        ordered.push(step);
      } else if (open.has(next)) return null;
      else enter(next);
    }
  }
  return ordered;
}

/** Those of the ordered steps that a new value in one field can matter to. */
export function stepsAfter(steps: readonly RuleStep[], name: string): RuleStep[] {
  const changed = new Set<string | undefined>([name]);
  return steps.filter((step) => {
    const isConcerned = changed.has(step.showWhen?.field) || step.calculation?.inputs.some((one) => changed.has(one));
    if (isConcerned) changed.add(step.name);
    return isConcerned;
  });
}

/** The form that rules work on. */
export interface RuledForm {
  exists(name: string): boolean;
  /** "Off" for boxes and groups without a choice; empty for a field that doesn't exist. */
  value(name: string): string;
  isText(name: string): boolean;
  /** Neither typed nor calculated, so a text such as "Grundbeitrag 60,00 €" is meant as it is. */
  isPreset(name: string): boolean;
  setShown(name: string, shown: boolean): void;
  /** What a total holds while nothing is entered in the fields that it reads: nothing, or the zero of an empty form. */
  emptyTotal(name: string): string;
  /** Called only with a value that differs from the present one. */
  setValue(name: string, value: string): void;
}

/** Pages may have taken them along. The last result is then all there is. */
function hasInputs({ inputs, needsAll }: PreparedCalculation, exists: (name: string) => boolean): boolean {
  return inputs.length === 0 || (needsAll ? inputs.every(exists) : inputs.some(exists));
}

/** "28.10.2026", "2026-10-28" or "16:30": taken for 0, a day of receipt plus 14 would make "14" the deadline. */
const DAY_OR_TIME = /^\s*(?:\d{1,2}\.\s?\d{1,2}\.\s?(?:\d{4}|\d\d)?|\d{4}-\d\d-\d\d|\d{1,2}:\d\d(?:\s*Uhr)?)\s*$/;

/** Words that a list begins with, such as "Bitte wählen", are no amount, and a locked price is none that somebody entered. */
function isEntered(form: RuledForm, name: string): boolean {
  const value = form.exists(name) ? form.value(name) : '';
  return !form.isPreset(name) && (form.isText(name) ? value.trim() !== '' : /\d/.test(value));
}

export function applyRules(steps: readonly RuleStep[], form: RuledForm): void {
  const lookup = (name: string) => {
    if (!form.exists(name)) return 0;
    const value = form.value(name);
    const isTyped = form.isText(name) && (isNumberText(value) || !form.isPreset(name));
    return isTyped ? parseNumberText(value) : (entryAmount(value) ?? 0);
  };
  for (const { name, showWhen, calculation } of steps) {
    // A field whose page was taken away says nothing about others.
    if (showWhen && form.exists(showWhen.field)) {
      const held = form.value(showWhen.field);
      form.setShown(name, showWhen.value === null ? held !== '' && held !== 'Off' : held === showWhen.value);
    }
    if (!calculation || !hasInputs(calculation, form.exists) || !form.isText(name)) continue;
    const read = (input: string) => (DAY_OR_TIME.test(form.value(input)) ? Number.NaN : lookup(input));
    const result = numberToValue(calculation.compute(calculation.needsAll ? read : lookup));
    const isEmpty = result === '0' && !calculation.inputs.some((input) => isEntered(form, input));
    const value = isEmpty ? form.emptyTotal(name) : result;
    if (value !== form.value(name)) form.setValue(name, value);
  }
}
