/** Envelopes (CMS EnvelopedData): content that only the holder of a certificate's private key can read. */

import { bytesEqual, concatBytes } from '../formats/bytes.ts';
import {
  ASN1_TAG,
  type Asn1Node,
  decodeOid,
  derChild,
  isContextTag,
  isUniversalTag,
  octetStringBytes,
  parseDer,
} from './asn1.ts';
import type { Certificate, CurveName } from './certificate.ts';
import {
  derAlgorithmIdentifier,
  derContextTlv,
  derInteger,
  derOctetString,
  derOid,
  derSequence,
  derSet,
  derTlv,
} from './der.ts';
import type { HashName } from './digest.ts';
import { HASH_NAME_BY_OID } from './hash-oids.ts';
import { AES256_WRAP, aesKeyUnwrap, aesKeyWrap, agreeOnSecret, KEY_WRAP_BITS, x963Kdf } from './key-agreement.ts';
import { CMS_OIDS, OIDS } from './oids.ts';
import { aesCbcDecrypt, legacyDecrypt } from './password-based.ts';
import { platformCrypto } from './platform.ts';
import { readRsaPrivateKey, readRsaPublicKey, rsaPkcs1Decrypt, rsaPkcs1Encrypt } from './rsa.ts';
import type { FileIdentity } from './signing-identity.ts';

/**
 * `decryptContent` reads all five ciphers listed here, while `createEnvelope` writes only
 * `aes256`.
 */
const ENVELOPE_OIDS = {
  envelopedData: '1.2.840.113549.1.7.3',
  rsaesOaep: '1.2.840.113549.1.1.7',
  aes128: '2.16.840.1.101.3.4.1.2',
  aes192: '2.16.840.1.101.3.4.1.22',
  aes256: '2.16.840.1.101.3.4.1.42',
  desEde3: '1.2.840.113549.3.7',
  rc2: '1.2.840.113549.3.2',
} as const;

/** The digest of the key derivation by agreement scheme: plain and cofactor agreement, which are one on these curves. */
const ECDH_KDF_HASH: Readonly<Record<string, HashName | undefined>> = {
  '1.3.133.16.840.63.0.2': 'SHA-1',
  '1.3.133.16.840.63.0.3': 'SHA-1',
  '1.3.132.1.11.1': 'SHA-256',
  '1.3.132.1.11.2': 'SHA-384',
  '1.3.132.1.11.3': 'SHA-512',
  '1.3.132.1.14.1': 'SHA-256',
  '1.3.132.1.14.2': 'SHA-384',
  '1.3.132.1.14.3': 'SHA-512',
};

/**
 * The scheme for writing, chosen by the certificate's curve. Each identifier must also be in
 * `ECDH_KDF_HASH` with the same digest, or `openEnvelope` couldn't read what `createEnvelope`
 * writes. Reading takes the scheme from the entry instead, whatever the curve.
 */
const ECDH_SCHEME_BY_CURVE = {
  'P-256': { oid: '1.3.132.1.11.1', hash: 'SHA-256' },
  'P-384': { oid: '1.3.132.1.11.2', hash: 'SHA-384' },
  'P-521': { oid: '1.3.132.1.11.3', hash: 'SHA-512' },
} as const;

/** None of the envelope's recipients is this certificate. */
export class NotForThisCertificateError extends Error {
  override name = 'NotForThisCertificateError';
  constructor() {
    super('Das Dokument ist nicht für dieses Zertifikat verschlüsselt.');
  }
}

/** An entry names a certificate by its issuer and serial number. */
function issuerAndSerial({ issuerDer, serial }: Certificate): Uint8Array {
  // The issuer is already complete DER, while the serial is only the content of an INTEGER and
  // still needs its tag and length.
  return derSequence(issuerDer, derTlv(ASN1_TAG.INTEGER, serial));
}

