/** Extracts, deletes, merges and compresses pages, and looks at what is left and what must not be. */

import { PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { bytesEqual } from '../../../src/formats/bytes.ts';
import { compressDocument } from '../../../src/pages/compress/compress-document.ts';
import { COMPRESSION_LEVELS } from '../../../src/pages/compress/compression-levels.ts';
import { resampleImage } from '../../../src/pages/compress/resample-image.ts';
import { mergePdfs } from '../../../src/pages/merge/merge-pdfs.ts';
import { deletePages } from '../../../src/pages/operations/delete-pages.ts';
import { extractPages } from '../../../src/pages/operations/insert-pages.ts';
import { withRenderDocument } from '../../../src/pages/with-render-document.ts';
import { contentStreams } from '../../../src/pdf/copying/used-resources.ts';
import { loadPdf, modifyPdf } from '../../../src/pdf/document.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { ONLY_FIELDS } from '../../../src/pdf/xfa/hidden-pages.ts';
import { hasByteRange } from '../../../src/workspace/documents/file-marks.ts';
import { runJudge } from '../../judges/judge.ts';
import { expectQpdfAccepts } from '../../judges/pdf-judges.ts';
import { popplerStructure } from '../../judges/tagged-text.ts';
import { type DocumentLook, expectSameLook, expectSamePage, lookAt, lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

const engine = { open: openRenderDocument };

/** Shorter streams, such as a lone "q", are alike by chance. */
const TELLING_LENGTH = 40;

/**
 * Turns only the refusal of dynamic forms into Refused, recognised by its message. Other errors
 * pass through unchanged and count as failures.
 */
async function refusingDynamicForms<Result>(work: Promise<Result>): Promise<Result> {
  return work.catch((error) => {
    throw error.message === ONLY_FIELDS ? new Refused(error.message) : error;
  });
}

/** The content streams and, as poppler finds them, the images: each with the index of a page that shows it. */
async function shownStreams(bytes: Uint8Array): Promise<{ pageIndex: number; contents: Uint8Array }[]> {
  const doc = await loadPdf(bytes);
  const { stdout } = await runJudge('pdfimages', ['-list', 'a.pdf'], { 'a.pdf': bytes });
  // Two heading lines come first. Column 0 is the page, and columns 10 and 11 are the object's
  // number and generation. Inline images have no object number and the last line is empty, so
  // neither passes the comparison with 0.
  const images = stdout
    .split('\n')
    .slice(2)
    .map((line) => line.trim().split(/\s+/).map(Number))
    .filter((cells) => cells[10] > 0)
    .map((cells) => ({ pageIndex: cells[0] - 1, ref: PDFRef.of(cells[10], cells[11]) }));
  const contents = doc.getPages().flatMap((page, pageIndex) => contentStreams(page).map((ref) => ({ pageIndex, ref })));
  // A stream shown on two pages is listed twice, once for each. The bytes stay as stored, without
  // decoding, so they can be compared with those of another file directly.
  return [...contents, ...images].flatMap(({ pageIndex, ref }) => {
    const stream = doc.context.lookup(ref);
    return stream instanceof PDFRawStream && stream.contents.length > TELLING_LENGTH
      ? { pageIndex, contents: stream.contents }
      : [];
  });
}

/** Signatures stay with their file, and their stamps become part of the copied page: their words are its last ones. */
function expectCopiedPage(
  original: Uint8Array,
  before: DocumentLook,
  number: number,
  after: DocumentLook,
  numberAfter: number,
): void {
  const [{ text }, now] = [before.pages.get(number)!, after.pages.get(numberAfter)!];
  // If the original is signed, text may follow that of the page: "Total 5" may become "Total 5
  // Signed". Only the text is then set back for the comparison; the rest of the page is still
  // compared as it is.
  const hasStamps = hasByteRange(original) && now.text.startsWith(text);
  const page = hasStamps ? { ...now, text } : now;
  // The look is passed on with this one page, so that the corrected text stands in for the real
  // one.
  expectSamePage(before, number, { ...after, pages: new Map([[numberAfter, page]]) }, numberAfter);
}

/**
 * Looks for streams of removed pages among all the objects of the result, including those that
 * nothing refers to any more. `isKept` gets indexes that count from 0.
 */
async function expectOnlyPages(original: Uint8Array, result: Uint8Array, isKept: (pageIndex: number) => boolean) {
  const shown = await shownStreams(original);
  const held = (await loadPdf(result)).context
    .enumerateIndirectObjects()
    .flatMap(([, object]) => (object instanceof PDFRawStream ? [object.contents] : []));
  const kept = shown.filter(({ pageIndex }) => isKept(pageIndex)).map(({ contents }) => contents);
  const isIn = (list: Uint8Array[], contents: Uint8Array) => list.some((other) => bytesEqual(other, contents));
  // A stream that a kept page shows as well isn't stray: a logo on pages 1 and 2 may stay when
  // only page 1 is extracted. The comparison goes by content, so it also covers equal copies under
  // different object numbers.
  const stray = shown.find(
    ({ pageIndex, contents }) => !isKept(pageIndex) && isIn(held, contents) && !isIn(kept, contents),
  );
  if (stray) throw new Error(`${stray.contents.length} bytes of page ${stray.pageIndex + 1} are still in the file`);
}

export const extractStep: SweepStep = {
  name: 'pages: extract the first',
  endings: ['pdf'],
  share: 0.08,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    // The program counts pages from 0 here, while the looks below count them from 1.
    const extracted = await refusingDynamicForms(extractPages(bytes, [0]));
    const after = await lookAt(extracted);
    if (after.pageCount !== 1) throw new Error(`one page became ${after.pageCount}`);
    expectCopiedPage(bytes, before, 1, after, 1);
    await expectQpdfAccepts(extracted, { original: bytes });
    // With a single page nothing was left out, so there is nothing to search for.
    if (before.pageCount > 1) await expectOnlyPages(bytes, extracted, (index) => index === 0);
  },
};

export const deleteStep: SweepStep = {
  name: 'pages: delete the first',
  endings: ['pdf'],
  share: 0.15,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    if (before.pageCount < 2) throw new NotApplicable('one page');
    // Asked before the deletion, so that a dynamic form counts as refused and not as a failure.
    if (await withRenderDocument(engine, bytes, ({ isPureXfa }) => isPureXfa)) throw new Refused(ONLY_FIELDS);
    const rest = await modifyPdf(bytes, (doc) => deletePages(doc, [0]));
    const after = await lookAt(rest);
    if (after.pageCount !== before.pageCount - 1) throw new Error(`${after.pageCount} pages are left`);
    // Each remaining page moves down by one: of five pages, 2 is compared with the new 1, and 5
    // with the new 4. With two pages both rounds compare the same one.
    for (const number of [2, before.pageCount]) expectSamePage(before, number, after, number - 1);
    await expectQpdfAccepts(rest, { original: bytes });
    await expectOnlyPages(bytes, rest, (index) => index > 0);
  },
};

