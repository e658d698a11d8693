/**
 * Pictures in JPEG 2000 begin with boxes that say what is in them. Some programs leave these out, or write several that
 * contradict each other; readers show such pictures all the same, and PDF/A refuses them.
 */

import { type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { concatBytes, encodeLatin1 } from '../../formats/bytes.ts';
import { entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { isKnownSpace, jpeg2000Fault, readBoxes, readStreamHeader } from './rules/jpeg2000.ts';

/** These say what the colours are made of, which a new head would lose. */
const KEPT_BOXES = ['pclr', 'cmap', 'cdef', 'bpcc'];

/** By the number of colours: grey and sRGB. */
const USUAL_SPACES = new Map([
  [1, 17],
  [3, 16],
]);

function numberBytes(value: number): Uint8Array {
  const bytes = new Uint8Array(4);
  new DataView(bytes.buffer).setUint32(0, value);
  return bytes;
}

const box = (type: string, ...parts: Uint8Array[]) => {
  const content = concatBytes(...parts);
  return concatBytes(numberBytes(content.length + 8), encodeLatin1(type), content);
};

/** Undefined where a new head wouldn't make the picture sound. */
function withPlainHead(bytes: Uint8Array, hasSpace: boolean): Uint8Array<ArrayBuffer> | undefined {
  const isBare = bytes[0] === 0xff && bytes[1] === 0x4f;
  const boxes = isBare ? [] : readBoxes(bytes);
  const data = isBare ? bytes : boxes.find(({ type }) => type === 'jp2c')?.data;
  const header = data && readStreamHeader(data);
  if (!header || boxes.some(({ type }) => KEPT_BOXES.includes(type))) return undefined;
  const known = boxes.find(({ type, data: space }) => type === 'colr' && isKnownSpace(space))?.data;
  // Beside a colour space in the PDF it says nothing.
  const usual = USUAL_SPACES.get(header.components) ?? (hasSpace ? USUAL_SPACES.get(3) : undefined);
  if (!known && !usual) return undefined;
  const space = known
    ? concatBytes(known.subarray(0, 1), new Uint8Array(2), known.subarray(3))
    : concatBytes(Uint8Array.of(1, 0, 0), numberBytes(usual!));
  const view = new DataView(data.buffer, data.byteOffset, data.length);
  const [width, height] = [8, 12].map((at) => numberBytes(view.getUint32(at) - view.getUint32(at + 8)));
  const kind = Uint8Array.of(0, header.components, header.depth - 1, 7, 0, 0);
  return concatBytes(
    box('jP  ', Uint8Array.of(0x0d, 0x0a, 0x87, 0x0a)),
    box('ftyp', encodeLatin1('jp2 '), new Uint8Array(4), encodeLatin1('jp2 ')),
    box('jp2h', box('ihdr', height, width, kind), box('colr', space)),
    box('jp2c', data),
  );
}

export function mendJpeg2000(doc: PDFDocument): void {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream && hasName(stream.dict, 'Filter', 'JPXDecode'))) continue;
    const hasSpace = entryAt(stream.dict, 'ColorSpace') !== undefined;
    const mended = jpeg2000Fault(stream.getContents(), hasSpace) && withPlainHead(stream.getContents(), hasSpace);
    if (mended && !jpeg2000Fault(mended, hasSpace)) doc.context.assign(ref, PDFRawStream.of(stream.dict, mended));
  }
}
