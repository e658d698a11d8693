/** What a password protects in certificate files: keys and certificates under PKCS#5 and PKCS#12 schemes, old and new. */

import { cbc } from '@noble/ciphers/aes.js';
import { sha1 } from '@noble/hashes/legacy.js';
import { sha256, sha384, sha512 } from '@noble/hashes/sha2.js';
import { bytesEqual, concatBytes } from '../formats/bytes.ts';
import { ASN1_TAG, type Asn1Node, decodeOid, derChild, integerValue, isUniversalTag, parseDer } from './asn1.ts';
import type { HashName } from './digest.ts';
import { HASH_NAME_BY_OID } from './hash-oids.ts';
import { platformCrypto } from './platform.ts';

export class WrongPasswordError extends Error {
  override name = 'WrongPasswordError';
  constructor() {
    super('Das Kennwort passt nicht zu dieser Zertifikatsdatei.');
  }
}

/** Its message says why the file can't serve. */
export class CertificateFileError extends Error {
  override name = 'CertificateFileError';
}

const UNSUPPORTED = 'Diese Verschlüsselung der Zertifikatsdatei wird nicht unterstützt.';

/** Programs write 600,000 at most. Beyond this limit a made-up file could keep the program busy for hours. */
const MAX_ITERATIONS = 5_000_000;

const PBES2 = '1.2.840.113549.1.5.13';
const PBKDF2 = '1.2.840.113549.1.5.12';

const PBKDF2_PRF_HASH: Readonly<Record<string, HashName | undefined>> = {
  '1.2.840.113549.2.7': 'SHA-1',
  '1.2.840.113549.2.9': 'SHA-256',
  '1.2.840.113549.2.10': 'SHA-384',
  '1.2.840.113549.2.11': 'SHA-512',
};

type Decrypt = (key: Uint8Array, iv: Uint8Array, data: Uint8Array) => Promise<Uint8Array | null>;

interface CipherScheme {
  keyBytes: number;
  decrypt: Decrypt;
}

/** Null when the padding doesn't fit, as after a wrong key. Also for 192-bit keys, which browsers refuse. */
export async function aesCbcDecrypt(key: Uint8Array, iv: Uint8Array, data: Uint8Array): Promise<Uint8Array | null> {
  try {
    return cbc(key, iv).decrypt(data);
  } catch {
    return null;
  }
}

/** Null when the padding doesn't fit, as after a wrong key. */
export async function legacyDecrypt(
  kind: '3des' | 'rc2',
  key: Uint8Array,
  iv: Uint8Array,
  data: Uint8Array,
  effectiveBits = 128,
): Promise<Uint8Array | null> {
  const { rc2CbcDecrypt, tripleDesCbcDecrypt } = await import('./legacy-ciphers.ts');
  return kind === '3des' ? tripleDesCbcDecrypt(key, iv, data) : rc2CbcDecrypt(key, iv, data, effectiveBits);
}

const tripleDes: Decrypt = (key, iv, data) => legacyDecrypt('3des', key, iv, data);

const PBES2_CIPHERS: Readonly<Record<string, CipherScheme | undefined>> = {
  '2.16.840.1.101.3.4.1.2': { keyBytes: 16, decrypt: aesCbcDecrypt },
  '2.16.840.1.101.3.4.1.22': { keyBytes: 24, decrypt: aesCbcDecrypt },
  '2.16.840.1.101.3.4.1.42': { keyBytes: 32, decrypt: aesCbcDecrypt },
  '1.2.840.113549.3.7': { keyBytes: 24, decrypt: tripleDes },
};

const PKCS12_CIPHERS: Readonly<Record<string, CipherScheme | undefined>> = {
  '1.2.840.113549.1.12.1.3': { keyBytes: 24, decrypt: tripleDes },
  '1.2.840.113549.1.12.1.4': {
    keyBytes: 16,
    decrypt: (key, iv, data) => tripleDes(concatBytes(key, key.subarray(0, 8)), iv, data),
  },
  '1.2.840.113549.1.12.1.5': { keyBytes: 16, decrypt: (key, iv, data) => legacyDecrypt('rc2', key, iv, data, 128) },
  '1.2.840.113549.1.12.1.6': { keyBytes: 5, decrypt: (key, iv, data) => legacyDecrypt('rc2', key, iv, data, 40) },
};