/** The named fields on a page that the form lists, with their values; without those of signatures. */
async function fieldsOn(proxy: PDFDocumentProxy, pageNumber: number) {
  // The engine's answer may be a map, a plain object or null; all of them become a map whose keys
  // are the field names.
  const listed = new Map<string, unknown>(
    await proxy.getFieldObjects().then((all) => (all instanceof Map ? all : Object.entries(all ?? {}))),
  );
  const annotations = await (await proxy.getPage(pageNumber)).getAnnotations();
  // Values are made comparable as text: a missing one becomes "", a list of "a" and "b" becomes
  // "a,b".
  return annotations
    .filter(({ fieldName, fieldType }) => fieldType !== 'Sig' && fieldName && listed.has(fieldName))
    .map(({ fieldName, fieldValue }) => ({ name: fieldName as string, value: [fieldValue ?? []].flat().join() }));
}

/** Both halves must be read aloud as the file was. */
async function expectTagsTwice(original: Uint8Array, merged: Uint8Array): Promise<void> {
  // Counts characters without white space, so line breaks and indentation that differ between the
  // two outputs don't matter.
  const [once, twice] = await Promise.all(
    [original, merged].map(async (bytes) => (await popplerStructure(bytes)).replace(/\s/g, '').length),
  );
  // More than twice is accepted. A file without tagged text gives 0 and passes.
  if (twice < 2 * once) throw new Error(`${once} tagged letters twice are ${twice}`);
}

export const mergeStep: SweepStep = {
  name: 'pages: merge with itself',
  endings: ['pdf'],
  share: 0.08,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    const merged = await refusingDynamicForms(mergePdfs([{ bytes }, { bytes }], { bookmarkPerFile: true }));
    const after = await lookAt(merged);
    if (after.pageCount !== 2 * before.pageCount)
      throw new Error(`${before.pageCount} pages twice are ${after.pageCount}`);
    expectCopiedPage(bytes, before, 1, after, 1);
    // The last page of the second copy stands for that half: with three pages, page 3 of the
    // original is compared with page 6.
    expectCopiedPage(bytes, before, before.pageCount, after, after.pageCount);
    await expectQpdfAccepts(merged, { original: bytes });
    await expectTagsTwice(bytes, merged);

    const fields = await withRenderDocument(engine, bytes, (proxy) => fieldsOn(proxy, 1));
    if (fields.length === 0) return undefined;
    // The second copy starts right after the first, so its first page has the number pageCount +
    // 1.
    const [first, second] = await withRenderDocument(engine, merged, (proxy) =>
      Promise.all([fieldsOn(proxy, 1), fieldsOn(proxy, before.pageCount + 1)]),
    );
    // Fields are matched by value and not by name, since the names may have to change so that the
    // two copies stay apart.
    for (const half of [first, second]) {
      const values = half.map(({ value }) => value);
      if (half.length < fields.length || fields.some(({ value }) => !values.includes(value)))
        throw new Error('fields or their values are lost');
    }
    // In a PDF, fields with the same full name are one field with one value, so filling in one
    // half would change the other.
    const shared = first.find(({ name }) => second.some((other) => other.name === name));
    if (shared) throw new Error(`both halves have the field ${shared.name}`);
    return 'with fields';
  },
};

export const compressStep: SweepStep = {
  name: 'pages: compress',
  endings: ['pdf'],
  share: 0.08,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    // Set inside the callback and read only after modifyPdf has finished. It decides both the
    // tolerance of the comparison and the remark that is returned.
    let images = 0;
    const compressed = await modifyPdf(bytes, async (doc) => {
      ({ images } = await compressDocument(doc, COMPRESSION_LEVELS[2], resampleImage));
    });
    // The engine scales a smaller picture a little differently.
    expectSameLook(before, await lookAt(compressed), images > 0 ? 0.03 : undefined);
    await expectQpdfAccepts(compressed, { original: bytes });
    return images > 0 ? 'with images' : undefined;
  },
};
