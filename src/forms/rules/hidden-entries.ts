/** A field that another answer hides keeps its entry, and whoever gets the form can read it. So the person hears of it. */

import { notify } from '../../ui/notify.ts';
import { listFieldNames } from '../fields/field-names.ts';
import type { RuledForm, RuleStep } from './apply-rules.ts';

interface ShownForm extends Pick<RuledForm, 'value'> {
  isHidden(name: string): boolean;
}

/** The names of the fields that a rule hides although something is entered in them. */
export function hiddenEntries(steps: readonly RuleStep[], { value, isHidden }: ShownForm): string[] {
  const holdsEntry = (name: string) => value(name).trim() !== '' && value(name) !== 'Off';
  return steps.flatMap(({ name, showWhen, calculation }) =>
    showWhen && !calculation && holdsEntry(name) && isHidden(name) ? name : [],
  );
}

export function reportHidden(names: readonly string[]): void {
  if (names.length === 0) return;
  notify.info(
    `Ausgeblendet, aber noch im Formular: ${listFieldNames(names)}. Soll der Eintrag nicht mitgehen, blende das Feld wieder ein und leere es.`,
  );
}