/**
 * Encrypts the content once with a fresh AES-256 key, then encrypts that key for the certificate:
 * directly with RSA, or with a wrapping key agreed on by ECDH. The result is a DER ContentInfo
 * with a single recipient.
 */
export async function createEnvelope(content: Uint8Array, certificate: Certificate): Promise<Uint8Array> {
  const contentKey = crypto.getRandomValues(new Uint8Array(32));
  const iv = crypto.getRandomValues(new Uint8Array(16));
  const aesKey = await platformCrypto().importKey('raw', contentKey, 'AES-CBC', false, ['encrypt']);
  // The platform adds PKCS#7 padding, so the ciphertext is always longer than the content: 5 bytes
  // become 16, and 16 become 32.
  const encrypted = await platformCrypto().encrypt({ name: 'AES-CBC', iv }, aesKey, new Uint8Array(content));

  const isRsa = certificate.key.type === 'RSA';
  // Every key that isn't RSA goes to `keyAgreementRecipient`, which throws for those that aren't
  // elliptic either.
  const recipient = isRsa
    ? keyTransportRecipient(certificate, contentKey)
    : await keyAgreementRecipient(certificate, contentKey);
  // CMS sets the version by the recipients: 0 when all are key transport entries named by issuer
  // and serial, 2 with a key agreement entry. The ciphertext sits directly under tag [0], which
  // replaces the OCTET STRING tag.
  const envelopedData = derSequence(
    derInteger(isRsa ? 0 : 2),
    derSet(recipient),
    derSequence(
      derOid(CMS_OIDS.data),
      derAlgorithmIdentifier(ENVELOPE_OIDS.aes256, derOctetString(iv)),
      derContextTlv(0, new Uint8Array(encrypted), false),
    ),
  );
  return derSequence(derOid(ENVELOPE_OIDS.envelopedData), derContextTlv(0, envelopedData));
}

/**
 * Builds a key transport entry, a plain SEQUENCE. Its version 0 goes with naming the certificate
 * by issuer and serial number.
 */
function keyTransportRecipient(certificate: Certificate, contentKey: Uint8Array): Uint8Array {
  return derSequence(
    derInteger(0),
    issuerAndSerial(certificate),
    derAlgorithmIdentifier(OIDS.rsaEncryption),
    derOctetString(rsaPkcs1Encrypt(readRsaPublicKey(certificate.spki), contentKey)),
  );
}

/**
 * Makes a key pair for this one envelope, agrees on a secret with the certificate's public key,
 * derives a wrapping key from it and wraps the content key. The new public point travels in the
 * entry, so that the holder can reach the same secret in `agreedKey`.
 */
async function keyAgreementRecipient(certificate: Certificate, contentKey: Uint8Array): Promise<Uint8Array> {
  if (certificate.key.type !== 'EC') {
    throw new Error('Verschlüsseln geht für RSA-Schlüssel und elliptische Schlüssel auf P-256, P-384 oder P-521.');
  }
  const { curve } = certificate.key;
  const scheme = ECDH_SCHEME_BY_CURVE[curve];
  const algorithm = { name: 'ECDH', namedCurve: curve };
  const publicKey = await platformCrypto().importKey('spki', new Uint8Array(certificate.spki), algorithm, false, []);
  // `false` keeps only the private key from being exported; public keys stay exportable, which the
  // next line relies on.
  const ephemeral = await platformCrypto().generateKey(algorithm, false, ['deriveBits']);
  const point = new Uint8Array(await platformCrypto().exportKey('raw', ephemeral.publicKey));
  const secret = await agreeOnSecret(curve, ephemeral.privateKey, publicKey);
  // The null must match the entry below, which carries no keying material: the derivation hashes
  // it when present, so a difference would give the reader another key.
  const wrappingKey = await x963Kdf(scheme.hash, secret, AES256_WRAP, null);

  // A BIT STRING's content begins with the number of unused bits, here 0; `agreedKey` cuts that
  // byte off again.
  const originatorKey = concatBytes(
    derAlgorithmIdentifier(OIDS.ecPublicKey, null),
    derTlv(ASN1_TAG.BIT_STRING, concatBytes(Uint8Array.of(0), point)),
  );
  // Wrapping adds 8 bytes, so the 32-byte content key takes 40.
  const encryptedKey = derOctetString(aesKeyWrap(wrappingKey, contentKey));
  // The outer tag [1] marks a key agreement entry. Inside, [0] holds the originator and [1] in it
  // says that a bare public key follows. The wrapping algorithm is the parameter of the agreement
  // scheme.
  return derContextTlv(
    1,
    concatBytes(
      derInteger(3),
      derContextTlv(0, derContextTlv(1, originatorKey)),
      derAlgorithmIdentifier(scheme.oid, derAlgorithmIdentifier(AES256_WRAP, null)),
      derSequence(derSequence(issuerAndSerial(certificate), encryptedKey)),
    ),
  );
}

