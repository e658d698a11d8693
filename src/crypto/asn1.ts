/**
 * Reads DER and BER into a tree of elements. An element is a view into the bytes it was read from: copy `der` or
 * `content` before handing on their `.buffer`, which is the whole input.
 */

import { concatBytes } from '../formats/bytes.ts';

export const ASN1_TAG = {
  BOOLEAN: 1,
  INTEGER: 2,
  BIT_STRING: 3,
  OCTET_STRING: 4,
  NULL: 5,
  OID: 6,
  UTF8: 12,
  SEQUENCE: 16,
  SET: 17,
  PRINTABLE: 19,
  T61: 20,
  IA5: 22,
  UTC_TIME: 23,
  GENERALIZED_TIME: 24,
  UNIVERSAL_STRING: 28,
  BMP: 30,
} as const;

export interface Asn1Node {
  /** 0 universal, 1 application, 2 context-specific, 3 private. */
  readonly cls: number;
  readonly tag: number;
  readonly constructed: boolean;
  /** The whole element with its identifier and length. */
  readonly der: Uint8Array;
  /** The value alone. */
  readonly content: Uint8Array;
  /** Empty for a primitive element. */
  readonly children: readonly Asn1Node[];
}

export class Asn1Error extends Error {
  override name = 'Asn1Error';
}

const UNEXPECTED_END = 'Unerwartetes Ende der Daten.';
const UNEXPECTED_STRUCTURE = 'Unerwarteter Aufbau.';

/** Certificates and signatures nest some twenty levels; without a limit, hostile input could exhaust the stack. */
const MAX_DEPTH = 200;
/** More than the longest revocation lists hold, and still little enough to fit into memory. */
const MAX_ELEMENTS = 5_000_000;

const NO_CHILDREN: readonly Asn1Node[] = Object.freeze([]);

/** A revocation list has a million elements: the views are made when asked for, which saves most of its time and memory. */
class DerElement implements Asn1Node {
  constructor(
    private readonly source: Uint8Array,
    readonly cls: number,
    readonly tag: number,
    readonly constructed: boolean,
    private readonly start: number,
    private readonly contentStart: number,
    private readonly contentEnd: number,
    private readonly end: number,
    readonly children: readonly Asn1Node[],
  ) {}

  get der(): Uint8Array {
    return this.source.subarray(this.start, this.end);
  }

  get content(): Uint8Array {
    return this.source.subarray(this.contentStart, this.contentEnd);
  }
}

interface ReadElement {
  node: Asn1Node;
  /** The offset just after the element. */
  next: number;
}

/** Reads one element that must end at or before `end`. */
export function readDerElement(bytes: Uint8Array, offset: number, end: number): ReadElement {
  return readElement(bytes, offset, end, 0, { left: MAX_ELEMENTS });
}

/** Bytes after the first element are ignored; the node's `der` is without them. */
export function parseDer(bytes: Uint8Array): Asn1Node {
  return readDerElement(bytes, 0, bytes.length).node;
}

function readElement(
  bytes: Uint8Array,
  offset: number,
  end: number,
  depth: number,
  budget: { left: number },
): ReadElement {
  if (offset >= end) throw new Asn1Error(UNEXPECTED_END);
  if (depth > MAX_DEPTH) throw new Asn1Error(UNEXPECTED_STRUCTURE);
  if (budget.left-- <= 0) throw new Asn1Error('Zu lang.');

  let position = offset;
  const nextByte = () => {
    if (position >= end) throw new Asn1Error(UNEXPECTED_END);
    return bytes[position++];
  };

  const identifier = nextByte();
  const constructed = (identifier & 0x20) !== 0;
  let tag = identifier & 0x1f;
  if (tag === 0x1f) {
    tag = 0;
    let byte: number;
    do {
      byte = nextByte();
      tag = tag * 128 + (byte & 0x7f);
    } while (byte & 0x80);
  }

  const lengthByte = nextByte();
  const indefinite = lengthByte === 0x80;
  let length = lengthByte;
  if (indefinite) {
    if (!constructed) throw new Asn1Error('Ungültige Länge.');
  } else if (lengthByte > 0x80) {
    const count = lengthByte & 0x7f;
    if (count > 4) throw new Asn1Error('Zu lang.');
    length = 0;
    for (let i = 0; i < count; i++) length = length * 256 + nextByte();
  }

  const contentStart = position;
  let contentEnd = contentStart + length;
  let next = contentEnd;
  let children = NO_CHILDREN;
  if (indefinite) {
    const list: Asn1Node[] = [];
    while (!(position + 1 < end && bytes[position] === 0 && bytes[position + 1] === 0)) {
      const child = readElement(bytes, position, end, depth + 1, budget);
      list.push(child.node);
      position = child.next;
    }
    children = list;
    contentEnd = position;
    next = position + 2;
  } else {
    if (contentEnd > end) throw new Asn1Error('Länge über das Ende hinaus.');
    if (constructed && length > 0) {
      const list: Asn1Node[] = [];
      while (position < contentEnd) {
        const child = readElement(bytes, position, contentEnd, depth + 1, budget);
        list.push(child.node);
        position = child.next;
      }
      children = list;
    }
  }
  const node = new DerElement(
    bytes,
    identifier >> 6,
    tag,
    constructed,
    offset,
    contentStart,
    contentEnd,
    next,
    children,
  );
  return { node, next };
}

