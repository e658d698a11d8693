/*
 * Draws a stroked line inside a form that the page only refers to, and checks that `findRulings`
 * reports it in page coordinates.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { writePageContent } from '../content/page-content.ts';
import { createPdf } from '../document.ts';
import { findRulings } from './rulings.ts';

test('the lines of a page printed onto a sheet are found where they are seen', async () => {
  const document = await createPdf();
  const page = document.addPage([600, 800]);
  const { context } = document;
  const form = context.stream('20 40 m 220 40 l S', {
    Subtype: 'Form',
    BBox: [0, 0, 600, 800],
    Matrix: [0.5, 0, 0, 0.5, 0, 0],
  } as never);
  page.node.set(PDFName.Resources, context.obj({ XObject: { Sheet: context.register(form) } }));
  writePageContent(document, page, new TextEncoder().encode('q 1 0 0 1 300 400 cm /Sheet Do Q'));
  // The form's matrix halves x 20 to 220 and y 40 to 10, 110 and 20; then `cm` adds 300 and 400.
  expect(findRulings(document, 0)).toMatchObject({ horizontal: [{ at: 420, from: 310, to: 410 }], vertical: [] });
});
