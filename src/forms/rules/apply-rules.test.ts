/*
 * Applies a single rule to a form held in a map: `orderRules` prepares the step, `applyRules`
 * reads the two inputs and writes the result back to Ende.
 */
import { expect, test } from 'vitest';
import { applyRules, orderRules } from './apply-rules.ts';
import type { Calculation } from './field-rules.ts';

const SUM: Calculation = { kind: 'aggregate', op: 'SUM', fields: ['Eingang', 'Tage'] };

// A day or time becomes NaN in a formula, which ends as an empty result; a sum takes it for 0, so
// 14 remains. A blank input counts as 0 in both, but a sum of 0 is kept only if something was
// entered.
test.each<[string, string, Calculation | string, string]>([
  ['28.10.2026', '14', 'Eingang + Tage', ''],
  ['8:30', '16:30 Uhr', 'Tage - Eingang', ''],
  ['2026-10-28', '2026-11-11', 'Tage - Eingang', ''],
  ['28.10.2026', '14', SUM, '14'],
  ['1.234,50', '', 'Eingang + Tage', '1234.5'],
  ['keine', '14', 'Eingang + Tage', '14'],
  ['', ' ', SUM, ''],
  ['0', '', SUM, '0'],
])(
  '%s and %s: days and times leave a formula empty, sums pass over them and stay empty without an entry',
  (received, days, how, result) => {
    const calculation = typeof how === 'string' ? { kind: 'formula' as const, formula: how } : how;
    // Ende starts with an old value, so an expected empty result shows that it was really cleared.
    const entries = new Map([
      ['Eingang', received],
      ['Tage', days],
      ['Ende', 'alt'],
    ]);
    applyRules(orderRules(new Map([['Ende', { calculation }]]), new Set(entries.keys()))!, {
      exists: (name) => entries.has(name),
      value: (name) => entries.get(name) ?? '',
      isText: () => true,
      isPreset: () => false,
      emptyTotal: () => '',
      setShown: () => {},
      setValue: (name, value) => entries.set(name, value),
    });
    expect(entries.get('Ende')).toBe(result);
  },
);
