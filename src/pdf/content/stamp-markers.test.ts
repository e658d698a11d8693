/*
 * Checks stamp marks on real documents that go through save and load, so marks are found by
 * parsing the written content, not from memory. One test counts and removes marks by kind; the
 * other repeats removing and stamping and compares how deep the content is wrapped.
 */
import { degrees, type PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { createPdf, loadPdf, savePdf } from '../document.ts';
import { readPageContent } from './page-content.ts';
import {
  beginStampMarker,
  countStampedPages,
  endStampMarker,
  findStampSpans,
  removeStamps,
  type StampKind,
} from './stamp-markers.ts';

/**
 * The text must be drawn between begin and end, since removal cuts just the bytes that the mark
 * encloses.
 */
function stamp(doc: PDFDocument, pageIndex: number, kind: StampKind): void {
  const page = doc.getPage(pageIndex);
  beginStampMarker(page, kind, kind === 'Watermark' ? 'Watermark' : 'Header');
  page.drawText(kind, { rotate: degrees(45) });
  endStampMarker(page);
}

test('marks are found after saving, and removed without touching anything else', async () => {
  const doc = await createPdf();
  for (let page = 0; page < 3; page++) doc.addPage().drawText('Inhalt');
  for (const page of [0, 1]) stamp(doc, page, 'Watermark');
  stamp(doc, 0, 'HeaderFooter');
  stamp(doc, 0, 'HeaderFooter');

  const loaded = await loadPdf(await savePdf(doc));
  // Pages are counted, not marks: the two headers on page 0 give 1.
  expect(countStampedPages(loaded)).toEqual({ HeaderFooter: 1, Bates: 0, Watermark: 2 });
  const header = findStampSpans(loaded, 0, 'HeaderFooter');
  // Finds the spans anew on each call, because cutting the watermark that precedes the headers on
  // page 0 shifts their offsets.
  const headerText = (from: PDFDocument) =>
    findStampSpans(from, 0, 'HeaderFooter').map(({ start, end }) =>
      decodeLatin1(readPageContent(from, from.getPage(0)).subarray(start, end)),
    );
  const before = headerText(loaded);
  expect(header).toHaveLength(2);

  // Page 2 has no watermark, so two given pages yield one changed page.
  expect(removeStamps(loaded, 'Watermark', [1, 2])).toBe(1);
  expect(countStampedPages(loaded)).toEqual({ HeaderFooter: 1, Bates: 0, Watermark: 1 });
  expect(removeStamps(loaded, 'Watermark')).toBe(1);
  expect(removeStamps(loaded, 'Bates')).toBe(0);
  expect(headerText(loaded)).toEqual(before);
});

test('stamping again and again does not nest the page deeper', async () => {
  const start = await createPdf();
  start.addPage().drawText('Inhalt');
  let bytes = await savePdf(start);
  // Counts the lines that hold nothing but `q`.
  const depth = async () => {
    const doc = await loadPdf(bytes);
    return decodeLatin1(readPageContent(doc, doc.getPage(0))).match(/^q$/gm)?.length;
  };
  const once = async () => {
    const doc = await loadPdf(bytes);
    removeStamps(doc, 'Watermark');
    stamp(doc, 0, 'Watermark');
    bytes = await savePdf(doc);
  };
  await once();
  // Measured after the first stamping, as that one may itself add wrapping; later rounds must add
  // none.
  const first = await depth();
  await once();
  await once();
  expect(await depth()).toBe(first);
});
