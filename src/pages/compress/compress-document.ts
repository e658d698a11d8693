/** Makes a loaded document smaller in place. Saving it, and judging whether that was worth it, is left to the caller. */

import { type PDFDocument, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { subsetFonts } from '../../pdf/fonts/subsets/subset-fonts.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { deleteEntries, entryAt, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import type { CompressionLevel } from './compression-levels.ts';
import { findRecompressibleImages, type RecompressibleImage } from './recompressible-images.ts';
import { dropLetterFilters, readSamples, repackStreams } from './repack-streams.ts';
import { tidyObjects } from './tidy-objects.ts';

export interface PixelSize {
  width: number;
  height: number;
}

export interface PixelArea extends PixelSize {
  left: number;
  top: number;
}

/** A JPEG as stored, or rows of samples with one byte per component. */
export type ResampleSource =
  { kind: 'jpeg'; bytes: Uint8Array } | { kind: 'raw'; pixels: Uint8Array; components: 1 | 3 };

export interface ResampleRequest {
  source: ResampleSource;
  sourceSize: PixelSize;
  /** The part of the source to take; all of it when absent. */
  area?: PixelArea;
  targetSize: PixelSize;
  /** 0 to 1 */
  quality: number;
  /** The picture holds shades of gray, also where it is stored in colour. */
  isGray: boolean;
}

export interface ResampledImage extends PixelSize {
  /** A JPEG. */
  bytes: Uint8Array;
  components: 1 | 3;
}

/** Undefined when the source can't be read. */
export type Resample = (request: ResampleRequest) => Promise<ResampledImage | undefined>;

interface CompressionResult {
  images: number;
  streams: number;
  /** The pictures that have no more pixels than the level asks for; absent when it asks for none. */
  atLevel?: Set<PDFObject>;
}

type Progress = (done: number, total: number) => void;

const MIN_STREAM_LENGTH = 256;
/** From here on the library's deflate would block the window. */
const LARGE_STREAM = 200_000;
/** An image with less to spare would lose sharpness and gain little. */
const MIN_SURPLUS = 1.2;
/** Each takes a core, and the memory of a scan with all its pixels. */
const AT_ONCE = 4;

async function deflate(doc: PDFDocument, bytes: Uint8Array): Promise<Uint8Array> {
  if (bytes.length < LARGE_STREAM) return doc.context.flateStream(bytes).contents;
  // Through a Blob, so that it is packed piece by piece and the window answers in between.
  const packed = new Blob([bytes as Uint8Array<ArrayBuffer>]).stream().pipeThrough(new CompressionStream('deflate'));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}

async function flateUnfilteredStreams(doc: PDFDocument): Promise<number> {
  let count = 0;
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || stream.contents.length < MIN_STREAM_LENGTH) continue;
    if (entryAt(stream.dict, 'Filter') || ['XRef', 'Metadata'].includes(nameAt(stream.dict, 'Type') ?? '')) continue;
    const packed = await deflate(doc, stream.contents);
    await breathe();
    if (packed.length >= 0.95 * stream.contents.length) continue;
    const dict = stream.dict.clone();
    // Without a filter nobody read them; now they would be applied.
    deleteEntries(dict, 'DecodeParms', 'DP');
    dict.set(pdfName('Filter'), pdfName('FlateDecode'));
    doc.context.assign(ref, PDFRawStream.of(dict, packed));
    count++;
  }
  return count;
}

function sourceOf(doc: PDFDocument, { kind, stream, components, width, height }: RecompressibleImage) {
  if (kind === 'jpeg') return { kind, bytes: stream.contents };
  const pixels = readSamples(doc, stream, width * components, components);
  return pixels && pixels.length >= width * height * components ? { kind, pixels, components } : undefined;
}

interface ShrinkOptions {
  dpi: number;
  quality: number;
  resample: Resample;
  progress?: Progress;
}

/** True when the picture was replaced. */
async function shrinkImage(doc: PDFDocument, image: RecompressibleImage, options: ShrinkOptions): Promise<boolean> {
  const { width, height, shownWidth, shownHeight, components, stream } = image;
  const pixelsOf = (points: number) => Math.round((points / POINTS_PER_INCH) * options.dpi);
  const targetSize = { width: pixelsOf(shownWidth), height: pixelsOf(shownHeight) };
  if (width <= MIN_SURPLUS * targetSize.width || height <= MIN_SURPLUS * targetSize.height) return false;
  const source = sourceOf(doc, image);
  const request = { sourceSize: { width, height }, targetSize, quality: options.quality, isGray: components === 1 };
  const smaller = source && (await options.resample({ source, ...request }));
  if (!smaller || smaller.bytes.length >= stream.contents.length) return false;
  const dict = doc.context.obj({
    Type: 'XObject',
    Subtype: 'Image',
    Width: smaller.width,
    Height: smaller.height,
    // The samples keep their meaning, so a photo keeps its profile; without it the colours would shift.
    ColorSpace: smaller.components === components ? stream.dict.get(pdfName('ColorSpace')) : 'DeviceRGB',
    BitsPerComponent: 8,
    Filter: 'DCTDecode',
  });
  doc.context.assign(image.ref, PDFRawStream.of(dict, smaller.bytes));
  return true;
}

async function shrinkImages(doc: PDFDocument, options: ShrinkOptions) {
  const images = await findRecompressibleImages(doc);
  const waiting = [...images];
  let count = 0;
  const shrinkWaiting = async () => {
    for (let image = waiting.shift(); image; image = waiting.shift()) {
      options.progress?.(images.length - waiting.length - 1, images.length);
      if (await shrinkImage(doc, image, options)) count++;
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, shrinkWaiting));
  return { images: count, atLevel: new Set<PDFObject>(images.map(({ ref }) => ref)) };
}

/** `progress` counts images. */
export async function compressDocument(
  doc: PDFDocument,
  { dpi, quality }: CompressionLevel,
  resample?: Resample,
  progress?: Progress,
): Promise<CompressionResult> {
  const streams = await flateUnfilteredStreams(doc);
  await dropLetterFilters(doc);
  await tidyObjects(doc);
  await subsetFonts(doc);
  const shrunk = dpi && resample ? await shrinkImages(doc, { dpi, quality, resample, progress }) : { images: 0 };
  await repackStreams(doc);
  return { ...shrunk, streams };
}
