/**
 * Reads documents that are encrypted for certificates. Deciphering happens inside the PDF library's parser, which can't
 * wait, so all of it is done in one go: `certificate-encryption.ts` runs it in a worker.
 */

import {
  PDFArray,
  PDFBool,
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFStream,
  PDFString,
  PDFWriter,
} from '@cantoo/pdf-lib';
import { cbc } from '@noble/ciphers/aes.js';
import { md5 } from '@noble/hashes/legacy.js';

import { digestBytes } from '../../crypto/digest.ts';
import { NotForThisCertificateError, openEnvelope } from '../../crypto/envelope.ts';
import type { FileIdentity } from '../../crypto/signing-identity.ts';
import { concatBytes } from '../../formats/bytes.ts';
import '../../pdf/library/repairs.ts';
import type { CertificateLock } from '../../pdf/encryption/protection-record.ts';
import { documentFrom } from '../../pdf/library/copy-document.ts';
import { type CipherSource, parseObjects } from '../../pdf/library/decryption-repairs.ts';

import { NotEncryptedForCertificateError, SEED_BYTES } from './certificate-lock.ts';

export interface PubSecEncryption {
  /** The cipher: AES-256, AES-128, RC4 or none. */
  cfm: 'AESV3' | 'AESV2' | 'V2' | 'None';
  /** Bytes of the file's key. */
  length: number;
  envelopes: Uint8Array[];
  encryptMetadata: boolean;
}

const name = (text: string) => PDFName.of(text);

function readNumber(dict: PDFDict, key: string): number | undefined {
  const value = dict.lookup(name(key));
  return value instanceof PDFNumber ? value.asNumber() : undefined;
}

function readEnvelopes(dict: PDFDict): Uint8Array[] {
  const recipients = dict.lookup(name('Recipients'));
  const entries =
    recipients instanceof PDFArray ? recipients.asArray().map((entry) => dict.context.lookup(entry)) : [recipients];
  return entries
    .filter((entry) => entry instanceof PDFString || entry instanceof PDFHexString)
    .map((entry) => entry.asBytes());
}

/** What a document's Encrypt dictionary says about its encryption for certificates. */
function readPubSecEncryption(encrypt: PDFDict): PubSecEncryption {
  if (encrypt.lookup(name('SubFilter')) === name('adbe.pkcs7.s4')) {
    const length = (readNumber(encrypt, 'Length') ?? 40) / 8;
    return { cfm: 'V2', length, envelopes: readEnvelopes(encrypt), encryptMetadata: true };
  }
  const filters = encrypt.lookup(name('CF'));
  const filterName = encrypt.lookup(name('StmF'));
  const filter = filters instanceof PDFDict && filterName instanceof PDFName ? filters.lookup(filterName) : undefined;
  if (!(filter instanceof PDFDict)) {
    throw new Error('Die Verschlüsselung dieses Dokuments ist unvollständig beschrieben.');
  }
  const method = filter.lookup(name('CFM'));
  const cfm = (['AESV3', 'AESV2', 'V2'] as const).find((known) => method === name(known)) ?? 'None';
  const encryptMetadata = [filter, encrypt]
    .map((dict) => dict.lookup(name('EncryptMetadata')))
    .find((value) => value instanceof PDFBool);
  return {
    cfm,
    length: readNumber(encrypt, 'V') === 5 ? 32 : keyLength(cfm, readNumber(filter, 'Length') ?? 16),
    envelopes: readEnvelopes(filter),
    encryptMetadata: encryptMetadata !== PDFBool.False,
  };
}

/** Some programs write the length in bits, where the standard asks for bytes. */
function keyLength(cfm: PubSecEncryption['cfm'], stated: number): number {
  if (cfm === 'AESV3') return 32;
  if (cfm === 'AESV2') return 16;
  return stated > 32 ? stated / 8 : stated;
}

async function findEncryption(bytes: Uint8Array): Promise<PDFDict | null> {
  const context = await parseObjects(bytes);
  const encrypt = context.lookup(context.trailerInfo.Encrypt);
  return encrypt instanceof PDFDict && encrypt.lookup(name('Filter')) === name('Adobe.PubSec') ? encrypt : null;
}

/** A file that can't be read here needs no certificate: whoever opens it next says what is wrong with it. */
export async function isPubSecDocument(bytes: Uint8Array): Promise<boolean> {
  return (await findEncryption(bytes).catch(() => null)) !== null;
}

export interface DecryptedDocument {
  bytes: Uint8Array;
  /** What saving for the same recipients needs. */
  lock: CertificateLock;
}

