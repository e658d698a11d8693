/** The arithmetic by which an elliptic certificate receives a key: agreement, derivation and wrapping (RFC 5753). */

import { aeskw } from '@noble/ciphers/aes.js';
import { concatBytes } from '../formats/bytes.ts';
import type { CurveName } from './certificate.ts';
import { derAlgorithmIdentifier, derContextTlv, derOctetString, derSequence } from './der.ts';
import { digestBytes, type HashName } from './digest.ts';
import { platformCrypto } from './platform.ts';

/** Bits of the wrapping key by wrapping algorithm. */
export const KEY_WRAP_BITS: Readonly<Record<string, number | undefined>> = {
  '2.16.840.1.101.3.4.1.5': 128,
  '2.16.840.1.101.3.4.1.25': 192,
  '2.16.840.1.101.3.4.1.45': 256,
};
export const AES256_WRAP = '2.16.840.1.101.3.4.1.45';

/** P-521 gives whole bytes: asked for 521 bits, the platform clears the last seven and nobody else gets that key. */
const SECRET_BITS = { 'P-256': 256, 'P-384': 384, 'P-521': 528 } as const;

export async function agreeOnSecret(
  curve: CurveName,
  privateKey: CryptoKey,
  publicKey: CryptoKey,
): Promise<Uint8Array<ArrayBuffer>> {
  const algorithm = { name: 'ECDH', namedCurve: curve, public: publicKey };
  return new Uint8Array(await platformCrypto().deriveBits(algorithm, privateKey, SECRET_BITS[curve]));
}

function uint32Bytes(value: number): Uint8Array {
  return Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);
}

/** The wrapping key for a known wrapping algorithm (ANSI X9.63). */
export async function x963Kdf(
  hash: HashName,
  secret: Uint8Array,
  wrapOid: string,
  keyingMaterial: Uint8Array | null,
): Promise<Uint8Array<ArrayBuffer>> {
  const bits = KEY_WRAP_BITS[wrapOid]!;
  const sharedInfo = derSequence(
    derAlgorithmIdentifier(wrapOid, null),
    ...(keyingMaterial ? [derContextTlv(0, derOctetString(keyingMaterial))] : []),
    derContextTlv(2, derOctetString(uint32Bytes(bits))),
  );
  let key = new Uint8Array();
  for (let counter = 1; key.length < bits / 8; counter++) {
    key = concatBytes(key, await digestBytes(hash, concatBytes(secret, uint32Bytes(counter), sharedInfo)));
  }
  return key.slice(0, bits / 8);
}

export function aesKeyWrap(wrappingKey: Uint8Array, key: Uint8Array): Uint8Array {
  return aeskw(wrappingKey).encrypt(key);
}

/** Null when the key was wrapped with another one. */
export function aesKeyUnwrap(wrappingKey: Uint8Array, wrapped: Uint8Array): Uint8Array | null {
  try {
    return aeskw(wrappingKey).decrypt(wrapped);
  } catch {
    return null;
  }
}
