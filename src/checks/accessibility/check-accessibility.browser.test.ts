/*
 * Runs the whole accessibility check on small PDFs built in the test and looks only at the items
 * in question, by their ids. Each document is changed with pdf-lib, saved, and opened for
 * rendering from the saved bytes, because the check needs both views of one file.
 */
import { PDFString } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { stampHeaderFooter } from '../../editing/marks/page-marks.ts';
import { scannedPdf } from '../../ocr/scan-fixture.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { checkAccessibility } from './check-accessibility.ts';
import { documentOf, literal, setEntries } from './page-fixture.ts';

// There is one picture, one link and one field, so each count is 0 or 1. For the blank, the
// missing and the blank descriptions are both 1, and that equality turns `fail` into `warn`.
test.each([
  [' ', 'warn'],
  ['', 'fail'],
])('descriptions that are "%s" for a picture, a link and a field: %s', async (written, verdict) => {
  const source = await documentOf('');
  const text = PDFString.of(written);
  const box = { Type: 'Annot', Rect: [0, 0, 9, 9] };
  const fields = [{ ...box, Subtype: 'Widget', FT: 'Tx', T: PDFString.of('a'), TU: text }];
  // Registered, so that the page's `Annots` and the form's `Fields` point to the same objects:
  // each is widget and field in one.
  const Fields = fields.map((field) => source.context.register(literal(source.context, field)));
  setEntries(source.getPage(0).node, { Annots: [...Fields, { ...box, Subtype: 'Link', Contents: text }] });
  setEntries(source.catalog, { AcroForm: { Fields }, StructTreeRoot: { K: { S: 'Figure', Alt: text } } });
  const bytes = await savePdf(source);
  const [doc, proxy] = await Promise.all([loadPdf(bytes), openRenderDocument(bytes)]);
  // Runs after a failed expectation too, so the engine's document doesn't stay open for the tests
  // that follow.
  onTestFinished(() => proxy.loadingTask.destroy());
  const items = await checkAccessibility({ doc, proxy });
  const found = items.filter(({ id }) => ['alt', 'links', 'fields'].includes(id));
  // Comparing the full list also proves that all three items are there, as a check with nothing to
  // judge returns no outcome.
  expect(found.map((item) => item.verdict)).toEqual([verdict, verdict, verdict]);
});

test('a scan with a page number on it is named as a picture', async () => {
  const doc = await loadPdf(await scannedPdf([{ lines: ['Teilungserklärung'] }, { lines: ['Kellerraum'] }]));
  const texts = { left: '', center: 'Blatt {seite} von {seiten}', right: '' };
  const empty = { left: '', center: '', right: '' };
  const look = { size: 9, margin: 28, color: [0, 0, 0] as [number, number, number], startNumber: 1 };
  // One of the two pages gets the stamp, yet both are expected in the message: the little text of
  // a page number must not make a scan count as text.
  await stampHeaderFooter(doc, { ...look, header: empty, footer: texts, pages: [1] });
  const proxy = await openRenderDocument(await savePdf(doc));
  onTestFinished(() => proxy.loadingTask.destroy());
  const items = await checkAccessibility({ doc, proxy });
  const text = items.find(({ id }) => id === 'text');
  expect(text).toMatchObject({
    verdict: 'fail',
    detail: expect.stringMatching(/^Seite 1, 2 enthalten nur ein Bild/),
  });
});