async function encryptionOf(bytes: Uint8Array): Promise<PubSecEncryption> {
  const encrypt = await findEncryption(bytes);
  if (!encrypt) throw new Error('Das Dokument ist nicht für Zertifikate verschlüsselt.');
  return readPubSecEncryption(encrypt);
}

/** Reads a file whose secret is known, to look at it as it is. */
export async function readLockedFile(bytes: Uint8Array, { seed }: CertificateLock): Promise<PDFDocument> {
  return documentFrom(await parseObjects(bytes, await createCipher(await encryptionOf(bytes), seed)));
}

export async function decryptDocument(
  bytes: Uint8Array,
  identity: Pick<FileIdentity, 'certificate' | 'pkcs8'>,
): Promise<DecryptedDocument> {
  const encryption = await encryptionOf(bytes);
  const seed = await openSeed(encryption.envelopes, identity);
  const context = await parseObjects(bytes, await createCipher(encryption, seed));
  return { bytes: await writeDecrypted(context), lock: { seed, envelopes: encryption.envelopes } };
}

async function openSeed(
  envelopes: readonly Uint8Array[],
  identity: Pick<FileIdentity, 'certificate' | 'pkcs8'>,
): Promise<Uint8Array> {
  for (const envelope of envelopes) {
    try {
      return (await openEnvelope(envelope, identity)).slice(0, SEED_BYTES);
    } catch (error) {
      if (!(error instanceof NotForThisCertificateError)) throw error;
    }
  }
  throw new NotEncryptedForCertificateError();
}

/** The file's key comes from the secret and from every envelope, so that nobody can add or drop a recipient unseen. */
async function deriveFileKey(
  { cfm, length, envelopes, encryptMetadata }: PubSecEncryption,
  seed: Uint8Array,
): Promise<Uint8Array> {
  const clearMetadata = encryptMetadata ? [] : [Uint8Array.of(0xff, 0xff, 0xff, 0xff)];
  const input = concatBytes(seed, ...envelopes, ...clearMetadata);
  return (await digestBytes(cfm === 'AESV3' ? 'SHA-256' : 'SHA-1', input)).slice(0, length);
}

async function createCipher(encryption: PubSecEncryption, seed: Uint8Array): Promise<CipherSource> {
  const { cfm, encryptMetadata } = encryption;
  const encryptionKey = await deriveFileKey(encryption, seed);
  const { rc4 } = await import('../../crypto/legacy-ciphers.ts');
  return {
    encryptionKey,
    encryptMetadata,
    createCipherTransform(objectNumber, generation) {
      if (cfm === 'None') return { decryptBytes: (bytes) => bytes };
      if (cfm === 'AESV3') return { decryptBytes: (bytes) => decryptAes(encryptionKey, bytes) };
      const key = objectKey(encryptionKey, objectNumber, generation, cfm === 'AESV2');
      return { decryptBytes: (bytes) => (cfm === 'AESV2' ? decryptAes(key, bytes) : rc4(key, bytes)) };
    },
  };
}

/** Older encryptions have a key for each object. */
function objectKey(fileKey: Uint8Array, objectNumber: number, generation: number, isAes: boolean): Uint8Array {
  const numbers = Uint8Array.of(
    objectNumber,
    objectNumber >> 8,
    objectNumber >> 16,
    generation,
    generation >> 8,
    ...(isAes ? [0x73, 0x41, 0x6c, 0x54] : []),
  );
  return md5(concatBytes(fileKey, numbers)).slice(0, Math.min(fileKey.length + 5, 16));
}

/** A value that can't be an encrypted one was left in the clear by the program that wrote it, and stays as it is. */
function decryptAes(key: Uint8Array, bytes: Uint8Array): Uint8Array {
  if (bytes.length < 32 || bytes.length % 16 !== 0) return bytes;
  try {
    return cbc(key, bytes.subarray(0, 16)).decrypt(bytes.subarray(16));
  } catch {
    return bytes;
  }
}

async function writeDecrypted(context: PDFContext): Promise<Uint8Array> {
  const { Encrypt } = context.trailerInfo;
  delete context.trailerInfo.Encrypt;
  let largest = 0;
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    // The parser has taken object streams apart; a second reading would bring back what was changed since.
    if (ref === Encrypt || isFileStructure(object)) context.delete(ref);
    else largest = Math.max(largest, ref.objectNumber);
  }
  context.largestObjectNumber = largest;
  return PDFWriter.forContext(context, Number.POSITIVE_INFINITY).serializeToBuffer();
}

function isFileStructure(object: PDFObject): boolean {
  const type = object instanceof PDFStream && object.dict.get(PDFName.Type);
  return type === name('XRef') || type === name('ObjStm');
}