/** Two big-endian bytes per UTF-16 unit. */
function utf16Bytes(text: string): Uint8Array {
  return Uint8Array.from({ length: 2 * text.length }, (_, i) => text.charCodeAt(i >> 1) >> (i & 1 ? 0 : 8));
}

/** PKCS#12 ends the password with two zero bytes; for the empty one some programs take no bytes at all. */
function pkcs12Passwords(password: string): Uint8Array[] {
  const terminated = concatBytes(utf16Bytes(password), new Uint8Array(2));
  return password ? [terminated] : [terminated, new Uint8Array()];
}

function readIterations(node: Asn1Node): number {
  const iterations = integerValue(node);
  if (iterations > MAX_ITERATIONS) throw new CertificateFileError(UNSUPPORTED);
  return iterations;
}

/** Decrypts a key or a list of certificates. */
export async function decryptProtectedData(
  algorithm: Asn1Node,
  encrypted: Uint8Array,
  password: string,
): Promise<Uint8Array> {
  const oid = decodeOid(derChild(algorithm, 0, ASN1_TAG.OID));
  const parameters = derChild(algorithm, 1);
  const attempts = oid === PBES2 ? pbes2Attempts(parameters, password) : pkcs12Attempts(oid, parameters, password);
  for await (const { cipher, key, iv } of attempts) {
    const plain = await cipher.decrypt(key, iv, encrypted);
    // One wrong key in 256 ends in a fitting padding by chance, but never in the structure that must be there.
    if (plain && isSequence(plain)) return plain;
  }
  throw new WrongPasswordError();
}

function isSequence(bytes: Uint8Array): boolean {
  try {
    return isUniversalTag(parseDer(bytes), ASN1_TAG.SEQUENCE);
  } catch {
    return false;
  }
}

interface Attempt {
  cipher: CipherScheme;
  key: Uint8Array;
  iv: Uint8Array;
}

async function* pbes2Attempts(parameters: Asn1Node, password: string): AsyncGenerator<Attempt> {
  const derivation = derChild(parameters, 0, ASN1_TAG.SEQUENCE);
  const scheme = derChild(parameters, 1, ASN1_TAG.SEQUENCE);
  if (decodeOid(derChild(derivation, 0)) !== PBKDF2) throw new CertificateFileError(UNSUPPORTED);
  const derivationParameters = derChild(derivation, 1, ASN1_TAG.SEQUENCE);
  const prf = derivationParameters.children.find((child) => isUniversalTag(child, ASN1_TAG.SEQUENCE));
  const hash = prf ? PBKDF2_PRF_HASH[decodeOid(derChild(prf, 0))] : 'SHA-1';
  const cipher = PBES2_CIPHERS[decodeOid(derChild(scheme, 0))];
  if (!hash || !cipher) throw new CertificateFileError(UNSUPPORTED);

  const salt = new Uint8Array(derChild(derivationParameters, 0, ASN1_TAG.OCTET_STRING).content);
  const iterations = readIterations(derChild(derivationParameters, 1, ASN1_TAG.INTEGER));
  const iv = derChild(scheme, 1, ASN1_TAG.OCTET_STRING).content;
  // The standard asks for UTF-8, but some programs take the UTF-16 form of the older schemes.
  for (const form of [new TextEncoder().encode(password), utf16Bytes(password)]) {
    const secret = await platformCrypto().importKey('raw', new Uint8Array(form), 'PBKDF2', false, ['deriveBits']);
    const derivation = { name: 'PBKDF2', hash, salt, iterations };
    yield {
      cipher,
      key: new Uint8Array(await platformCrypto().deriveBits(derivation, secret, cipher.keyBytes * 8)),
      iv,
    };
  }
}

