/*
 * Checks that each page keeps its visible label while pages are deleted, moved, duplicated,
 * replaced, inserted, extracted or merged. The cases change a labelled document, save it, load the
 * bytes again and compare the labels as one string, so what counts is what the written file holds.
 */
import { type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { type PageLabel, readPageLabels } from '../../pdf/outline/page-labels.ts';
import { mergePdfs } from '../merge/merge-pdfs.ts';
import { numberedPages } from '../pages-fixture.ts';
import { deletePages, replacePage } from './delete-pages.ts';
import { duplicatePages, extractPages, insertPdfFile } from './insert-pages.ts';
import { insertBlankPage, movePages } from './page-order.ts';

/** Seven pages: i, ii, 1, 2, 3, Anhang 7, Anhang 8. */
async function labelled(): Promise<PDFDocument> {
  const doc = await numberedPages(7);
  const appendix = { S: 'D', P: PDFString.of('Anhang '), St: 7 };
  // Nums pairs the index of the first page of a range with its label: pages 0 and 1 are roman, 2
  // to 4 decimal, and from 5 on the count starts at 7.
  doc.catalog.set(PDFName.of('PageLabels'), doc.context.obj({ Nums: [0, { S: 'r' }, 2, { S: 'D' }, 5, appendix] }));
  return doc;
}

/**
 * Repeating "i" gives right roman numbers only up to 3, enough for the two roman pages here.
 */
const textOf = ({ prefix, style, number }: PageLabel) =>
  prefix + (style === 'r' ? 'i'.repeat(number) : style ? number : '');
const labelsOf = async (bytes: Uint8Array) =>
  readPageLabels(await loadPdf(bytes))
    ?.map(textOf)
    .join(' ');

// A blank page has an empty label, hence the two spaces in its row. In the last row pages 2 to 4
// remain, labelled 1 2 3 as without any labels, so undefined is expected.
test.each<[string, (doc: PDFDocument) => unknown, string | undefined]>([
  ['deleted', (doc) => deletePages(doc, [1, 3, 5]), 'i 1 3 Anhang 8'],
  ['moved', (doc) => movePages(doc, [5, 6], 0), 'Anhang 7 Anhang 8 i ii 1 2 3'],
  ['duplicated', (doc) => duplicatePages(doc, [5]), 'i ii 1 2 3 Anhang 7 Anhang 7 Anhang 8'],
  [
    'replaced',
    async (doc) => replacePage(doc, 5, await savePdf(await numberedPages(1))),
    'i ii 1 2 3 Anhang 7 Anhang 8',
  ],
  ['inserted blank', (doc) => insertBlankPage(doc, 2), 'i ii  1 2 3 Anhang 7 Anhang 8'],
  [
    'inserted from a file',
    async (doc) => insertPdfFile(doc, await savePdf(await numberedPages(2)), 2),
    'i ii 1 2 1 2 3 Anhang 7 Anhang 8',
  ],
  ['deleted down to plain counting', (doc) => deletePages(doc, [0, 1, 5, 6]), undefined],
])('pages keep their labels when some are %s', async (_, change, labels) => {
  const doc = await labelled();
  await change(doc);
  expect(await labelsOf(await savePdf(doc))).toBe(labels);
});

test('pages take their labels into new documents', async () => {
  const [bytes, plain] = [await savePdf(await labelled()), await savePdf(await numberedPages(2))];
  expect(await labelsOf(await extractPages(bytes, [6, 1]))).toBe('Anhang 8 ii');
  expect(await labelsOf(await mergePdfs([{ bytes: plain }, { bytes, pages: [5] }, { bytes: plain }]))).toBe(
    '1 2 Anhang 7 1 2',
  );
  expect(await labelsOf(await extractPages(plain, [1]))).toBeUndefined();
});
