/** RSA encryption with PKCS#1 v1.5 padding, which documents for certificates use and the platform doesn't offer. */

import { fromHex, toHex } from '../formats/bytes.ts';
import { ASN1_TAG, Asn1Error, type Asn1Node, derChild, parseDer } from './asn1.ts';

interface RsaPublicKey {
  n: bigint;
  e: bigint;
  /** Bytes of the modulus. */
  size: number;
}

interface RsaPrivateKey extends RsaPublicKey {
  d: bigint;
  p: bigint;
  q: bigint;
  dp: bigint;
  dq: bigint;
  qi: bigint;
}

function toBigInt(bytes: Uint8Array): bigint {
  return BigInt(`0x0${toHex(bytes)}`);
}

function toBytes(value: bigint, size: number): Uint8Array<ArrayBuffer> {
  return fromHex(value.toString(16).padStart(2 * size, '0'));
}

/** Keys of 16,384 bits are the longest in use; made-up longer ones would keep the arithmetic busy for ever. */
const MAX_BYTES = 2048;

function integerAt(node: Asn1Node, index: number): bigint {
  const { content } = derChild(node, index, ASN1_TAG.INTEGER);
  if (content.length > MAX_BYTES + 1) throw new Asn1Error('Zu lang.');
  return toBigInt(content);
}

const byteLength = (value: bigint) => Math.ceil(value.toString(16).length / 2);

/** From the DER of a SubjectPublicKeyInfo. */
export function readRsaPublicKey(spki: Uint8Array): RsaPublicKey {
  const key = parseDer(derChild(parseDer(spki), 1, ASN1_TAG.BIT_STRING).content.subarray(1));
  const n = integerAt(key, 0);
  return { n, e: integerAt(key, 1), size: byteLength(n) };
}

/** From the DER of a PKCS#8 PrivateKeyInfo. */
export function readRsaPrivateKey(pkcs8: Uint8Array): RsaPrivateKey {
  const key = parseDer(derChild(parseDer(pkcs8), 2, ASN1_TAG.OCTET_STRING).content);
  const [n, e, d, p, q, dp, dq, qi] = Array.from({ length: 8 }, (_, i) => integerAt(key, i + 1));
  return { n, e, d, p, q, dp, dq, qi, size: byteLength(n) };
}

export function modPow(base: bigint, exponent: bigint, modulus: bigint): bigint {
  let result = 1n % modulus;
  let square = base % modulus;
  for (let rest = exponent; rest > 0n; rest >>= 1n) {
    if (rest & 1n) result = (result * square) % modulus;
    square = (square * square) % modulus;
  }
  return result;
}

export function rsaPkcs1Encrypt(key: RsaPublicKey, message: Uint8Array): Uint8Array<ArrayBuffer> {
  const separator = key.size - message.length - 1;
  if (separator < 10) throw new Error('Die Nachricht ist für diesen Schlüssel zu lang.');
  const block = new Uint8Array(key.size);
  const padding = block.subarray(2, separator);
  crypto.getRandomValues(padding);
  for (let i = 0; i < padding.length; i++) {
    while (padding[i] === 0) crypto.getRandomValues(padding.subarray(i, i + 1));
  }
  block[1] = 2;
  block.set(message, separator + 1);
  return toBytes(modPow(toBigInt(block), key.e, key.n), key.size);
}

/** Null when the bytes were encrypted for another key. */
export function rsaPkcs1Decrypt(key: RsaPrivateKey, encrypted: Uint8Array): Uint8Array<ArrayBuffer> | null {
  const value = toBigInt(encrypted);
  if (value >= key.n) return null;
  // By the Chinese remainder theorem, which takes a quarter of the time.
  const rest1 = modPow(value, key.dp, key.p);
  const rest2 = modPow(value, key.dq, key.q);
  const difference = (key.qi * (rest1 - rest2)) % key.p;
  const block = toBytes(rest2 + (difference < 0n ? difference + key.p : difference) * key.q, key.size);
  const separator = block.indexOf(0, 2);
  return block[0] === 0 && block[1] === 2 && separator >= 10 ? block.slice(separator + 1) : null;
}
