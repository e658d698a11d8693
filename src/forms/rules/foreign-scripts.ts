/** The scripts by which other programs calculate fields. They are kept and never run, but they tell which fields they read. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readActionScript } from '../fields/field-scripts.ts';
import type { FormField } from '../fields/form-fields.ts';
import { prepareCalculation, type RuleStep } from './apply-rules.ts';
import { isNumberText, parseNumberText } from './numbers.ts';
import { parseCalculateScript } from './rule-scripts.ts';
import { JS_STRING_PATTERN, unquoteJsString } from './script-strings.ts';

const FIELD_READ = new RegExp(String.raw`getField\s*\(\s*(${JS_STRING_PATTERN}|'[^']*')?`, 'g');
const COMMENTS = /\/\*[\s\S]*?\*\/|^\s*\/\/.*$/gm;

/**
 * Undefined when there is none. Some programs leave a script that holds nothing but a comment. A formula that can't be read
 * here isn't calculated either, and the script behind it names its fields.
 */
export function foreignCalculation(calculateScript = ''): string | undefined {
  const { calculation, foreignCode } = parseCalculateScript(calculateScript);
  const code = calculation && !prepareCalculation(calculation) ? calculateScript : foreignCode;
  return code?.replace(COMMENTS, '').trim() || undefined;
}

/** By the name of the field that each calculates. */
export type ForeignScripts = ReadonlyMap<string, string>;

export function foreignScripts(doc: PDFDocument, fields: readonly FormField[]): ForeignScripts {
  const scripts = new Map<string, string>();
  for (const { name, dict } of fields) {
    const script = foreignCalculation(readActionScript(doc, dict, 'C'));
    if (script) scripts.set(name, script);
  }
  return scripts;
}

/** A script may put names together from a beginning and a number, and one that names no field may read any. */
export function mayRead(script: string, names: readonly string[]): boolean {
  const read = [...script.matchAll(FIELD_READ)].map(([, quoted]) => (quoted ? unquoteJsString(quoted) : ''));
  return read.length === 0 || read.some((beginning) => names.some((name) => name.startsWith(beginning)));
}

/** Other programs store a zero in what they calculate while the form is still empty. */
export const holdsNothing = (value: string) =>
  !value.trim() || value === 'Off' || (isNumberText(value) && parseNumberText(value) === 0);

interface FilledForm {
  names: Iterable<string>;
  value(name: string): string;
  /** Whether the field has just been filled in or calculated. */
  isEntered(name: string): boolean;
}

/**
 * The totals of which a part isn't known: the tax beside a net amount comes from a script, and is empty or belongs to an
 * earlier amount. Their sum would look right, so they keep what they hold until somebody enters that part.
 */
export function totalsWithoutPart(
  scripts: ForeignScripts,
  steps: readonly RuleStep[],
  { names, value, isEntered }: FilledForm,
): Set<string> {
  const totals = new Set<string>();
  const reads = ({ calculation }: RuleStep, fields: { has(name: string): boolean }) =>
    calculation?.inputs.some((name) => fields.has(name));
  if (!steps.some((step) => reads(step, scripts))) return totals;

  // The steps are in order, so what a total gives reaches the totals behind it.
  const withTotals = (fields: Set<string>) => {
    for (const step of steps) if (reads(step, fields)) fields.add(step.name);
    return fields;
  };
  const all = [...names];
  const filled = withTotals(new Set(all.filter((name) => !holdsNothing(value(name)))));
  const entered = withTotals(new Set(all.filter(isEntered)));
  const missing = new Set<string>();
  for (let count = -1; count < missing.size; ) {
    count = missing.size;
    for (const [name, script] of scripts) {
      if (missing.has(name) || (isEntered(name) && value(name).trim())) continue;
      const sources = new Set([...(holdsNothing(value(name)) ? filled : entered), ...missing, ...totals]);
      sources.delete(name);
      if (sources.size > 0 && mayRead(script, [...sources])) missing.add(name);
    }
    for (const step of steps) if (reads(step, missing) || reads(step, totals)) totals.add(step.name);
  }
  return totals;
}

/** Division by zero gives an empty field as well. */
const EMPTY = { inputs: [], compute: () => Number.NaN, needsAll: false };

/** These totals keep what they hold, but a zero from the empty form would be a false result. Showing and hiding goes on. */
export function withoutCalculating(
  steps: readonly RuleStep[],
  totals: ReadonlySet<string>,
  value: (name: string) => string,
): RuleStep[] {
  return steps.map((step) =>
    totals.has(step.name) ? { ...step, calculation: holdsNothing(value(step.name)) ? EMPTY : undefined } : step,
  );
}
