/*
 * Checks which fields become doubtful when a script that is kept but not run would have to
 * calculate them. Two tests work on plain maps and strings, without a PDF: one follows a change
 * through rules and scripts, the other decides whether a script counts as foreign. The last builds
 * a form, loads it again, fills it and reads the stored total, so it covers the whole path from
 * entry to saved value.
 */
import { expect, test } from 'vitest';
import { loadPdf } from '../../pdf/document.ts';
import { fillForm } from '../exchange/fill-form.ts';
import { setActionScript } from '../fields/field-scripts.ts';
import { fieldValueText } from '../fields/field-value.ts';
import { fieldNamed, fill, makeForm } from '../fields/fields-fixture.ts';
import { orderRules } from './apply-rules.ts';
import { outdatedFields } from './foreign-calculations.ts';
import { foreignCalculation } from './foreign-scripts.ts';

const sumOf = (...fields: string[]) => ({ calculation: { kind: 'aggregate', op: 'SUM', fields } }) as const;

test('a script of another program is outdated by what a rule calculates, and outdates the rules behind it', () => {
  const rules = new Map([
    ['Summe', sumOf('Preis', 'Zuschlag')],
    ['Gesamt', sumOf('Steuer')],
  ]);
  const steps = orderRules(rules, new Set(['Preis', 'Zuschlag', 'Summe', 'Steuer', 'Gesamt', 'Ort']))!;
  const scripts = new Map([['Steuer', 'event.value = this.getField("Summe").value * 0.19;']]);
  // "Summe" is missing from the result because its rule calculates it anew from "Preis". The
  // script of "Steuer" reads "Summe", so "Steuer" is outdated, and "Gesamt" adds it up.
  expect(outdatedFields(scripts, steps, ['Preis'])).toEqual(['Steuer', 'Gesamt']);
  expect(outdatedFields(scripts, steps, ['Ort'])).toEqual([]);
  // "Steuer" is given along with "Preis" and needs no script, so "Gesamt" is right as well.
  expect(outdatedFields(scripts, steps, ['Preis', 'Steuer'])).toEqual([]);
});

// The "%" in the second formula is no allowed character, so the script behind the comment stays
// foreign, stripped of that comment.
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

// Each row gives the stored tax and total, the new entries and the expected total. A total of "0"
// beside an unknown tax is emptied, whereas "119" stays as it was. With the tax entered, 235 +
// 44.65 gives 279.65.
test.each([
  ['without the tax', ['0', '0'], { Netto: '235' }, ''],
  ['with the tax of an earlier amount', ['19', '119'], { Netto: '235' }, '119'],
  ['with its tax', ['0', '0'], { Netto: '235', Steuer: '44,65' }, '279.65'],
  ['that is free of tax', ['0', '0'], { Netto: '235', Steuer: '0' }, '235'],
  ['from a whole form without its tax', ['', ''], { Netto: '235', Steuer: '0', Gesamt: '0' }, ''],
  ['that stays', ['0', '0'], { Ort: 'Ulm' }, '0'],
])('a net amount %s is never given as the total', async (_, [tax, total], values, expected) => {
  const fields = [{ name: 'Ort' }, { name: 'Netto' }, { name: 'Steuer' }];
  const form = await makeForm([...fields, { name: 'Gesamt', rules: sumOf('Netto', 'Steuer') }], async (pdf) => {
    setActionScript(fieldNamed(pdf, 'Steuer').dict, 'C', 'event.value = getField("Netto").value * 0.19;');
    await fill(pdf, 'Steuer', tax);
    await fill(pdf, 'Gesamt', total);
  });
  const pdf = await loadPdf(form);
  await fillForm(pdf, new Map(Object.entries(values)));
  expect(fieldValueText(pdf, fieldNamed(pdf, 'Gesamt'))).toBe(expected);
});