interface EnvelopedData {
  recipients: readonly Asn1Node[];
  encryptedContent: Asn1Node;
}

function readEnvelopedData(envelope: Uint8Array): EnvelopedData {
  const contentInfo = parseDer(envelope);
  if (decodeOid(derChild(contentInfo, 0)) !== ENVELOPE_OIDS.envelopedData) {
    throw new Error('Kein verschlüsselter Umschlag (EnvelopedData).');
  }
  const data = derChild(derChild(contentInfo, 1), 0, ASN1_TAG.SEQUENCE);
  // Optional originator information under tag [0] may follow the version and shifts the rest:
  // recipients and content are children 1 and 2 without it, 2 and 3 with it.
  const first = isContextTag(data.children[1], 0) ? 2 : 1;
  return {
    recipients: derChild(data, first, ASN1_TAG.SET).children,
    encryptedContent: derChild(data, first + 1, ASN1_TAG.SEQUENCE),
  };
}

/**
 * The tag tells the kinds of recipient apart. Other kinds, such as those for a password, match
 * neither test and are passed over.
 */
const isKeyTransport = (recipient: Asn1Node) => isUniversalTag(recipient, ASN1_TAG.SEQUENCE);
const isKeyAgreement = (recipient: Asn1Node) => isContextTag(recipient, 1);

/** One entry for each certificate, each with its name at the start and its encrypted key at the end. */
function agreementEntries(recipient: Asn1Node): readonly Asn1Node[] {
  // Counted from the end because optional keying material may come before: the entries are the
  // fourth child without it and the fifth with it.
  return derChild(recipient, recipient.children.length - 1, ASN1_TAG.SEQUENCE).children;
}

/**
 * Bytes as they stand in the envelope: the issuer with its tag and length, the serial without them
 * and with any leading zero.
 */
export interface EnvelopeRecipient {
  issuerDer: Uint8Array;
  serial: Uint8Array;
}

/** The recipients that the envelope names by issuer and serial number: first those with RSA keys, then the others. */
export function envelopeRecipients(envelope: Uint8Array): EnvelopeRecipient[] {
  const { recipients } = readEnvelopedData(envelope);
  const names = [
    ...recipients.filter(isKeyTransport).map((recipient) => recipient.children[1]),
    ...recipients
      .filter(isKeyAgreement)
      .flatMap((recipient) => agreementEntries(recipient).map(({ children }) => children[0])),
  ];
  // A recipient may be named by a key identifier instead, which has a context tag; such names are
  // left out here, though `openEnvelope` still tries their entries.
  return names
    .filter((name) => isUniversalTag(name, ASN1_TAG.SEQUENCE))
    .map((name) => ({ issuerDer: derChild(name, 0).der, serial: derChild(name, 1, ASN1_TAG.INTEGER).content }));
}

/**
 * Lets serial numbers be compared by value: 00 8f and 8f both become 8f. Zero becomes empty,
 * however many bytes it had.
 */
