import { expect, test } from 'vitest';
import { compileXfaScript } from './parse-script.ts';
import { runXfaScript } from './run-script.ts';

const fields: Record<string, string[]> = {
  Betrag: ['10', '', '2,5'],
  a: ['12'],
  b: ['3'],
  gross: ['1.234.567'],
  PLZ: ['01067'],
  Ort: ['Dresden'],
};
const run = (type: string, source: string) =>
  runXfaScript(compileXfaScript(source, type), { own: () => null, read: ([{ name }]) => fields[name] ?? [] });

test.each([
  ['formcalc', 'Sum(Betrag[*]) + Count(Betrag[*]) ; Kommentar', 14.5],
  ['formcalc', 'gross + 1', 1234568],
  ['formcalc', '1 / 0', null],
  ['formcalc', 'round(2.345, 2)', 2.35],
  ['formcalc', 'num2date(date2num("24.12.2023"), "YYYY-MM-DD")', '2023-12-24'],
  ['formcalc', 'if (a < b) then 1 elseif (b == 3) then\n$ = "x""y"\n2 else 3 endif', 'x"y'],
  ['javascript', 'Math.round(2.345, 2)', 2],
  ['javascript', `'"' + "" + 'it\\'s open`, `"it's open`],
  ['javascript', 'a.rawValue + b.rawValue * 2', 18],
  ['javascript', 'PLZ.rawValue + " " + Ort.rawValue', '01067 Dresden'],
  ['javascript', String.raw`PLZ.rawValue + "\n" + Ort.rawValue`, '01067\nDresden'],
  ['javascript', 'var n = 1;\nif (a > 20)\n{ n = 2; }\nelse\n{ n = "Nr. " + n; }\nn', 'Nr. 1'],
])('%s: %s', (type, source, result) => {
  expect(run(type, source)).toBe(result);
});

test.each(['for i = 1 upto 3 do\nn = n + 1\nendfor', 'while (1) do\nendwhile', 'if (a) then exit endif\n1'])(
  'refuses a loop or a jump of FormCalc: %s',
  (source) => {
    expect(() => run('formcalc', source)).toThrow();
  },
);

test.each([
  'eval("1")',
  'constructor.constructor("x")()',
  'while (1) {}',
  'xfa.form',
  'Ort.rawValue.length',
  'a.b = 1',
  `var t = "xx";${'t = t + t;'.repeat(20)}`,
])('refuses %s', (source) => {
  expect(() => run('javascript', source)).toThrow();
});
