import { PDFBool, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf } from '../../pdf/document.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { deleteEntries, dictAt, entryAt, flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { setFieldText } from './field-value.ts';
import { fieldNamed, makeForm } from './fields-fixture.ts';
import { acroFormOf } from './form-fields.ts';
import { withTypedAppearances } from './typed-appearances.ts';

test('letters that the font of a field lacks are drawn as large as others', async () => {
  const form = await makeForm([{ name: 'Ort', rect: [50, 700, 250, 716] }], (doc) =>
    fieldNamed(doc, 'Ort').dict.set(pdfName('DA'), PDFString.of('/Helv 0 Tf 0 g')),
  );
  // As the engine leaves it.
  const typed = await appendToPdf(form, (doc) => {
    const field = fieldNamed(doc, 'Ort');
    setFieldText(field, 'Łódź');
    deleteEntries(field.dict, 'AP');
    acroFormOf(doc)!.set(pdfName('NeedAppearances'), PDFBool.True);
  });
  const saved = await withTypedAppearances(form, typed);
  expect(await popplerText(saved)).toContain('Łódź');
  const doc = await loadPdf(saved);
  expect(flagAt(acroFormOf(doc), 'NeedAppearances')).toBe(false);
  const look = new TextDecoder().decode(tryDecodeStream(doc, entryAt(dictAt(fieldNamed(doc, 'Ort').dict, 'AP'), 'N')));
  expect(Number(/([\d.]+) Tf/.exec(look)?.[1])).toBeCloseTo(10);
});
