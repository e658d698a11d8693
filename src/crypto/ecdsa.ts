/** ECDSA signatures: two numbers side by side for the platform, a DER sequence of them in files. */

import { ASN1_TAG, Asn1Error, derChild, parseDer } from './asn1.ts';
import { derInteger, derSequence } from './der.ts';

export function ecdsaRawToDer(raw: Uint8Array): Uint8Array<ArrayBuffer> {
  const half = raw.length / 2;
  return derSequence(derInteger(raw.subarray(0, half)), derInteger(raw.subarray(half)));
}

/** The first byte doesn't tell: one in 256 pairs of bare numbers begins like a sequence. */
export function isEcdsaDer(signature: Uint8Array): boolean {
  try {
    const { der, children } = parseDer(signature);
    const isPair = children.length === 2 && children.every(({ tag }) => tag === ASN1_TAG.INTEGER);
    return signature[0] === 0x30 && der.length === signature.length && isPair;
  } catch {
    return false;
  }
}

/** `size` is that of one number: 32 bytes for P-256, 48 for P-384, 66 for P-521. */
export function ecdsaDerToRaw(der: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  const sequence = parseDer(der);
  if (sequence.children.length !== 2) throw new Asn1Error('Unerwarteter Aufbau.');
  const raw = new Uint8Array(2 * size);
  for (const index of [0, 1]) {
    let { content } = derChild(sequence, index, ASN1_TAG.INTEGER);
    while (content.length > size && content[0] === 0) content = content.subarray(1);
    // A longer s would spill over into r.
    if (content.length > size) throw new Asn1Error('Zu lang.');
    raw.set(content, (index + 1) * size - content.length);
  }
  return raw;
}
