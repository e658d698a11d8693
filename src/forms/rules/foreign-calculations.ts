/** Calculations by scripts of other programs aren't done here. Whoever fills such a form is told what to check. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { notify } from '../../ui/notify.ts';
import { listFieldNames } from '../fields/field-names.ts';
import { allFields } from '../fields/form-fields.ts';
import { orderRules, type RuleStep, stepsAfter } from './apply-rules.ts';
import { type ForeignScripts, foreignScripts, mayRead } from './foreign-scripts.ts';
import { readAllRules } from './stored-rules.ts';

/** The fields whose value may no longer be right once those in `changed` have new ones. */
export function outdatedFields(
  scripts: ForeignScripts,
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
    for (const [name, script] of scripts) {
      // What was given beside the others needs no script.
      if (!changed.includes(name) && mayRead(script, [...renewed, ...outdated])) outdated.add(name);
    }
    for (const name of [...outdated]) for (const step of stepsAfter(steps, name)) outdated.add(step.name);
  }
  return [...outdated].filter((name) => !changed.includes(name));
}

export function outdatedInDocument(doc: PDFDocument, changed: readonly string[]): string[] {
  const fields = allFields(doc);
  const steps = orderRules(readAllRules(doc, fields), new Set(fields.map(({ name }) => name)));
  return outdatedFields(foreignScripts(doc, fields), steps ?? [], changed);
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
