/** The rules dialog's entries as they are typed, and the rules that come of them. */

import type { FieldInfo } from '../fields/field-info.ts';
import { formatDecimal, parseDecimal } from '../fields/field-tables.ts';
import { prepareCalculation } from './apply-rules.ts';
import { entryAmount } from './entry-amount.ts';
import type { Aggregate, Calculation, Check, FieldRules } from './field-rules.ts';
import { escapeFieldName, FormulaError, formulaFieldNames, parseFormula } from './formula.ts';
import { typedToValue } from './numbers.ts';

export interface RulesDraft {
  calculation: Calculation['kind'] | 'none';
  op: Aggregate;
  fields: string[];
  formula: string;
  check: Check['kind'] | 'none';
  min: string;
  max: string;
  /** The name of the field that decides on visibility; empty for none. */
  showField: string;
  /** A value of `conditionChoices`. */
  condition: string;
}

export function rulesToDraft({ calculation, check, showWhen }: FieldRules): RulesDraft {
  const aggregate = calculation?.kind === 'aggregate' ? calculation : undefined;
  const range = check?.kind === 'range' ? check : undefined;
  const value = showWhen?.value ?? null;
  return {
    calculation: calculation?.kind ?? 'none',
    op: aggregate?.op ?? 'SUM',
    fields: aggregate?.fields ?? [],
    formula: calculation?.kind === 'formula' ? calculation.formula : '',
    check: check?.kind ?? 'none',
    min: formatDecimal(range?.min),
    max: formatDecimal(range?.max),
    showField: showWhen?.field ?? '',
    condition: value === null ? '' : value === 'Off' ? value : `=${value}`,
  };
}

/** A bound is typed as the messages write it: "1.000" is a thousand. */
export const parseBound = (text: string) => parseDecimal(typedToValue(text, null));

function calculationOf({ calculation, op, fields, formula }: RulesDraft): Calculation | undefined {
  if (calculation === 'aggregate' && fields.length > 0) return { kind: calculation, op, fields };
  return calculation === 'formula' && formula.trim() ? { kind: calculation, formula: formula.trim() } : undefined;
}

function checkOf(draft: RulesDraft): Check | undefined {
  if (draft.check !== 'range') return draft.check === 'none' ? undefined : { kind: draft.check };
  const [min, max] = [parseBound(draft.min), parseBound(draft.max)];
  return min === undefined && max === undefined ? undefined : { kind: 'range', min, max };
}

export function draftToRules(draft: RulesDraft): FieldRules {
  const { showField: field, condition } = draft;
  return {
    calculation: calculationOf(draft),
    check: checkOf(draft),
    showWhen: field ? { field, value: condition === '' ? null : condition.replace(/^=/, '') } : undefined,
  };
}

/** Why the formula can't be the one of the field `own`, or undefined. */
export function formulaProblem(formula: string, own: string, others: ReadonlySet<string>): string | undefined {
  try {
    const names = formulaFieldNames(parseFormula(formula));
    if (names.has(own)) return 'Ein Feld kann sich nicht aus sich selbst berechnen.';
    const unknown = [...names].filter((name) => !others.has(name)).map((name) => `„${name}“`);
    return unknown.length > 0 ? `Kein Feld heißt ${unknown.join(', ')}.` : undefined;
  } catch (error) {
    return error instanceof FormulaError ? error.message : 'Die Formel ist nicht lesbar.';
  }
}

/** Multiplies, unless the formula already ends in an operator. */
export function appendToFormula(formula: string, name: string): string {
  const start = formula.trimEnd();
  const joint = !start ? '' : /[-+*/(]$/.test(start) ? ' ' : ' * ';
  return start + joint + escapeFieldName(name);
}

/** The entries of lists and options that the calculation reads but can't count, such as „Gruppe 3“. */
export function uncountedEntries(calculation: Calculation, fields: readonly FieldInfo[]): string[] {
  const inputs = new Set(prepareCalculation(calculation)?.inputs);
  return fields
    .filter(({ name }) => inputs.has(name))
    .flatMap(({ options = [], optionValues = options }) => optionValues)
    .filter((entry) => entryAmount(entry) === undefined)
    .map((entry) => `„${entry}“`);
}

/** The fields for dates that the calculation reads. Numbers are all it knows. */
export function calculatedDates(calculation: Calculation, fields: readonly FieldInfo[]): FieldInfo[] {
  const inputs = new Set(prepareCalculation(calculation)?.inputs);
  return fields.filter(({ name, kind }) => kind === 'Datum' && inputs.has(name));
}
