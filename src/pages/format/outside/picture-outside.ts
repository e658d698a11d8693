/** Cuts pictures down to what is seen of them, so that the rest of a scan doesn't go along hidden. */

import { type PDFDocument, type PDFObject, PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';
import { deflate } from '../../../formats/deflate.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import { invertMatrix, type Matrix, transformPoint } from '../../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../../pdf/geometry/rect.ts';
import {
  deleteEntries,
  dictAt,
  entryAt,
  flagAt,
  nameAt,
  numberAt,
  pdfName,
} from '../../../pdf/objects/dict-entries.ts';
import { readColorSpace } from '../../../pdf/resources/color-space.ts';
import { undoRowFilters } from '../../../pdf/resources/row-filters.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import type { PixelArea, Resample } from '../../compress/compress-document.ts';
import { readImage } from '../../compress/recompressible-images.ts';

/**
 * `area` and `placing` describe the same cut, once in pixels from the top left and once in shares
 * from the bottom left, so neither may change alone.
 */
export interface PictureCut {
  /** Under which the new picture is drawn already. */
  ref: PDFRef;
  entry: PDFObject;
  stream: PDFRawStream;
  area: PixelArea;
  /** The matrix that puts the area's unit square into that of the whole picture. */
  placing: Matrix;
}

/** Pixels on an edge that aren't worth a new picture. */
const HAIR = 3;
/** Eight pixels always fill whole bytes, however few bits each has. */
const STEP = 8;
const QUALITY = 0.92;

/** What is seen of a picture that is drawn through `matrix`; nothing where that is all of it. */
export function seenArea(
  { dict }: PDFRawStream,
  matrix: Matrix,
  part: Rect,
): Pick<PictureCut, 'area' | 'placing'> | undefined {
  const [width, height] = [numberAt(dict, 'Width') ?? 0, numberAt(dict, 'Height') ?? 0];
  // Taken back into the picture's unit square, `part` stands askew when the picture is turned, so
  // all four corners count and their bounding box is cut.
  const corners = cornersOf(part).map((corner) => transformPoint(invertMatrix(matrix), corner));
  const [x1, y1, x2, y2] = boundingRect(corners).map((share) => Math.min(1, Math.max(0, share)));
  // The unit square runs upwards but rows count from the top, so y2 gives the top. Of 1000 by 500
  // pixels, seen from 0.25 to 0.75 both ways, left is 250 rounded down to 248, top 125, right 750
  // and bottom 375: an area of 502 by 250.
  const [left, top] = [STEP * Math.floor((x1 * width) / STEP), Math.floor((1 - y2) * height)];
  const [right, bottom] = [Math.ceil(x2 * width), Math.ceil((1 - y1) * height)];
  const area = { left, top, width: right - left, height: bottom - top };
  // Written as a negation so that NaN is turned away too, along with a missing Width or Height,
  // which counts as 0.
  if (!(area.width > 0 && area.height > 0)) return undefined;
  if (width - area.width <= HAIR && height - area.height <= HAIR) return undefined;
  const [across, up] = [area.width / width, area.height / height];
  // In the same example this is [0.502, 0, 0, 0.5, 0.248, 0.25]. It follows the rounded pixels,
  // not `part`, or the cut would be drawn slightly shifted.
  return { area, placing: [across, 0, 0, up, left / width, 1 - bottom / height] };
}

const isPacked = ({ dict }: PDFRawStream) => !entryAt(dict, 'Filter') || nameAt(dict, 'Filter') === 'FlateDecode';

/** All others have to be drawn. */
export const canCut = (stream: PDFRawStream, hasResample: boolean) => isPacked(stream) || hasResample;

/** Of samples that are packed without loss. */
async function cutSamples(doc: PDFDocument, { dict, contents }: PDFRawStream, area: PixelArea) {
  const isMask = flagAt(dict, 'ImageMask') === true;
  const components = isMask ? 1 : readColorSpace(doc, entryAt(dict, 'ColorSpace'))?.components;
  const bits = (components ?? 0) * (isMask ? 1 : (numberAt(dict, 'BitsPerComponent') ?? 8));
  // Rows are padded to whole bytes: 1001 pixels of 1 bit take 126. An unknown colour space makes
  // `bits` 0, and then nothing is decoded.
  const row = Math.ceil(((numberAt(dict, 'Width') ?? 0) * bits) / 8);
  const predictor = numberAt(dictAt(dict, 'DecodeParms'), 'Predictor') ?? 1;
  const data = bits > 0 && predictor !== 2 ? tryDecodeStream(doc, PDFRawStream.of(dict, contents)) : undefined;
  const samples = data && predictor > 2 ? undoRowFilters(data, row, Math.max(1, bits >> 3)) : data;
  // Data that breaks off below the area is still good enough, as only rows down to its bottom edge
  // are read.
  if (!samples || samples.length < row * (area.top + area.height)) return undefined;
  // The left edge is a multiple of 8, so this is a whole byte even at 1 bit: 248 pixels are 31
  // bytes.
  const [from, length] = [(area.left * bits) / 8, Math.ceil((area.width * bits) / 8)];
  const cut = new Uint8Array(length * area.height);
  for (let line = 0; line < area.height; line++) {
    const start = (area.top + line) * row + from;
    cut.set(samples.subarray(start, start + length), line * length);
  }
  return cut;
}

async function cutPicture(
  doc: PDFDocument,
  { entry, stream, area }: Pick<PictureCut, 'entry' | 'stream' | 'area'>,
  resample: Resample | undefined,
): Promise<PDFRawStream | undefined> {
  // A copy, because `cutSamples` still needs the old size, filter and predictor from the stream's
  // own dictionary.
  const dict = stream.dict.clone();
  deleteEntries(dict, 'Filter', 'DecodeParms', 'Length', 'DL', 'Metadata', 'PieceInfo', 'Alternates', 'OPI');
  dict.set(pdfName('Width'), doc.context.obj(area.width));
  dict.set(pdfName('Height'), doc.context.obj(area.height));
  for (const key of ['SMask', 'Mask']) {
    const mask = entryAt(dict, key);
    if (!(mask instanceof PDFRawStream)) continue;
    // The area counts pixels of the picture, so it fits only a mask of the same size. With any
    // other mask, or one that can't be cut, the whole picture is given up.
    const isAlike = ['Width', 'Height'].every((side) => numberAt(mask.dict, side) === numberAt(stream.dict, side));
    // A soft mask gets no `resample`, so it is cut only if its samples unpack without loss.
    const cut =
      isAlike && (await cutPicture(doc, { entry: mask, stream: mask, area }, key === 'Mask' ? resample : undefined));
    if (!cut) return undefined;
    dict.set(pdfName(key), doc.context.register(cut));
  }
  const samples = isPacked(stream) && (await cutSamples(doc, stream, area));
  if (samples) {
    dict.set(pdfName('Filter'), pdfName('FlateDecode'));
    return PDFRawStream.of(dict, await deflate(samples));
  }
  if (!resample) return undefined;
  const photo = readImage(doc, entry);
  if (photo?.kind !== 'jpeg') {
    const { drawnPicture } = await import('./drawn-picture.ts');
    return drawnPicture(doc, stream, area, dict).catch(() => undefined);
  }
  const made = await resample({
    source: { kind: 'jpeg', bytes: stream.contents },
    sourceSize: photo,
    area,
    targetSize: area,
    quality: QUALITY,
    isGray: photo.components === 1,
  });
  if (!made) return undefined;
  dict.set(pdfName('Filter'), pdfName('DCTDecode'));
  // The old colour space no longer fits the data once the number of components differs, such as 3
  // instead of 4.
  if (made.components !== photo.components) dict.set(pdfName('ColorSpace'), pdfName('DeviceRGB'));
  return PDFRawStream.of(dict, made.bytes);
}

/** Gives how many pictures had to stay whole. */
export async function cutPictures(
  doc: PDFDocument,
  cuts: readonly PictureCut[],
  resample: Resample | undefined,
): Promise<number> {
  let whole = 0;
  for (const cut of cuts) {
    const picture = await cutPicture(doc, cut, resample);
    if (picture) doc.context.assign(cut.ref, picture);
    else {
      // Where `ref` is drawn, `placing` is applied already. Its inverse puts the whole picture
      // back where it was, while the BBox clips it to the area.
      const matrix = invertMatrix(cut.placing).map(formatPdfNumber).join(' ');
      const entries = {
        Type: 'XObject',
        Subtype: 'Form',
        BBox: [0, 0, 1, 1],
        Resources: { XObject: { Whole: cut.entry } },
      };
      doc.context.assign(cut.ref, doc.context.stream(`q ${matrix} cm /Whole Do Q`, entries));
      whole++;
    }
  }
  return whole;
}
