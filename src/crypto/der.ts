/** Writes DER. Every builder returns the finished bytes of one element, and callers nest them. */

import { concatBytes } from '../formats/bytes.ts';
import { ASN1_TAG } from './asn1.ts';

/** The identifier byte and the length of the content that will follow. */
export function derHeader(identifier: number, length: number): Uint8Array<ArrayBuffer> {
  if (length < 0x80) return Uint8Array.of(identifier, length);
  const lengthBytes = bigEndian(length, 256);
  return Uint8Array.of(identifier, 0x80 + lengthBytes.length, ...lengthBytes);
}

/** The digits of a whole number in that base, most significant first; zero has one digit. */
function bigEndian(value: number, base: number): number[] {
  const digits: number[] = [];
  let rest = value;
  do {
    digits.unshift(rest % base);
    rest = Math.floor(rest / base);
  } while (rest > 0);
  return digits;
}

export function derTlv(tag: number, content: Uint8Array, constructed = false): Uint8Array<ArrayBuffer> {
  return concatBytes(derHeader(tag + (constructed ? 0x20 : 0), content.length), content);
}

/** The context-specific element [number]. */
export function derContextTlv(number: number, content: Uint8Array, constructed = true): Uint8Array<ArrayBuffer> {
  return concatBytes(derHeader((constructed ? 0xa0 : 0x80) + number, content.length), content);
}

export function derSequence(...elements: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return derTlv(ASN1_TAG.SEQUENCE, concatBytes(...elements), true);
}

/** A SET in the given order. A SET OF with several elements needs `sortedDerSet`. */
export function derSet(...elements: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return derTlv(ASN1_TAG.SET, concatBytes(...elements), true);
}

/** A SET OF in the order that DER demands: by bytes, the shorter first when one begins the other. */
export function sortedDerSet(elements: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  return derSet(...[...elements].sort(compareBytes));
}

function compareBytes(a: Uint8Array, b: Uint8Array): number {
  const shared = Math.min(a.length, b.length);
  for (let i = 0; i < shared; i++) if (a[i] !== b[i]) return a[i] - b[i];
  return a.length - b.length;
}

export function derOctetString(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  return derTlv(ASN1_TAG.OCTET_STRING, bytes);
}

function derNull(): Uint8Array<ArrayBuffer> {
  return derTlv(ASN1_TAG.NULL, new Uint8Array());
}

/** An INTEGER that is never read as negative, from a whole number or from big-endian bytes. */
export function derInteger(value: number | Uint8Array): Uint8Array<ArrayBuffer> {
  let bytes = typeof value === 'number' ? Uint8Array.from(bigEndian(value, 256)) : value;
  let start = 0;
  while (start < bytes.length - 1 && bytes[start] === 0 && bytes[start + 1] < 0x80) start++;
  bytes = bytes.subarray(start);
  return derTlv(
    ASN1_TAG.INTEGER,
    bytes.length === 0 || bytes[0] >= 0x80 ? concatBytes(Uint8Array.of(0), bytes) : bytes,
  );
}

/** An OBJECT IDENTIFIER from its dotted text. */
export function derOid(oid: string): Uint8Array<ArrayBuffer> {
  const [first, second, ...arcs] = oid.split('.').map(Number);
  const content = [first * 40 + second, ...arcs].flatMap((arc) => {
    const digits = bigEndian(arc, 128);
    return digits.map((digit, i) => (i < digits.length - 1 ? digit + 0x80 : digit));
  });
  return derTlv(ASN1_TAG.OID, Uint8Array.from(content));
}

/** Parameters are NULL unless given; null leaves the field out altogether. */
export function derAlgorithmIdentifier(
  oid: string,
  parameters: Uint8Array | null = derNull(),
): Uint8Array<ArrayBuffer> {
  return parameters ? derSequence(derOid(oid), parameters) : derSequence(derOid(oid));
}