function withoutLeadingZeros(bytes: Uint8Array): Uint8Array {
  const start = bytes.findIndex((byte) => byte !== 0);
  return start < 0 ? new Uint8Array() : bytes.subarray(start);
}

function namesCertificate(name: Asn1Node | undefined, certificate: Certificate): boolean {
  const [issuer, serial] = name?.children ?? [];
  return (
    issuer !== undefined &&
    serial !== undefined &&
    bytesEqual(issuer.der, certificate.issuerDer) &&
    bytesEqual(withoutLeadingZeros(serial.content), withoutLeadingZeros(certificate.serial))
  );
}

/** The entries in the order worth trying: the certificate's own first. */
function ownFirst(entries: readonly Asn1Node[], nameAt: number, certificate: Certificate): Asn1Node[] {
  // Entries that don't name the certificate move back but aren't dropped, since one may name it by
  // key identifier. With the own entry second of three, the order becomes second, first, third.
  const isOwn = (entry: Asn1Node) => namesCertificate(entry.children[nameAt], certificate);
  return [...entries.filter(isOwn), ...entries.filter((entry) => !isOwn(entry))];
}

type KeyHolder = Pick<FileIdentity, 'certificate' | 'pkcs8'>;

/** The content, or `NotForThisCertificateError` when no entry opens with this key. */
export async function openEnvelope(envelope: Uint8Array, identity: KeyHolder): Promise<Uint8Array> {
  const { recipients, encryptedContent } = readEnvelopedData(envelope);
  const { certificate } = identity;
  // The generator works on demand: the next entry is tried only after the previous one has failed.
  // Its `yield` awaits the promise, so `key` is already bytes or null here.
  for await (const key of contentKeys(recipients, identity)) {
    // A key alone proves little, as a wrong one may get through RSA padding by chance; the content
    // must decrypt too. Empty content is still an object and counts as success.
    const content = key && (await decryptContent(encryptedContent, key));
    if (content) return content;
  }
  throw new NotForThisCertificateError();

  async function* contentKeys(entries: readonly Asn1Node[], { pkcs8 }: KeyHolder) {
    if (certificate.key.type === 'RSA') {
      // The name is child 1 of a transport entry. Agreement recipients aren't sorted below,
      // because `agreedKey` sorts the entries inside each one. A key of another type yields
      // nothing, which ends in `NotForThisCertificateError`.
      for (const entry of ownFirst(entries.filter(isKeyTransport), 1, certificate)) yield transportedKey(entry, pkcs8);
    } else if (certificate.key.type === 'EC') {
      for (const entry of entries.filter(isKeyAgreement)) yield agreedKey(entry, certificate.key.curve, identity);
    }
  }
}

/** Null when the entry is meant for another key. */
async function transportedKey(recipient: Asn1Node, pkcs8: Uint8Array): Promise<Uint8Array | null> {
  try {
    const algorithm = derChild(recipient, 2, ASN1_TAG.SEQUENCE);
    const encryptedKey = derChild(recipient, 3, ASN1_TAG.OCTET_STRING).content;
    const oid = decodeOid(derChild(algorithm, 0));
    if (oid === OIDS.rsaEncryption) return rsaPkcs1Decrypt(readRsaPrivateKey(pkcs8), encryptedKey);
    if (oid !== ENVELOPE_OIDS.rsaesOaep) return null;
    // The OAEP digest is an optional parameter under tag [0], and the standard's default is SHA-1.
    // An unknown digest gives null, so that the other entries still get their turn.
    const digest = algorithm.children[1]?.children.find((parameter) => isContextTag(parameter, 0));
    const hash = digest ? HASH_NAME_BY_OID[decodeOid(derChild(derChild(digest, 0), 0))] : 'SHA-1';
    if (!hash) return null;
    const scheme = { name: 'RSA-OAEP', hash };
    const key = await platformCrypto().importKey('pkcs8', new Uint8Array(pkcs8), scheme, false, ['decrypt']);
    return new Uint8Array(await platformCrypto().decrypt(scheme, key, new Uint8Array(encryptedKey)));
  } catch {
    return null;
  }
}

