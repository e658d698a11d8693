/*
 * Checks which text `readPageRuns` reports as invisible, render mode 3, because a later picture
 * hides it. Each case puts the same word and the same resources on a fresh page and varies the
 * order, size, clip, mask or graphics state of the picture.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { readPageRuns } from './page-runs.ts';

const TEXT = 'BT /F1 10 Tf 100 700 Td (Wort) Tj ET';
const scan = (name: string) => `q 595 0 0 842 0 0 cm /${name} Do Q`;

// The word starts at x 100 and ends beyond 105, so the picture 105 wide covers its origin but not
// its end, and both must be covered. In the case after a pale drawing, `Q` drops the pale state
// before the scan is drawn.
test.each([
  ['beneath a scan', `${TEXT} ${scan('Scan')}`, 3],
  ['on a scan', `${scan('Scan')} ${TEXT}`, 0],
  ['beside a picture', `${TEXT} q 50 0 0 50 0 0 cm /Scan Do Q`, 0],
  ['partly beneath one', `${TEXT} q 105 0 0 842 0 0 cm /Scan Do Q`, 0],
  ['beneath a picture with a mask', `${TEXT} ${scan('Cut')}`, 0],
  ['beneath the part of a picture that is cut off', `${TEXT} q 0 0 50 50 re W n ${scan('Scan')} Q`, 0],
  ['beneath a pale watermark', `${TEXT} q /Pale gs ${scan('Scan')} Q`, 0],
  ['beneath a scan after a pale drawing', `${TEXT} q /Pale gs Q /Full gs ${scan('Scan')}`, 3],
  ['beneath a marker', `${TEXT} q /Marker gs ${scan('Scan')} Q`, 0],
])('text %s', async (_, content, renderMode) => {
  const document = await PDFDocument.create();
  const page = document.addPage([595, 842]);
  const { context } = document;
  const image = (more: object) =>
    context.register(context.stream('x', { Subtype: 'Image', Width: 9, Height: 9, ...more }));
  page.node.set(
    PDFName.Resources,
    context.obj({
      Font: { F1: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } },
      XObject: { Scan: image({}), Cut: image({ SMask: image({}) }) },
      ExtGState: { Pale: { ca: 0.3 }, Full: { ca: 1, BM: 'Normal' }, Marker: { BM: 'Multiply' } },
    }),
  );
  page.node.set(PDFName.Contents, context.register(context.stream(content)));
  expect(readPageRuns(document, page).runs.map((run) => run.renderMode)).toEqual([renderMode]);
});
