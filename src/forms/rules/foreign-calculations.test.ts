import { expect, test } from 'vitest';
import { orderRules } from './apply-rules.ts';
import { foreignCalculation, outdatedFields } from './foreign-calculations.ts';

const sumOf = (...fields: string[]) => ({ calculation: { kind: 'aggregate', op: 'SUM', fields } }) as const;

test('a script of another program is outdated by what a rule calculates, and outdates the rules behind it', () => {
  const rules = new Map([
    ['Summe', sumOf('Preis', 'Zuschlag')],
    ['Gesamt', sumOf('Steuer')],
  ]);
  const steps = orderRules(rules, new Set(['Preis', 'Zuschlag', 'Summe', 'Steuer', 'Gesamt', 'Ort']))!;
  const scripts = new Map([['Steuer', 'event.value = this.getField("Summe").value * 0.19;']]);
  expect(outdatedFields(scripts, steps, ['Preis'])).toEqual(['Steuer', 'Gesamt']);
  expect(outdatedFields(scripts, steps, ['Ort'])).toEqual([]);
});

test.each([
  ['/** BVCALC Netto * 0.19 EVCALC **/ event.value = AFMakeNumber(getField("Netto").value) * 0.19;', undefined],
  [
    '/** BVCALC Rabatt % + 1 EVCALC **/ event.value = getField("Rabatt %").value + 1;',
    'event.value = getField("Rabatt %").value + 1;',
  ],
  ['/* nichts */', undefined],
])('a formula counts as foreign only when it can not be read: %s', (script, foreign) => {
  expect(foreignCalculation(script)).toBe(foreign);
});
