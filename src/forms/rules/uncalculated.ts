/**
 * Many programs, above all on phones and Macs, fill in a form without calculating its totals. The file then says "0,00"
 * beside three ordered copies. Such values stay until someone changes an entry here, so they are named.
 */

import { applyRules, type RuledForm, type RuleStep } from './apply-rules.ts';
import { parseNumberText } from './numbers.ts';

/** A cent less or more comes from rounding in another program. */
const TOLERANCE = 0.011;

/** The names of the calculated fields that hold another number than the other entries give. */
export function uncalculated(steps: readonly RuleStep[], form: Omit<RuledForm, 'setShown' | 'setValue'>): string[] {
  const results = new Map<string, string>();
  // Of a sum whose other fields are on pages that are gone, the old total is all there is.
  const whole = steps.filter(({ calculation }) => calculation?.inputs.every(form.exists));
  applyRules(whole, {
    ...form,
    value: (name) => results.get(name) ?? form.value(name),
    setShown: () => {},
    setValue: (name, value) => results.set(name, value),
  });
  const isWrong = ([name, result]: [string, string]) =>
    Math.abs(parseNumberText(form.value(name)) - parseNumberText(result)) > TOLERANCE;
  return [...results].filter(isWrong).map(([name]) => name);
}
