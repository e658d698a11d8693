/** What PDF/A asks of a JPEG 2000 picture, read from the boxes in front of its data. */

import { decodeLatin1 } from '../../../formats/bytes.ts';

const SUPER_BOX = 'jp2h';
const [CMYK, CIE_JAB] = [12, 19];

interface Box {
  type: string;
  data: Uint8Array;
}

export function readBoxes(bytes: Uint8Array): Box[] {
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

/** Says of the code stream what the boxes around it repeat. */
export function readStreamHeader(stream: Uint8Array) {
  const at = 42;
  return stream.length > at
    ? { components: stream[at - 2] * 256 + stream[at - 1], depth: (stream[at] & 0x7f) + 1 }
    : undefined;
}

/** With several colour spaces, one that is marked counts. */
const chosenSpace = (spaces: readonly Uint8Array[]) => (spaces.length === 1 ? spaces[0] : spaces.find(isMarked));

const isMarked = (space: Uint8Array) => space[2] === 1;

/** The number of a space that the format knows; nothing where a profile describes it. */
function listedSpace(space: Uint8Array | undefined): number | undefined {
  if (space?.[0] !== 1 || space.length < 7) return undefined;
  return new DataView(space.buffer, space.byteOffset, space.length).getUint32(3);
}

/** Whether it is made of the four inks without saying how they look. */
export function isUndescribedCmyk(bytes: Uint8Array): boolean {
  const spaces = readBoxes(bytes).filter(({ type }) => type === 'colr');
  return listedSpace(chosenSpace(spaces.map(({ data }) => data))) === CMYK;
}

export const isKnownSpace = (space: Uint8Array) => [1, 2, 3].includes(space[0]) && listedSpace(space) !== CIE_JAB;

/** `hasSpace`: the PDF gives the picture a colour space, which then counts. Undefined for a sound one. */
export function jpeg2000Fault(bytes: Uint8Array, hasSpace: boolean): string | undefined {
  const isBare = bytes[0] === 0xff && bytes[1] === 0x4f;
  const boxes = isBare ? [{ type: 'jp2c', data: bytes }] : readBoxes(bytes);
  const dataOf = (type: string) => boxes.filter((box) => box.type === type).map(({ data }) => data);
  const header = readStreamHeader(dataOf('jp2c')[0] ?? new Uint8Array());
  if (!header) return undefined;
  const [head] = dataOf('ihdr');
  const components = head ? head[8] * 256 + head[9] : header.components;
  if (isBare || ![1, 3, 4].includes(components)) return 'JPEG-2000-Bild mit unklaren Farben';
  const stated = head?.[10];
  const depth = stated === undefined ? header.depth : (stated & 0x7f) + 1;
  if (dataOf('bpcc').length > 0 || depth > 38) return 'JPEG-2000-Bild mit ungleicher Farbtiefe';
  const spaces = dataOf('colr');
  if (hasSpace) return undefined;
  const chosen = chosenSpace(spaces);
  if (!chosen || spaces.filter(isMarked).length > 1) return 'JPEG-2000-Bild mit mehreren Farbräumen';
  return isKnownSpace(chosen) ? undefined : 'JPEG-2000-Bild in einem Farbraum, den PDF/A nicht kennt';
}
