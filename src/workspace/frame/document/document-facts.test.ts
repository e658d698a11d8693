/*
 * Builds small PDFs in memory, changes them through modifyPdf and reads them back with
 * readDocumentFacts, so writing and reading are tested against each other on real file bytes.
 */
import { degrees, PDFName, StandardFonts } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, modifyPdf, savePdf } from '../../../pdf/document.ts';
import { embedAppFont } from '../../../pdf/fonts/app-font.ts';
import { type DocumentProperties, readDocumentFacts, writeProperties } from './document-facts.ts';

/**
 * The title has blanks to trim. The keywords have an empty item and a comma without a space: they
 * are split at commas only, so "Miete Berlin" stays one keyword.
 */
const PROPERTIES: DocumentProperties = {
  title: ' Mietvertrag ',
  author: 'Ada',
  subject: '',
  keywords: 'Vertrag, , Miete Berlin,2024',
  language: 'de-DE',
  showTitle: true,
};

/**
 * 595.28 × 841.89 points are 210 × 297 mm at 72 points to the inch. Page one uses a standard font
 * that isn't embedded and the app's font, which is.
 */
async function makePdf() {
  const doc = await createPdf();
  const page = doc.addPage([595.28, 841.89]);
  page.drawText('Hallo', { font: await doc.embedFont(StandardFonts.Helvetica) });
  page.drawText('Hallo', { font: await embedAppFont(doc) });
  doc.addPage([595.28, 841.89]);
  // Stands upright in the file and lies on its side in the view.
  doc.addPage([595.28, 841.89]).setRotation(degrees(270));
  return savePdf(doc);
}

test('what the form writes is what it reads again', async () => {
  const written = await modifyPdf(await makePdf(), (doc) => writeProperties(doc, PROPERTIES));
  const { properties } = await readDocumentFacts(written);
  expect(properties).toEqual({ ...PROPERTIES, title: 'Mietvertrag', keywords: 'Vertrag, Miete Berlin, 2024' });

  // The second round starts from the file already written. The empty language is expected to leave
  // "de-DE" in place, while showTitle does change to false.
  const again = await modifyPdf(written, (doc) =>
    writeProperties(doc, { ...properties, language: '', showTitle: false }),
  );
  expect((await readDocumentFacts(again)).properties).toEqual({ ...properties, showTitle: false });
});

test('facts list each page size once, fonts by name, and leave a document without a form without one', async () => {
  const facts = await readDocumentFacts(await makePdf());
  expect(facts).toMatchObject({
    pages: 3,
    paper: ['A4 hoch (210 × 297 mm)', 'A4 quer (297 × 210 mm)'],
    fields: 0,
    tagged: false,
    standards: [],
  });
  // The array must match in length too, so a third font would fail the test. The embedded font's
  // name is compared only in part.
  expect(facts.fonts).toMatchObject([
    { name: 'Helvetica', type: 'Type1', embedded: false, pages: [1] },
    { name: expect.stringContaining('Manrope'), type: 'Type0', embedded: true, pages: [1] },
  ]);
});

test('the standards that the metadata claim, as attributes or elements', async () => {
  // The metadata is a bare fragment with an unclosed element, so the reader may not insist on
  // well-formed XML. PDF/UA is claimed by an attribute, PDF/A by elements, and the "B" comes back
  // in lower case.
  const bytes = await modifyPdf(await makePdf(), (doc) => {
    const xmp =
      '<rdf:Description pdfuaid:part="1"><pdfaid:part>2</pdfaid:part><pdfaid:conformance>B</pdfaid:conformance>';
    doc.catalog.set(PDFName.of('Metadata'), doc.context.register(doc.context.stream(xmp)));
  });
  expect((await readDocumentFacts(bytes)).standards).toEqual(['PDF/A-2b', 'PDF/UA-1']);
});
