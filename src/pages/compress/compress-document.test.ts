import { type PDFDocument, PDFName, type PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { createPdf } from '../../pdf/document.ts';
import { compressDocument, type Resample } from './compress-document.ts';
import { BATCH_COMPRESSION_LEVELS } from './compression-levels.ts';

const PHOTO = {
  Subtype: 'Image',
  Width: 3000,
  Height: 2000,
  BitsPerComponent: 8,
  ColorSpace: 'DeviceRGB',
  Filter: 'DCTDecode',
};
/**
 * Draws the photo 144 by 96 points large. At 150 dpi that is 144 / 72 * 150 = 300 by 200 pixels,
 * the size expected of the first case.
 */
const SMALL = '144 0 0 96 0 0 cm /Im Do';

interface Case {
  entries?: object;
  pages?: string[];
  /** Of the pages. */
  size?: [number, number];
  /** Entries of a form that draws the image too. */
  form?: (image: PDFRef) => object;
}

function addPage(doc: PDFDocument, content: string, XObject: Record<string, PDFRef>, size?: [number, number]) {
  const { node } = doc.addPage(size);
  node.set(PDFName.Contents, doc.context.register(doc.context.stream(content)));
  node.set(PDFName.Resources, doc.context.obj({ XObject }));
}

// The last string is the size afterwards; 3000x2000 means untouched. On two pages the larger
// extent counts in each direction: 400 points give 833 pixels and 100 give 208. The card comes out
// as if its long side had 842 points, as on A4, not 144. At 1200 points the target is 2500 pixels
// wide, and 3000 is just 1.2 times that, which isn't enough to spare.
test.each<[string, Case, string]>([
  ['a small photo', {}, '300x200'],
  ['a photo on two pages', { pages: ['0 200 100 0 0 0 cm /Im Do', '400 0 0 48 0 0 cm /Im Do'] }, '833x208'],
  ['a scan on a page as small as a card', { size: [144, 96] }, '1754x1169'],
  ['a photo with little to spare', { pages: ['1200 0 0 96 0 0 cm /Im Do'] }, '3000x2000'],
  ['a photo that a form draws too', { form: (Im) => ({ Resources: { XObject: { Im } } }) }, '3000x2000'],
  ['a photo that a form without resources draws too', { form: () => ({}) }, '3000x2000'],
  ['a photo in a layer', { entries: { OC: {} } }, '3000x2000'],
  ['a transparent photo', { entries: { SMask: {} } }, '3000x2000'],
  ['a photo in CMYK', { entries: { ColorSpace: 'DeviceCMYK' } }, '3000x2000'],
  ['a photo with a list of filters', { entries: { Filter: ['DCTDecode'] } }, '3000x2000'],
])('%s', async (_, { entries, pages = [SMALL], size: pageSize, form }, size) => {
  const doc = await createPdf();
  const { context } = doc;
  const Im = context.register(context.stream('photo', { ...PHOTO, ...entries }));
  for (const content of pages) addPage(doc, content, { Im }, pageSize);
  // The form is drawn from a page of its own. That page lists the photo too, so a form without
  // resources still has a place where /Im can be found.
  if (form)
    addPage(doc, '/Fm Do', { Im, Fm: context.register(context.stream('/Im Do', { Subtype: 'Form', ...form(Im) })) });
  // One byte is less than the five of 'photo'; a result that isn't smaller would be discarded and
  // the size would never change.
  const resample: Resample = async ({ targetSize }) => ({ ...targetSize, bytes: Uint8Array.of(1), components: 3 });
  await compressDocument(doc, BATCH_COMPRESSION_LEVELS.balanced, resample);
  const { dict } = context.lookup(Im) as PDFRawStream;
  expect(`${dict.get(PDFName.of('Width'))}x${dict.get(PDFName.of('Height'))}`).toBe(size);
});

test('a photo written in letters is known as one, and its bytes stay', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const photo = Uint8Array.from({ length: 9000 }, (_, at) => (at * at) % 251);
  const letters = `${Buffer.from(photo).toString('hex')}>`;
  const Im = context.register(
    context.stream(letters, { ...PHOTO, Filter: ['ASCIIHexDecode', 'DCTDecode'], DecodeParms: [null, null] }),
  );
  addPage(doc, SMALL, { Im });
  const sources: Uint8Array[] = [];
  // Returning undefined leaves the picture as it is, so this run shows only what would have been
  // decoded.
  await compressDocument(doc, BATCH_COMPRESSION_LEVELS.balanced, async ({ source }) => {
    if (source.kind === 'jpeg') sources.push(source.bytes);
    return undefined;
  });
  expect(sources.map((bytes) => Buffer.from(bytes))).toEqual([Buffer.from(photo)]);
});

test('streams without a filter are packed, except short ones and the metadata', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const stream = (length: number, entries = {}) =>
    context.register(context.stream(new Uint8Array(length).fill(65), entries));
  // In order: exactly the shortest length that is packed, one long enough for the browser's own
  // compression, one byte too short, and one excluded by its type.
  const refs = [
    stream(256, { DecodeParms: { Predictor: 12 } }),
    stream(300_000),
    stream(255),
    stream(999, { Type: 'Metadata' }),
  ];
  expect(await compressDocument(doc, { quality: 1 })).toEqual({ images: 0, streams: 2 });
  expect(refs.map((ref) => decodeStreamBytes(doc, ref)!.length)).toEqual([256, 300_000, 255, 999]);
  // The predictor had no effect while there was no filter. Left in place, it would now be applied
  // to the unpacked bytes.
  expect((context.lookup(refs[0]) as PDFRawStream).dict.keys().join()).toBe('/Filter');
});
