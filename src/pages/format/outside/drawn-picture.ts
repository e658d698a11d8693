/** A part of a picture as the rendering engine draws it, for those that only a reader can unpack, such as faxes. */

import { PDFArray, type PDFDocument, PDFName, PDFObjectCopier, PDFRawStream } from '@cantoo/pdf-lib';
import { deflate } from '../../../formats/deflate.ts';
import { createPdf, savePdf } from '../../../pdf/document.ts';
import { deleteEntries, entryAt, flagAt, numberAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { encodeCanvas, withPageCanvas } from '../../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { readColorSpace } from '../../../pdf/resources/color-space.ts';
import type { PixelArea } from '../../compress/compress-document.ts';

const QUALITY = 0.92;

/** A page of one point for each pixel of the area. */
async function pageOf({ context }: PDFDocument, { dict, contents }: PDFRawStream, area: PixelArea) {
  const doc = await createPdf();
  const page = doc.addPage([area.width, area.height]);
  const picture = PDFRawStream.of(dict.clone(), contents);
  deleteEntries(picture.dict, 'SMask', 'Mask', 'Metadata', 'Alternates', 'OPI', 'OC', 'Interpolate');
  const Picture = doc.context.register(PDFObjectCopier.for(context, doc.context).copy(picture));
  const [width, height] = ['Width', 'Height'].map((side) => numberAt(dict, side) ?? 0);
  const draw = `${width} 0 0 ${height} ${-area.left} ${area.top + area.height - height} cm /Picture Do`;
  page.node.set(PDFName.Resources, doc.context.obj({ XObject: { Picture } }));
  page.node.set(PDFName.Contents, doc.context.register(doc.context.stream(draw)));
  return savePdf(doc);
}

/** One bit for each pixel, with every row in whole bytes; undefined for a picture with any other colours. */
function packBits({ data, width, height }: ImageData): Uint8Array | undefined {
  const row = Math.ceil(width / 8);
  const bits = new Uint8Array(row * height);
  for (let y = 0, at = 0; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      const [red, green, blue] = [data[at], data[at + 1], data[at + 2]];
      if (Math.max(red, green, blue) - Math.min(red, green, blue) > 8) return undefined;
      if (green > 127) bits[y * row + (x >> 3)] |= 0x80 >> (x & 7);
    }
  }
  return bits;
}

/** `dict` describes the part already, but for its colours and packing. Undefined when it can't be drawn truly. */
export async function drawnPicture(
  doc: PDFDocument,
  stream: PDFRawStream,
  area: PixelArea,
  dict: PDFRawStream['dict'],
): Promise<PDFRawStream | undefined> {
  const isMask = flagAt(dict, 'ImageMask') === true;
  // The inks of a press and the colour that is left out of a picture don't survive the drawing.
  const components = isMask ? 1 : readColorSpace(doc, entryAt(dict, 'ColorSpace'))?.components;
  if ((components ?? 3) > 3 || entryAt(dict, 'Mask') instanceof PDFArray) return undefined;
  const isBilevel = isMask || numberAt(dict, 'BitsPerComponent') === 1;
  const proxy = await openRenderDocument(await pageOf(doc, stream, area), { xfa: false });
  try {
    return await withPageCanvas(await proxy.getPage(1), { scale: 1 }, async ({ canvas, context }) => {
      if (canvas.width !== area.width || canvas.height !== area.height) return undefined;
      const bits = isBilevel && packBits(context.getImageData(0, 0, area.width, area.height));
      deleteEntries(dict, 'Decode');
      dict.set(pdfName('Filter'), pdfName(bits ? 'FlateDecode' : 'DCTDecode'));
      if (!isMask) dict.set(pdfName('ColorSpace'), pdfName(bits ? 'DeviceGray' : 'DeviceRGB'));
      if (!bits) dict.set(pdfName('BitsPerComponent'), doc.context.obj(8));
      return PDFRawStream.of(dict, bits ? await deflate(bits) : await encodeCanvas(canvas, 'image/jpeg', QUALITY));
    });
  } finally {
    await proxy.loadingTask.destroy();
  }
}
