import { PDFBool } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { filledElsewhere } from './fields-fixture.ts';
import { acroFormOf } from './form-fields.ts';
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
  expect(printed === form).toBe(drawn === shown);
  const doc = await loadPdf(form);
  await flattenForm(doc);
  expect((await popplerText(await savePdf(doc))).trim()).toBe(shown);
});

test('of a form that is drawn by whoever prints it, rare letters reach the paper', async () => {
  const stale = async (value: string) => {
    const doc = await loadPdf(await filledElsewhere(value, 'Meier'));
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
    return savePdf(doc);
  };
  expect((await popplerText(await withWholeEntries(await stale('Ayşe')))).trim()).toBe('Ayşe');
  const common = await stale('Jörg');
  expect(await withWholeEntries(common)).toBe(common);
});
