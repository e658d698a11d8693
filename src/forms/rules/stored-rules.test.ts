/*
 * Checks how rules on form fields are stored as field scripts, read back, ordered and applied to
 * values. Most tests build a small form with `makeForm` or `foreignForm`, change it through
 * functions such as `writeFieldRules`, and then look at scripts, annotation flags, stored values
 * or text drawn by Poppler. Writing a rule and applying it are separate steps, so
 * `recalculateForm` has to run before a new condition shows in the flags. It returns the names of
 * changed fields, and an empty list therefore means that the stored results already fitted.
 */
import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { loadPdf } from '../../pdf/document.ts';
import { dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { writeFieldProps } from '../fields/field-props.ts';
import { readActionScript, setActionScript } from '../fields/field-scripts.ts';
import { fieldValueText } from '../fields/field-value.ts';
import { fieldNamed, fill, foreignForm, formula, makeForm } from '../fields/fields-fixture.ts';
import { acroFormOf } from '../fields/form-fields.ts';
import { orderRules } from './apply-rules.ts';
import { deleteFieldWithRules } from './delete-with-rules.ts';
import { type Check, checkValue, describeRules, type FieldRules } from './field-rules.ts';
import { parseFieldRules, rulesToCalculateScript } from './rule-scripts.ts';
import { calculationOrder, readAllRules, recalculateForm, writeFieldRules } from './stored-rules.ts';

const ALL = { pages: 'all' } as const;
const held = (doc: PDFDocument, name: string) => fieldValueText(doc, fieldNamed(doc, name));
const calculateScript = (doc: PDFDocument, name: string) => readActionScript(doc, fieldNamed(doc, name).dict, 'C');
const named = (...names: string[]) => names.map((name) => ({ name }));
/**
 * A condition with the value `null` asks whether the field is filled in at all, not for a
 * particular entry.
 */
const WHEN_A = { showWhen: { field: 'a', value: null } };

test('every kind of rule comes back from the saved file, and is put in words', async () => {
  const cases: [FieldRules, string][] = [
    [formula('-(a + 2.5) * b\\ \\('), '= -(a + 2.5) * b\\ \\('],
    [{ calculation: { kind: 'aggregate', op: 'AVG', fields: ['a', 'ä "\\)'] } }, 'Durchschnitt aus a, ä "\\)'],
    [{ ...formula('a'), ...WHEN_A }, '= a; Sichtbar, wenn a ausgefüllt'],
    [{ showWhen: { field: 'a', value: 'x\ny' } }, 'Sichtbar, wenn a = x\ny'],
    [{ check: { kind: 'range', min: -1.5, max: 1000 } }, 'Wert zwischen -1,5 und 1.000'],
    [{ check: { kind: 'range', max: 0 } }, 'Wert höchstens 0'],
    [{ check: { kind: 'email' } }, 'Prüft E-Mail-Adresse'],
    [{ check: { kind: 'postcode' } }, 'Prüft Postleitzahl'],
    [{ check: { kind: 'iban' } }, 'Prüft IBAN'],
    [{ check: { kind: 'phone' } }, 'Prüft Telefonnummer'],
  ];
  // Fields are named by index and read back in form order, so results line up with the cases. A
  // rule that got lost would be left out of the map and the comparison would fail.
  const doc = await loadPdf(await makeForm(cases.map(([rules], index) => ({ name: `f${index}`, rules }))));
  const read = [...readAllRules(doc).values()];
  expect(read.map((rules) => [rules, describeRules(rules).join('; ')])).toEqual(cases);
});

// Foreign code after a complete total makes the whole script foreign, while a condition at the
// start is still recognised and only the rest counts as foreign.
test.each<[string, FieldRules]>([
  [`AFSimple_Calculate('SUM', [ "a", 'b', ])`, { calculation: { kind: 'aggregate', op: 'SUM', fields: ['a', 'b'] } }],
  ['AFSimple_Calculate("SUM", "a, b");', { calculation: { kind: 'aggregate', op: 'SUM', fields: ['a', 'b'] } }],
  ['/** BVCALC a*b EVCALC **/ whatever', formula('a*b')],
  ['AFSimple_Calculate("FOO", new Array("a"));', { foreign: ['calculate'] }],
  ['AFSimple_Calculate("SUM", new Array("a")); more();', { foreign: ['calculate'] }],
  [`${rulesToCalculateScript(WHEN_A)}\nmore();`, { ...WHEN_A, foreign: ['calculate'] }],
])('reads %s', (script, rules) => {
  expect(parseFieldRules(script)).toEqual(rules);
});

test.each<[Check, string[], string[]]>([
  [{ kind: 'range', min: 1, max: 5 }, ['', '1', '4,5'], ['0', '5,1', 'abc']],
  [{ kind: 'email' }, [' a@b.de '], ['a@b', 'a b@c.de']],
  [{ kind: 'postcode' }, ['1234', '01067'], ['123', '123456', '12 345']],
  [{ kind: 'iban' }, ['de89 3704 0044 0532 0130 00'], ['DE89 3704 0044 0532 0130 01']],
  [{ kind: 'phone' }, ['+49 (30) 123-456'], ['12345', '030 abc 123']],
])('checks %j', (check, good, bad) => {
  // `checkValue` gives something truthy for a text it rejects, so the filter keeps the rejected
  // ones. Equality with `bad` also proves that the good texts passed. An empty text passes the
  // range check, and changing the last IBAN digit from 0 to 1 breaks its checksum.
  expect([...good, ...bad].filter((text) => checkValue(check, text))).toEqual(bad);
});

test('rules follow what they read, else the given order; a circle has none', () => {
  // Only the fields that have rules count as existing here, so the `c` that `b` reads below is an
  // unknown name and demands no order.
  const order = (rules: Record<string, FieldRules>, given?: string[]) =>
    orderRules(new Map(Object.entries(rules)), new Set(Object.keys(rules)), given)?.map(({ name }) => name);
  expect(order({ a: formula('b + 1'), b: formula('c * 2') })).toEqual(['b', 'a']);
  // `y` reading itself is not taken for a circle. Neither rule depends on the other, so the given
  // order puts `y` first.
  expect(order({ x: formula('1'), y: formula('y') }, ['y'])).toEqual(['y', 'x']);
  // Conditions count as dependencies too: `a` needs the value of `b`, and `b` is shown depending
  // on `a`.
  expect(order({ a: formula('b'), b: WHEN_A })).toBeUndefined();
  // Each row reads the next one, so the last must come first. A recursive walk this deep could
  // exhaust the call stack.
  const chain = Array.from({ length: 20_000 }, (_, row) => [`r${row}`, formula(`r${row + 1}`)]);
  expect(order(Object.fromEntries(chain))?.[0]).toBe('r19999');
});

test('a total over a group counts every field in it, as in other programs', async () => {
  const doc = await loadPdf(
    await makeForm([
      { name: 'Posten.1', value: '2' },
      { name: 'Posten.Summe', rules: { calculation: { kind: 'aggregate', op: 'SUM', fields: ['Posten'] } } },
      { name: 'Posten.2.Preis', value: '3' },
    ]),
  );
  // The array is evaluated from left to right, so the 5 was stored before `recalculateForm` ran.
  // It is 2 + 3: the total lies in the group `Posten` itself but must not count itself, while the
  // deeper `Posten.2.Preis` does count.
  expect([held(doc, 'Posten.Summe'), await recalculateForm(doc)]).toEqual(['5', []]);
});

test('a locked text counts the price in it, and a typed one only as a number', async () => {
  const fields = ['Grund', 'Frei', 'Zahl'];
  const form = await makeForm([
    { name: 'Grund', value: 'Grundbeitrag 60,00 €' },
    { name: 'Frei', value: 'Spende 5,00 €' },
    { name: 'Zahl', value: '1.125' },
    { name: 'Summe', rules: { calculation: { kind: 'aggregate', op: 'SUM', fields } } },
  ]);
  const doc = await loadPdf(form);
  // The lock is what tells `Grund` from `Frei`. A read-only field without a calculation is a
  // preset, whose text may contain a price.
  for (const name of ['Grund', 'Zahl']) await writeFieldProps(doc, name, { readOnly: true });
  await recalculateForm(doc);
  // 60 + 0 + 1.125: the typed sentence in `Frei` adds nothing, and the point in `Zahl` is a
  // decimal point, not a thousands separator.
  expect(held(doc, 'Summe')).toBe('61.125');
});

test('a total holds its plain value and shows it formatted, also beyond its greatest length', async () => {
  // `Doppelt` stands before the field it reads, so form order alone would calculate it from an old
  // value. It names `Summe` twice, and both count.
  const form = await makeForm([
    { name: 'Doppelt', rules: { calculation: { kind: 'aggregate', op: 'SUM', fields: ['Summe', 'Summe'] } } },
    ...named('Menge', 'Preis'),
    { name: 'Summe', kind: 'number', rules: formula('Menge * Preis') },
  ]);
  const { bytes, doc } = await changeSoundly(
    form,
    async (doc) => {
      // The plain value `1234.5` just fits into six characters, but the formatted `1.234,50` needs
      // eight.
      fieldNamed(doc, 'Summe').dict.set(pdfName('MaxLen'), doc.context.obj(6));
      await fill(doc, 'Menge', '1,5');
      await fill(doc, 'Preis', '823');
      // 1.5 * 823 = 1234.5, and twice that is 2469. The names come in the order of calculation.
      expect(await recalculateForm(doc)).toEqual(['Summe', 'Doppelt']);
    },
    ALL,
  );
  expect([held(doc, 'Summe'), held(doc, 'Doppelt'), calculationOrder(doc)]).toEqual([
    '1234.5',
    '2469',
    ['Summe', 'Doppelt'],
  ]);
  expect(await recalculateForm(doc)).toEqual([]);
  // `Doppelt` reads `Summe`, which reads `Menge`, so this would close a circle. `writeFieldRules`
  // works out the order before it writes a script, so a refused rule leaves the document as it
  // was.
  expect(() => writeFieldRules(doc, 'Menge', formula('Doppelt'))).toThrow('hängen im Kreis');
  expect(await popplerText(bytes)).toContain('1.234,50');
});

test('a condition on a foreign group means the option, not its state; without the rule the field is back', async () => {
  const doc = await loadPdf(await foreignForm());
  const flagsWith = async (rules: FieldRules) => {
    // Writing a condition doesn't hide anything yet; that takes the recalculation. Taking a
    // condition away shows the field at once.
    writeFieldRules(doc, 'Land', rules);
    await recalculateForm(doc);
    return annotFlags(fieldNamed(doc, 'Land').widgets[0]);
  };
  // In the annotation flags, 4 is print and 2 is hidden. Hiding adds its bit and keeps print,
  // which gives 6.
  expect(await flagsWith({ showWhen: { field: 'Art', value: 'Nein' } })).toBe(4);
  expect(await flagsWith({ showWhen: { field: 'Art', value: 'Ja' } })).toBe(6);
  expect(await flagsWith({})).toBe(4);
  // With the last calculate script gone, the calculation order is removed rather than left as an
  // empty array.
  expect([dictAt(fieldNamed(doc, 'Land').dict, 'AA'), acroFormOf(doc)?.get(pdfName('CO'))]).toEqual([
    undefined,
    undefined,
  ]);
});

// The result takes over a number format if its inputs share exactly one. `Menge` has none, so it
// doesn't disturb the format of `Netto`, and `Menge + 1` stays plain. A formula with a division
// takes no format, because 117.5 might need more decimals in other cases.
test.each([
  ['Netto + Steuer', '279,50'],
  ['Netto * Menge', '470,00'],
  ['Netto / Menge', '117,5'],
  ['Menge + 1', '3'],
])('%s shows %s: what is calculated from amounts is one', async (text, shown) => {
  const amounts = [
    { name: 'Netto', kind: 'number' as const, value: '235' },
    { name: 'Steuer', kind: 'number' as const, value: '44.5' },
  ];
  const form = await makeForm([...amounts, { name: 'Menge', value: '2' }, { name: 'Ergebnis', rules: formula(text) }]);
  // `Ergebnis` is the last field of the form, so its text is the last word on the page.
  expect((await popplerText(form)).trim().split(/\s+/).at(-1)).toBe(shown);
});

test('foreign scripts stay, in their order, until a rule takes their place', async () => {
  const doc = await loadPdf(await makeForm(named('Gesamt', 'MwSt', 'Netto', 'a', 'b')));
  const dictOf = (name: string) => fieldNamed(doc, name).dict;
  for (const name of ['Gesamt', 'MwSt', 'Netto']) setActionScript(dictOf(name), 'C', 'own();');
  // This is the reverse of the form order, so falling back to the form order would be noticed
  // below.
  acroFormOf(doc)!.set(
    pdfName('CO'),
    doc.context.obj(['Netto', 'MwSt', 'Gesamt'].map((name) => fieldNamed(doc, name).ref)),
  );
  const mixed = `${rulesToCalculateScript(WHEN_A)} own();`;
  setActionScript(dictOf('b'), 'C', mixed);
  // A script in a stream, in UTF-16.
  const JS = doc.context.register(doc.context.flateStream(Uint8Array.of(0xfe, 0xff, 0, 0xfc)));
  // The `AA` dictionary exists only because the calculate script was set just before.
  dictAt(dictOf('b'), 'AA')!.set(pdfName('V'), doc.context.obj({ S: 'JavaScript', JS }));

  // The condition equals the stored one and no check is given, so neither script is rewritten and
  // the foreign check survives.
  writeFieldRules(doc, 'b', WHEN_A);
  expect(readActionScript(doc, dictOf('b'), 'V')).toBe('ü');
  // A new check replaces the foreign one, but the calculate script stays untouched to the letter,
  // as its condition is still the same.
  writeFieldRules(doc, 'b', { ...WHEN_A, check: { kind: 'email' } });
  expect(calculateScript(doc, 'b')).toBe(mixed);
  // Fields with only foreign scripts keep their order and come first; `b` has a rule of its own
  // and follows.
  expect(calculationOrder(doc)).toEqual(['Netto', 'MwSt', 'Gesamt', 'b']);
  writeFieldRules(doc, 'b', {});
  // Removing the condition cuts out its part of the script and leaves the foreign code behind it.
  expect(calculateScript(doc, 'b')).toBe('own();');
  writeFieldRules(doc, 'b', formula('a'));
  // A calculation does take the place of the foreign code, so no `foreign` mark is left.
  expect(readAllRules(doc).get('b')).toEqual(formula('a'));
});

test('rules follow a renamed field', async () => {
  // `a` is also the beginning of `aa`, so the renaming must match whole names.
  const form = await makeForm([
    { name: 'a', value: '2' },
    { name: 'aa', value: '5', rules: WHEN_A },
    { name: 'Summe', rules: formula('a + aa') },
    { name: 'Max', rules: { calculation: { kind: 'aggregate', op: 'MIN', fields: ['a', 'aa'] } } },
  ]);
  // The new name contains a space, which a formula has to escape, while conditions and totals hold
  // the bare name.
  const { doc } = await changeSoundly(form, (doc) => writeFieldProps(doc, 'a', { name: 'die Menge' }), ALL);
  expect([...readAllRules(doc).values()].flatMap(describeRules)).toEqual([
    'Sichtbar, wenn die Menge ausgefüllt',
    '= die\\ Menge + aa',
    'Minimum aus die Menge, aa',
  ]);
  expect(await recalculateForm(doc)).toEqual([]);
});

test('what a deleted field hid is back, and the totals it counted in are named', async () => {
  const form = await makeForm([
    ...named('a', 'b'),
    { name: 'Bemerkung', rules: { ...formula('b'), ...WHEN_A } },
    { name: 'Summe', rules: formula('a + b') },
  ]);
  const { doc } = await changeSoundly(
    form,
    async (doc) => {
      await recalculateForm(doc);
      // `a` is empty, so `Bemerkung` must be hidden before the deletion; otherwise the check for 4
      // below would prove nothing.
      expect(annotFlags(fieldNamed(doc, 'Bemerkung').widgets[0])).toBe(6);
      // `Bemerkung` isn't named, since it used `a` only as a condition and its result doesn't
      // depend on it.
      expect(deleteFieldWithRules(doc, 'a')).toEqual(['Summe']);
    },
    ALL,
  );
  expect(annotFlags(fieldNamed(doc, 'Bemerkung').widgets[0])).toBe(4);
  // Only the condition went with the deleted field; the calculation in the same script is kept.
  expect(readAllRules(doc).get('Bemerkung')).toEqual(formula('b'));
});
