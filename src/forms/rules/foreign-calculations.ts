/** Calculations by scripts of other programs are kept and never run. Whoever fills such a form is told what to check. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { notify } from '../../ui/notify.ts';
import { listFieldNames } from '../fields/field-names.ts';
import { readActionScript } from '../fields/field-scripts.ts';
import { allFields } from '../fields/form-fields.ts';
import { orderRules, prepareCalculation, type RuleStep, stepsAfter } from './apply-rules.ts';
import { parseCalculateScript } from './rule-scripts.ts';
import { JS_STRING_PATTERN, unquoteJsString } from './script-strings.ts';
import { readAllRules } from './stored-rules.ts';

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

/** A script may put names together from a beginning and a number, and one that names no field may read any. */
function mayRead(script: string, names: readonly string[]): boolean {
  const read = [...script.matchAll(FIELD_READ)].map(([, quoted]) => (quoted ? unquoteJsString(quoted) : ''));
  return read.length === 0 || read.some((beginning) => names.some((name) => name.startsWith(beginning)));
}

/** The fields whose value may no longer be right once those in `changed` have new ones. `scripts` are by field. */
export function outdatedFields(
  scripts: ReadonlyMap<string, string>,
  steps: readonly RuleStep[],
  changed: readonly string[],
): string[] {
  const outdated = new Set<string>();
  // What the program's own rules calculate from them is new as well, and right.
  const recalculated = changed.flatMap((name) =>
    stepsAfter(steps, name).flatMap((step) => (step.calculation ? step.name : [])),
  );
  const renewed = [...new Set([...changed, ...recalculated])];
  for (let count = -1; count < outdated.size; ) {
    count = outdated.size;
    for (const [name, script] of scripts) if (mayRead(script, [...renewed, ...outdated])) outdated.add(name);
    for (const name of [...outdated]) for (const step of stepsAfter(steps, name)) outdated.add(step.name);
  }
  return [...outdated].filter((name) => !changed.includes(name));
}

export function outdatedInDocument(doc: PDFDocument, changed: readonly string[]): string[] {
  const fields = allFields(doc);
  const scripts = fields.flatMap(({ name, dict }) => {
    const script = foreignCalculation(readActionScript(doc, dict, 'C'));
    return script ? [[name, script] as const] : [];
  });
  const steps = orderRules(readAllRules(doc, fields), new Set(fields.map(({ name }) => name)));
  return outdatedFields(new Map(scripts), steps ?? [], changed);
}

export function reportOutdated(names: readonly string[], say: (text: string) => unknown = notify.info): void {
  if (names.length === 0) return;
  say(
    `Dieses Formular rechnet mit eigenen Skripten, die Parvela nicht ausführt. Bitte prüfen: ${listFieldNames(names)}.`,
  );
}

export function reportUncalculated(names: readonly string[], areLocked = false): void {
  if (names.length === 0) return;
  const next = areLocked
    ? 'Eine Signatur sperrt sie, darum bleiben sie, wie sie sind.'
    : 'Parvela rechnet neu, sobald du einen Eintrag änderst.';
  notify.info(
    `Nicht neu berechnet: ${listFieldNames(names)}. Die Werte passen nicht zu den anderen Einträgen. ${next}`,
  );
}
