/** Stores what is packed badly in a better way. Every sample and every byte stays what it was. */

import { PDFDict, type PDFDocument, PDFName, PDFRawStream, type PDFStream } from '@cantoo/pdf-lib';
import { deflate } from '../../formats/deflate.ts';
import {
  deleteEntries,
  dictAt,
  entryAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
  pdfName,
} from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { readColorSpace } from '../../pdf/resources/color-space.ts';
import { applyRowFilters, undoRowFilters } from '../../pdf/resources/row-filters.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** They write bytes as letters, which takes a quarter more room, or twice as much. */
const LETTER_FILTERS = ['ASCII85Decode', 'ASCIIHexDecode'];
const OLD_FILTERS = ['LZWDecode', 'RunLengthDecode', ...LETTER_FILTERS];
/** In bytes. */
const WORTH_REPACKING = 4000;
const WORTH_IT = 0.95;
/** From here on the rows were stored as differences. */
const ROW_FILTERS = 10;

/** The plain samples of a picture with 8 bits each; `width` in bytes. Undefined when they can't be read. */
export function readSamples(
  doc: PDFDocument,
  stream: PDFStream,
  width: number,
  components: number,
): Uint8Array | undefined {
  const data = tryDecodeStream(doc, stream);
  const parameters = dictAt(stream.dict, 'DecodeParms');
  const predictor = numberAt(parameters, 'Predictor') ?? 1;
  if (!data || predictor === 1) return data;
  const isUsual =
    (numberAt(parameters, 'Colors') ?? 1) === components &&
    (numberAt(parameters, 'BitsPerComponent') ?? 8) === 8 &&
    (numberAt(parameters, 'Columns') ?? 1) * components === width;
  return predictor >= ROW_FILTERS && isUsual ? undoRowFilters(data, width, components) : undefined;
}

interface Packed {
  data: Uint8Array;
  parameters?: PDFDict;
}

/** Tried on a strip from the middle, since a large scan takes seconds. */
async function gainsByRowFilters(samples: Uint8Array, width: number, step: number): Promise<boolean> {
  const height = samples.length / width;
  const strip = samples.subarray(Math.floor(height * 0.45) * width, Math.ceil(height * 0.55) * width);
  const [filtered, plain] = await Promise.all([applyRowFilters(strip, width, step).then(deflate), deflate(strip)]);
  return filtered.length < WORTH_IT * plain.length;
}

/** Pictures that were packed as if they were text. */
async function packSamples(doc: PDFDocument, stream: PDFRawStream): Promise<Packed | undefined> {
  const { dict } = stream;
  const width = numberAt(dict, 'Width');
  const colors = readColorSpace(doc, entryAt(dict, 'ColorSpace'))?.components;
  if (!width || !colors || numberAt(dict, 'BitsPerComponent') !== 8 || entryAt(dict, 'DecodeParms')) return undefined;
  const samples = tryDecodeStream(doc, stream);
  if (!samples || samples.length !== width * colors * (numberAt(dict, 'Height') ?? 0)) return undefined;
  if (!(await gainsByRowFilters(samples, width * colors, colors))) return undefined;
  const data = await deflate(await applyRowFilters(samples, width * colors, colors));
  return { data, parameters: doc.context.obj({ Predictor: 15, Colors: colors, BitsPerComponent: 8, Columns: width }) };
}

/** The rows' differences aren't undone in decoding, so what says so passes to the new filter. */
async function packAnew(doc: PDFDocument, stream: PDFRawStream): Promise<Packed | undefined> {
  const bytes = tryDecodeStream(doc, stream);
  const parameters = dictAt(stream.dict, 'DecodeParms')?.clone();
  parameters?.delete(pdfName('EarlyChange'));
  return bytes && { data: await deflate(bytes), parameters };
}

/** Takes the letters off what is packed beneath them, such as a JPEG, so that it is known as one. */
export async function dropLetterFilters(doc: PDFDocument): Promise<void> {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || stream.contents.length < WORTH_REPACKING) continue;
    const filters = itemsOf(entryAt(stream.dict, 'Filter'));
    const [letters, packing] = filters.map((filter) => (filter instanceof PDFName ? filter.decodeText() : ''));
    if (filters.length !== 2 || !LETTER_FILTERS.includes(letters) || LETTER_FILTERS.includes(packing)) continue;
    const dict = stream.dict.clone();
    const parameters = itemsOf(entryAt(dict, 'DecodeParms'))[1];
    deleteEntries(dict, 'DecodeParms');
    dict.set(pdfName('Filter'), pdfName(letters));
    const bytes = tryDecodeStream(doc, PDFRawStream.of(dict, stream.contents));
    await breathe();
    if (!bytes) continue;
    dict.set(pdfName('Filter'), pdfName(packing));
    if (parameters instanceof PDFDict) dict.set(pdfName('DecodeParms'), parameters);
    doc.context.assign(ref, PDFRawStream.of(dict, bytes));
  }
}

export async function repackStreams(doc: PDFDocument): Promise<void> {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || stream.contents.length < WORTH_REPACKING) continue;
    const filter = nameAt(stream.dict, 'Filter') ?? '';
    const isPicture = hasName(stream.dict, 'Subtype', 'Image');
    const pack = OLD_FILTERS.includes(filter) ? packAnew : isPicture && filter === 'FlateDecode' && packSamples;
    const packed = pack && (await pack(doc, stream));
    await breathe();
    if (!packed || packed.data.length >= WORTH_IT * stream.contents.length) continue;
    const dict = stream.dict.clone();
    dict.set(pdfName('Filter'), pdfName('FlateDecode'));
    if (packed.parameters) dict.set(pdfName('DecodeParms'), packed.parameters);
    doc.context.assign(ref, PDFRawStream.of(dict, packed.data));
  }
}