/** The child at `index`, which must be there and, when a tag is given, have that tag and class. */
export function derChild(node: Asn1Node, index: number, tag?: number, cls = 0): Asn1Node {
  const child = node.children[index];
  if (!child || (tag !== undefined && (child.tag !== tag || child.cls !== cls))) {
    throw new Asn1Error(UNEXPECTED_STRUCTURE);
  }
  return child;
}

/** Whether this is the context-specific element [number]; nothing is none. */
export function isContextTag(node: Asn1Node | undefined, number: number): node is Asn1Node {
  return node !== undefined && node.cls === 2 && node.tag === number;
}

/** Whether this is the universal element of that tag; nothing is none. */
export function isUniversalTag(node: Asn1Node | undefined, tag: number): node is Asn1Node {
  return node !== undefined && node.cls === 0 && node.tag === tag;
}

/** The value of an OCTET STRING, or of its [n] form. BER may split it into parts, which are joined in order. */
export function octetStringBytes(node: Asn1Node): Uint8Array {
  if (!node.constructed) return node.content;
  const parts: Uint8Array[] = [];
  const collect = (part: Asn1Node) => {
    if (part.constructed) part.children.forEach(collect);
    else parts.push(part.content);
  };
  collect(node);
  return concatBytes(...parts);
}

/** The number an INTEGER holds, taken as not negative and exact up to 2^53. Empty content counts as 0. */
export function integerValue(node: Asn1Node): number {
  let value = 0;
  for (const byte of node.content) value = value * 256 + byte;
  return value;
}

/** The dotted text of an OBJECT IDENTIFIER. */
export function decodeOid(node: Asn1Node): string {
  const arcs: number[] = [];
  let value = 0;
  for (const byte of node.content) {
    value = value * 128 + (byte & 0x7f);
    if (byte & 0x80) continue;
    if (arcs.length > 0) arcs.push(value);
    else if (value < 80) arcs.push(Math.floor(value / 40), value % 40);
    else arcs.push(2, value - 80);
    value = 0;
  }
  return arcs.join('.');
}

/** The text of any string type. */
export function decodeAsn1String(node: Asn1Node): string {
  const { content } = node;
  const unitSize = node.tag === ASN1_TAG.BMP ? 2 : node.tag === ASN1_TAG.UNIVERSAL_STRING ? 4 : 1;
  if (unitSize === 1 && node.tag !== ASN1_TAG.T61) return new TextDecoder('utf-8').decode(content);
  let text = '';
  for (let i = 0; i + unitSize <= content.length; i += unitSize) {
    let unit = 0;
    for (let j = 0; j < unitSize; j++) unit = unit * 256 + content[i + j];
    text += unitSize === 4 ? String.fromCodePoint(unit) : String.fromCharCode(unit);
  }
  return text;
}

const TIME_TAIL = String.raw`(\d\d)(\d\d)(\d\d)(\d\d)(\d\d)?(?:\.\d+)?(?:Z|([+-])(\d\d)(\d\d))?$`;
const SHORT_YEAR_TIME = new RegExp(String.raw`^(\d\d)${TIME_TAIL}`);
const LONG_YEAR_TIME = new RegExp(String.raw`^(\d{4})${TIME_TAIL}`);

/** The moment of a UTCTime or GeneralizedTime. The form of the text counts, not the tag. Without a zone it is UTC. */
export function decodeAsn1Time(node: Asn1Node): Date {
  const text = node.content.length > 64 ? '' : String.fromCharCode(...node.content);
  const match = SHORT_YEAR_TIME.exec(text) ?? LONG_YEAR_TIME.exec(text);
  if (!match) throw new Asn1Error('Ungültige Zeitangabe.');
  const [yearDigits, month, day, hour, minute, second = '0', sign, zoneHours, zoneMinutes] = match.slice(1);
  let year = Number(yearDigits);
  if (yearDigits.length === 2) year += year < 50 ? 2000 : 1900;
  const time = Date.UTC(year, Number(month) - 1, Number(day), Number(hour), Number(minute), Number(second));
  const offset = sign ? (Number(zoneHours) * 60 + Number(zoneMinutes)) * 60_000 : 0;
  return new Date(sign === '-' ? time + offset : time - offset);
}
