import { PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../../scripts/judges/pdf-judges.ts';
import { loadPdf, modifyPdf } from '../../../pdf/document.ts';
import { pdfText } from '../../../pdf/pdf-strings.ts';
import { rectOf } from '../../appearances/annotation-entries.ts';
import { addAnnotation } from '../../builders/annotation-fields.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { blankPages } from '../../comment-fixture.ts';
import { completeTextBoxes } from './complete-text-boxes.ts';

test('a line longer than the page goes on below in its own size', async () => {
  const value = `${'Dieser Satz ist länger als das Blatt breit ist. '.repeat(3)}Ende`;
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    const DA = PDFString.of('/Helv 12 Tf 0 g');
    addAnnotation(doc, 0, { Subtype: 'FreeText', Rect: [2, 150, 298, 166], Contents: pdfText(value), DA });
  });
  const completed = await completeTextBoxes(bytes, [{ pageIndex: 0, value }]);
  const [{ dict }] = listPageAnnotations(await loadPdf(completed), 0);
  const [, bottom, right, top] = rectOf(dict);
  expect([top, right <= 300, top - bottom > 40]).toEqual([166, true, true]);
  expect((await popplerText(completed)).replace(/\s+/g, ' ')).toContain('breit ist. Ende');
});