/** Null when no entry is meant for this key. */
async function agreedKey(recipient: Asn1Node, curve: CurveName, identity: KeyHolder): Promise<Uint8Array | null> {
  try {
    const originatorKey = derChild(derChild(recipient, 1, 0, 2), 0, 1, 2);
    const point = derChild(originatorKey, 1, ASN1_TAG.BIT_STRING).content.subarray(1);
    const keyingMaterial = recipient.children.find((child) => isContextTag(child, 1))?.children[0]?.content ?? null;
    // Found by shape, since optional keying material shifts its position: only the algorithm has
    // an object identifier as its first child.
    const scheme = recipient.children.find((child) => isUniversalTag(child.children[0], ASN1_TAG.OID));
    const hash = scheme && ECDH_KDF_HASH[decodeOid(derChild(scheme, 0))];
    const wrapOid = scheme && decodeOid(derChild(derChild(scheme, 1), 0));
    // `x963Kdf` takes the wrapping algorithm's key size for granted, so unknown ones must stop
    // here.
    if (!hash || !wrapOid || !KEY_WRAP_BITS[wrapOid]) return null;

    const algorithm = { name: 'ECDH', namedCurve: curve };
    const pkcs8 = new Uint8Array(identity.pkcs8);
    const privateKey = await platformCrypto().importKey('pkcs8', pkcs8, algorithm, false, ['deriveBits']);
    const publicKey = await platformCrypto().importKey('raw', new Uint8Array(point), algorithm, false, []);
    const secret = await agreeOnSecret(curve, privateKey, publicKey);
    const wrappingKey = await x963Kdf(hash, secret, wrapOid, keyingMaterial);
    // One recipient can hold entries for several certificates of the same agreement. The wrapping
    // key is derived once, and the check built into unwrapping tells which entry is for this key.
    for (const entry of ownFirst(agreementEntries(recipient), 0, identity.certificate)) {
      const key = aesKeyUnwrap(wrappingKey, derChild(entry, 1, ASN1_TAG.OCTET_STRING).content);
      if (key) return key;
    }
  } catch {
    // Another curve, or an entry that nobody can read: the next one may fit.
  }
  return null;
}

/** Null when the key doesn't fit. */
async function decryptContent(encryptedContent: Asn1Node, key: Uint8Array): Promise<Uint8Array | null> {
  const algorithm = derChild(encryptedContent, 1, ASN1_TAG.SEQUENCE);
  const encrypted = octetStringBytes(derChild(encryptedContent, 2, 0, 2));
  const parameters = derChild(algorithm, 1);
  switch (decodeOid(derChild(algorithm, 0))) {
    case ENVELOPE_OIDS.aes128:
    case ENVELOPE_OIDS.aes192:
    case ENVELOPE_OIDS.aes256:
      return aesCbcDecrypt(key, parameters.content, encrypted);
    case ENVELOPE_OIDS.desEde3:
      return legacyDecrypt('3des', key, parameters.content, encrypted);
    case ENVELOPE_OIDS.rc2: {
      // RC2 parameters are either the bare start value or a sequence that ends with it. The
      // effective bits come from the key's length: 5 bytes give 40, 16 give 128.
      const iv = parameters.constructed ? derChild(parameters, parameters.children.length - 1) : parameters;
      return legacyDecrypt('rc2', key, iv.content, encrypted, key.length * 8);
    }
    default:
      // Reached only after an entry has yielded a key. The error leaves `openEnvelope` at once, so
      // the holder isn't told that the document is for someone else.
      throw new Error('Das Verschlüsselungsverfahren dieses Dokuments wird nicht unterstützt.');
  }
}
