/** What PDF/A asks of a JPEG 2000 picture, read from the boxes in front of its data. */

import { decodeLatin1 } from '../../../formats/bytes.ts';

const SUPER_BOX = 'jp2h';
const CIE_JAB = 19;

interface Box {
  type: string;
  data: Uint8Array;
}

function readBoxes(bytes: Uint8Array): Box[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const boxes: Box[] = [];
  for (let at = 0; at + 8 <= bytes.length; ) {
    const stated = view.getUint32(at);
    const isLong = stated === 1 && at + 16 <= bytes.length;
    const length = isLong ? view.getUint32(at + 12) : stated || bytes.length - at;
    if (length < 8) break;
    const type = decodeLatin1(bytes.subarray(at + 4, at + 8));
    const data = bytes.subarray(at + (isLong ? 16 : 8), at + length);
    boxes.push(...(type === SUPER_BOX ? readBoxes(data) : [{ type, data }]));
    at += length;
  }
  return boxes;
}

/** The number of colours and bits stand in the code stream, whatever is around it. */
function readStreamHeader(stream: Uint8Array) {
  const at = 42;
  return stream.length > at
    ? { components: stream[at - 2] * 256 + stream[at - 1], depth: (stream[at] & 0x7f) + 1 }
    : undefined;
}

/** `hasSpace`: the PDF gives the picture a colour space, which then counts. Undefined for a sound one. */
export function jpeg2000Fault(bytes: Uint8Array, hasSpace: boolean): string | undefined {
  const isBare = bytes[0] === 0xff && bytes[1] === 0x4f;
  const boxes = isBare ? [{ type: 'jp2c', data: bytes }] : readBoxes(bytes);
  const dataOf = (type: string) => boxes.filter((box) => box.type === type).map(({ data }) => data);
  const header = readStreamHeader(dataOf('jp2c')[0] ?? new Uint8Array());
  if (!header) return undefined;
  if (isBare || ![1, 3, 4].includes(header.components)) return 'JPEG-2000-Bild mit unklaren Farben';
  const stated = dataOf('ihdr')[0]?.[10];
  const depth = stated === undefined ? header.depth : (stated & 0x7f) + 1;
  if (dataOf('bpcc').length > 0 || depth > 38) return 'JPEG-2000-Bild mit ungleicher Farbtiefe';
  const spaces = dataOf('colr');
  if (hasSpace || spaces.length === 0) return undefined;
  const chosen = spaces.length === 1 ? spaces[0] : spaces.find((space) => space[2] === 1);
  if (!chosen) return 'JPEG-2000-Bild mit mehreren Farbräumen';
  const view = new DataView(chosen.buffer, chosen.byteOffset, chosen.length);
  const isKnown = [1, 2, 3].includes(chosen[0]) && !(chosen[0] === 1 && view.getUint32(3) === CIE_JAB);
  return isKnown ? undefined : 'JPEG-2000-Bild in einem Farbraum, den PDF/A nicht kennt';
}
