/**
 * Puts a PNG into a document with its rows filtered as they are in the file, which PDF readers understand. The library
 * decodes every pixel in script instead, and a screenshot would freeze the window for seconds.
 */

import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { joinBytes } from '../../formats/bytes.ts';
import { deflate, inflate } from '../../formats/deflate.ts';
import { breathe } from '../pause.ts';

export interface EmbeddedImage {
  ref: PDFRef;
  /** Pixels. */
  width: number;
  height: number;
}

interface Png {
  width: number;
  height: number;
  /** Of one value, such as the red of a pixel. */
  bits: number;
  /** Values of a pixel, without its opacity. */
  colors: number;
  hasAlpha: boolean;
  /** Red, green and blue of every color that the pixels name by number. */
  palette?: Uint8Array;
  data: Uint8Array;
}

const SIGNATURE_LENGTH = 8;
/** By color type: 3 is a palette, 4 and 6 have an opacity behind the color. */
const COLORS: Record<number, number> = { 0: 1, 2: 3, 3: 1, 4: 1, 6: 3 };

/** Null for the rarer kinds: interlaced, with 16 bits, or with one color that is transparent. */
function readPng(bytes: Uint8Array): Png | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const chunks: { name: string; data: Uint8Array }[] = [];
  for (let at = SIGNATURE_LENGTH; at + 12 <= bytes.length; at += 12 + view.getUint32(at)) {
    const name = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    chunks.push({ name, data: bytes.subarray(at + 8, at + 8 + view.getUint32(at)) });
  }
  const header = chunks[0]?.name === 'IHDR' && chunks[0].data.length === 13 ? chunks[0].data : null;
  if (!header || chunks.some(({ name }) => name === 'tRNS')) return null;
  const [bits, colorType, , , interlaced] = header.subarray(8);
  const palette = chunks.find(({ name }) => name === 'PLTE')?.data;
  if (bits > 8 || interlaced || !COLORS[colorType] || (colorType === 3 && !palette)) return null;
  return {
    width: view.getUint32(16),
    height: view.getUint32(20),
    bits,
    colors: COLORS[colorType],
    hasAlpha: colorType >= 4,
    palette: colorType === 3 ? palette : undefined,
    data: joinBytes(chunks.flatMap(({ name, data }) => (name === 'IDAT' ? [data] : []))),
  };
}

/** What a row of full opacity looks like, by its filter: the first byte and all others. */
const OPAQUE_TOP = [255, 255, 255, 255, 255].map((first, filter) => [first, [255, 0, 255, 128, 0][filter]]);
const OPAQUE_BELOW = [255, 255, 0, 128, 0].map((first, filter) => [first, filter === 0 ? 255 : 0]);

/** Filters work on each value of a pixel by itself, so color and opacity can part without being decoded. */
async function splitAlpha(rows: Uint8Array, { width, height, colors }: Png) {
  const color = new Uint8Array(height * (1 + width * colors));
  const alpha = new Uint8Array(height * (1 + width));
  let isOpaque = true;
  let [from, toColor, toAlpha] = [0, 0, 0];
  for (let row = 0; row < height; row++) {
    await breathe();
    const filter = rows[from++];
    color[toColor++] = filter;
    alpha[toAlpha++] = filter;
    const [first, others] = (row === 0 ? OPAQUE_TOP : OPAQUE_BELOW)[filter];
    for (let column = 0; column < width; column++) {
      for (let value = 0; value < colors; value++) color[toColor++] = rows[from++];
      const opacity = rows[from++];
      if (opacity !== (column === 0 ? first : others)) isOpaque = false;
      alpha[toAlpha++] = opacity;
    }
  }
  return { color: await deflate(color), alpha: isOpaque ? null : await deflate(alpha) };
}

function addImage(
  doc: PDFDocument,
  { width, height, bits, palette }: Png,
  colors: number,
  data: Uint8Array,
  mask?: PDFRef,
) {
  const { context } = doc;
  const plain = colors === 3 ? 'DeviceRGB' : 'DeviceGray';
  const stream = context.stream(data, {
    Type: 'XObject',
    Subtype: 'Image',
    Width: width,
    Height: height,
    BitsPerComponent: bits,
    ColorSpace: palette
      ? ['Indexed', 'DeviceRGB', palette.length / 3 - 1, context.register(context.stream(palette))]
      : plain,
    Filter: 'FlateDecode',
    DecodeParms: { Predictor: 15, Colors: colors, BitsPerComponent: bits, Columns: width },
    ...(mask && { SMask: mask }),
  });
  return context.register(stream);
}

/** Null when only the library can read it. */
async function embedRows(doc: PDFDocument, bytes: Uint8Array): Promise<EmbeddedImage | null> {
  const png = readPng(bytes);
  const rows = png && (await inflate(png.data).catch(() => null));
  if (!png || !rows) return null;
  const { width, height, bits, colors, hasAlpha, data } = png;
  const rowLength = 1 + Math.ceil((width * bits * (colors + Number(hasAlpha))) / 8);
  if (rows.length !== height * rowLength) return null;
  for (let at = 0; at < rows.length; at += rowLength) if (rows[at] > 4) return null;
  if (!hasAlpha) return { ref: addImage(doc, png, colors, data), width, height };
  const { color, alpha } = await splitAlpha(rows, png);
  const mask = alpha ? addImage(doc, png, 1, alpha) : undefined;
  return { ref: addImage(doc, png, colors, color, mask), width, height };
}

export async function embedPng(doc: PDFDocument, bytes: Uint8Array): Promise<EmbeddedImage> {
  return (await embedRows(doc, bytes)) ?? doc.embedPng(bytes);
}