async function* pkcs12Attempts(oid: string, parameters: Asn1Node, password: string): AsyncGenerator<Attempt> {
  const cipher = PKCS12_CIPHERS[oid];
  if (!cipher) throw new CertificateFileError(UNSUPPORTED);
  const salt = derChild(parameters, 0, ASN1_TAG.OCTET_STRING).content;
  const iterations = readIterations(derChild(parameters, 1, ASN1_TAG.INTEGER));
  for (const form of pkcs12Passwords(password)) {
    yield {
      cipher,
      key: await pkcs12DeriveKey(form, salt, 1, iterations, cipher.keyBytes, 'SHA-1'),
      iv: await pkcs12DeriveKey(form, salt, 2, iterations, 8, 'SHA-1'),
    };
  }
}

/** Checks that the file is whole and the password right. A digest we don't know leaves both open. */
export async function verifyPkcs12Mac(macData: Asn1Node, authenticated: Uint8Array, password: string): Promise<void> {
  const digestInfo = derChild(macData, 0, ASN1_TAG.SEQUENCE);
  const hash = HASH_NAME_BY_OID[decodeOid(derChild(derChild(digestInfo, 0), 0))];
  if (!hash) return;
  const stored = derChild(digestInfo, 1, ASN1_TAG.OCTET_STRING).content;
  if (stored.length !== DIGESTS[hash].digest.outputLen) throw new WrongPasswordError();
  const salt = derChild(macData, 1, ASN1_TAG.OCTET_STRING).content;
  const iterations = macData.children[2] ? readIterations(macData.children[2]) : 1;
  for (const form of pkcs12Passwords(password)) {
    const secret = await pkcs12DeriveKey(form, salt, 3, iterations, stored.length, hash);
    const key = await platformCrypto().importKey('raw', secret, { name: 'HMAC', hash }, false, ['sign']);
    const mac = await platformCrypto().sign('HMAC', key, new Uint8Array(authenticated));
    if (bytesEqual(new Uint8Array(mac), stored)) return;
  }
  throw new WrongPasswordError();
}

/** Not the platform's digests: tens of thousands of tiny ones in a row take it seconds. */
const DIGESTS = {
  'SHA-1': { digest: sha1, blockSize: 64 },
  'SHA-256': { digest: sha256, blockSize: 64 },
  'SHA-384': { digest: sha384, blockSize: 128 },
  'SHA-512': { digest: sha512, blockSize: 128 },
} as const;

/** Some 30 milliseconds of work, after which the interface gets its turn. */
const ROUNDS_AT_A_TIME = 50_000;

/** The key derivation of PKCS#12 (RFC 7292, appendix B.2). Purpose 1 gives a key, 2 an IV and 3 a key for the MAC. */
export async function pkcs12DeriveKey(
  password: Uint8Array,
  salt: Uint8Array,
  purpose: 1 | 2 | 3,
  iterations: number,
  length: number,
  hash: HashName,
): Promise<Uint8Array<ArrayBuffer>> {
  const { digest, blockSize } = DIGESTS[hash];
  const diversifier = new Uint8Array(blockSize).fill(purpose);
  const input = concatBytes(fillBlocks(salt, blockSize), fillBlocks(password, blockSize));
  const output = new Uint8Array(length);
  for (let filled = 0; filled < length; ) {
    let block: Uint8Array = digest(concatBytes(diversifier, input));
    for (let round = 1; round < iterations; round++) {
      block = digest(block);
      if (round % ROUNDS_AT_A_TIME === 0) await new Promise((resolve) => setTimeout(resolve));
    }
    output.set(block.subarray(0, length - filled), filled);
    filled += block.length;
    for (let start = 0; start < input.length; start += blockSize) {
      // Adds the repeated block and one to this piece, as big-endian numbers.
      let carry = 1;
      for (let i = blockSize - 1; i >= 0; i--) {
        carry += input[start + i] + block[i % block.length];
        input[start + i] = carry;
        carry >>= 8;
      }
    }
  }
  return output;
}

/** Repeats the bytes up to a whole number of blocks. */
function fillBlocks(bytes: Uint8Array, blockSize: number): Uint8Array {
  const length = Math.ceil(bytes.length / blockSize) * blockSize;
  return Uint8Array.from({ length }, (_, i) => bytes[i % bytes.length]);
}
