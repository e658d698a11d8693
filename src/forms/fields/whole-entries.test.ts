/*
 * Checks what reaches paper when the drawing of a field and its value disagree. Forms come from
 * filledElsewhere or makeForm, are bent into the case at hand, go through withWholeEntries and are
 * read back as text or as states. Where nothing has to be drawn, the very same array must come
 * back, which toBe tests by identity.
 */
import { PDFBool, PDFHexString, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { onNameOf } from './field-value.ts';
import { filledElsewhere, makeForm } from './fields-fixture.ts';
import { acroFormOf, allFields, FIELD_FLAGS } from './form-fields.ts';
import { flattenForm } from './remove-fields.ts';
import { withWholeEntries } from './whole-entries.ts';

test.each([
  ['Ayşe Weber', 'Ay e Weber', 'Ayşe Weber'],
  ['Jörg', '', 'Jörg'],
  // Formats and drawings that say something else on purpose stay.
  ['1234.5', '1.234,50 Euro', '1.234,50 Euro'],
  ['Nguyen', 'N. Nguyen', 'N. Nguyen'],
])('of "%s", drawn as "%s", paper and a flattened form show "%s"', async (value, drawn, shown) => {
  const form = await filledElsewhere(value, drawn);
  const printed = await withWholeEntries(form);
  expect((await popplerText(printed)).trim()).toBe(shown);
  // The array is the same exactly when the drawing was already right; for Ayşe and Jörg an update
  // is appended.
  expect(printed === form).toBe(drawn === shown);
  const doc = await loadPdf(form);
  await flattenForm(doc);
  expect((await popplerText(await savePdf(doc))).trim()).toBe(shown);
});

test('an empty field stays empty where a mistaken tree hands it the entry of another', async () => {
  const form = await loadPdf(await filledElsewhere('Jörg', ''));
  const { dict } = allFields(form)[0];
  // The value now stands in the parent alone, so looking up the tree would give Jörg to a field
  // that has no entry itself.
  const above = form.context.obj({ FT: 'Tx', T: PDFString.of('Name'), V: dict.get(pdfName('V')) });
  dict.delete(pdfName('V'));
  dict.set(pdfName('Parent'), form.context.register(above));
  const saved = await savePdf(form);
  expect(await withWholeEntries(saved)).toBe(saved);
});

test('of a form that is drawn by whoever prints it, rare letters reach the paper', async () => {
  const stale = async (value: string) => {
    const doc = await loadPdf(await filledElsewhere(value, 'Meier'));
    // With the flag set, whoever prints draws the value and not the old "Meier". So that drawing
    // doesn't matter, only whether the standard fonts have the letters: ş is missing there, ö
    // isn't, and the second form comes back untouched.
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
    return savePdf(doc);
  };
  expect((await popplerText(await withWholeEntries(await stale('Ayşe')))).trim()).toBe('Ayşe');
  const common = await stale('Jörg');
  expect(await withWholeEntries(common)).toBe(common);
});

test.each([false, true])('a box ticked without a state is ticked on paper; left to readers: %s', async (isLeft) => {
  const form = await loadPdf(await makeForm([{ name: 'Post', kind: 'checkbox' }]));
  const [{ dict, widgets }] = allFields(form);
  const on = onNameOf(widgets[0])!;
  dict.set(pdfName('V'), on);
  // V still says that the box is ticked, but without AS readers differ. Both ways end in
  // storeShownStates, through drawForReaders when the flag is set and directly when it isn't.
  widgets[0].delete(pdfName('AS'));
  if (isLeft) acroFormOf(form)!.set(pdfName('NeedAppearances'), PDFBool.True);
  const printed = await loadPdf(await withWholeEntries(await savePdf(form)));
  expect(allFields(printed)[0].widgets[0].get(pdfName('AS'))).toBe(on);
});

test('the preset entry of a TeX list is on paper as the page shows it', async () => {
  const form = await makeForm([{ name: 'Ort', kind: 'dropdown', options: ['Ulm', 'Köln'] }], (doc) => {
    const [{ dict }] = allFields(doc);
    dict.set(pdfName('V'), PDFHexString.of('FEFFFEFF00004B00F600006C00006E'));
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
  });
  expect((await popplerText(await withWholeEntries(form))).trim()).toBe('Köln');
});

test.each([
  ['its second line above the field', 'Jena\nGera', 'Jena) Tj 2 20 Td (Gera', 'Jena Gera'],
  ['all in one line', `${'Gera '.repeat(30)}Ende`, `${'Gera '.repeat(30)}Ende`, `${'Gera '.repeat(30)}Ende`],
])('an entry of several lines that another program has drawn with %s is whole', async (_, value, drawn, shown) => {
  const form = await loadPdf(await filledElsewhere(value, drawn));
  const { dict, widgets } = allFields(form)[0];
  dict.set(pdfName('Ff'), form.context.obj(FIELD_FLAGS.multiline));
  widgets[0].set(pdfName('Rect'), form.context.obj([50, 600, 250, 700]));
  const printed = await withWholeEntries(await savePdf(form));
  // Line breaks count as blanks here, since where the lines end is up to the drawing.
  expect((await popplerText(printed)).trim().replace(/\s+/g, ' ')).toBe(shown);
});
