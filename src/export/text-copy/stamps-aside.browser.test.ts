/*
 * Builds small PDFs, stamps them and reads them back through the export to txt, so the whole way
 * from annotation to exported text is checked. One test wants rows of words and amounts to survive
 * a stamp lying on them, the other wants a stamped scan still to be reported as a page without
 * text.
 */
import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { addStampAnnotation } from '../../annotations/builders/stamps.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { bytesOf, pdfOf, textAt } from '../export-fixture.ts';
import { exportPages } from '../export-pages.ts';

const ROWS = [0, 1, 2, 3].map(
  (row) => textAt(`Holz ${row}`, 60, 700 - row * 18) + textAt(`${row}2,50`, 300, 700 - row * 18),
);
const invoice = { content: ROWS.join('') };
/** What turns the page upright: the same rows on a page that lies on its side. */
const turned = {
  content: `q 0 1 -1 0 842 0 cm\n${invoice.content}Q`,
  size: [842, 595] as [number, number],
  rotate: 90,
};

/**
 * The page's Resources entry is replaced as a whole, so the grey picture is all that its content
 * can use. Its name there, Scan, has to match the one that the content draws with Do.
 */
function addScan(doc: PDFDocument, pageIndex: number): void {
  const [Width, Height] = [800, 1100];
  const entries = { Type: 'XObject', Subtype: 'Image', Width, Height, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
  const picture = doc.context.register(doc.context.flateStream(new Uint8Array(Width * Height).fill(200), entries));
  const { node } = doc.getPage(pageIndex);
  node.set(pdfName('Resources'), doc.context.obj({ XObject: { Scan: picture } }));
}

async function textOf(bytes: Uint8Array, pageNumbers: number[]) {
  const { blob, changes } = await exportPages({ bytes, baseName: 'Rechnung', pageNumbers }, 'txt');
  return { text: new TextDecoder().decode(await bytesOf(blob)), notes: changes?.notes };
}

test('a stamp across amounts is read beside them, on turned pages too', async () => {
  const bytes = await pdfOf([invoice, turned], async (doc) => {
    await addStampAnnotation(doc, 0, [300, 680], 'Approved', { author: 'Anna' });
    // The turned page maps (x, y) to (842 - y, x), so a stamp for (300, 680) has to go to (162,
    // 300) to lie on the same amounts.
    await addStampAnnotation(doc, 1, [842 - 680, 300], 'Approved', { author: 'Anna' });
  });
  // One page at a time, so that the rows of one can't satisfy the pattern for the other.
  for (const pageNumber of [1, 2]) {
    const { text } = await textOf(bytes, [pageNumber]);
    expect(text).toMatch(/Holz 0 02,50\nHolz 1 12,50\nHolz 2 22,50\nHolz 3 32,50\n/);
    expect(text).toMatch(/^GENEHMIGT\nAnna, /m);
  }
});

test('a scan is named as one without text, though it is stamped', async () => {
  const bytes = await pdfOf([invoice, { content: 'q 595 0 0 842 0 0 cm /Scan Do Q' }], async (doc) => {
    addScan(doc, 1);
    await addStampAnnotation(doc, 1, [300, 680], 'Final');
  });
  const { text, notes } = await textOf(bytes, [1, 2]);
  expect(text).toContain('ERLEDIGT');
  expect(notes).toEqual(['Ohne Text: Seite 2. Bei Scans erst die Texterkennung nutzen.']);
});
