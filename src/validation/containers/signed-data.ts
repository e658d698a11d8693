/** Reads signature containers (CMS SignedData) and checks whether they fit the signed bytes and the signer's certificate. */

import {
  ASN1_TAG,
  type Asn1Node,
  decodeAsn1Time,
  decodeOid,
  derChild,
  isContextTag,
  isUniversalTag,
  octetStringBytes,
  parseDer,
} from '../../crypto/asn1.ts';
import { type Certificate, readableCertificates, readSubjectKeyId } from '../../crypto/certificate.ts';
import { derSet, sortedDerSet } from '../../crypto/der.ts';
import { digestBytes } from '../../crypto/digest.ts';
import { HASH_NAME_BY_OID } from '../../crypto/hash-oids.ts';
import { parseDistinguishedName } from '../../crypto/names.ts';
import { CMS_OIDS, OIDS } from '../../crypto/oids.ts';
import { bytesEqual, toHex } from '../../formats/bytes.ts';
import { UncheckableError, verifySignatureValue } from './signature-value.ts';

/**
 * Whether bytes, signature and certificate fit together; if not, one German sentence says why. `unchecked` when nothing
 * speaks against the signature, but the program can't check it.
 */
export type IntegrityResult = { ok: true } | { ok: false; reason: string; unchecked?: true };

export const uncheckable = (reason: string) => ({ ok: false, reason, unchecked: true }) as const;

interface CertificateDigest {
  algorithm: string;
  digest: Uint8Array;
}

/** What the container holds for one signer. */
interface SignerRecord {
  /** Those that can be read, in their order. */
  certificates: Certificate[];
  /** Null when the container doesn't hold the signer's certificate. */
  signer: Certificate | null;
  digestAlgorithm: string;
  signatureAlgorithm: string;
  signatureParams: Asn1Node | undefined;
  signature: Uint8Array;
  /** What the signature covers, if not the document itself: the DER of the attributes as a SET. */
  signedAttrs: Uint8Array | null;
  messageDigest: Uint8Array | null;
  signingTime: Date | null;
  /** The content, when it stands in the container. */
  eContent: Uint8Array | null;
  contentType: string;
  timestamped: boolean;
  timestampTokens: Uint8Array[];
  /** The signed attributes name the signer's certificate. */
  signingCertificateAttribute: boolean;
  /** How they name it. */
  certificateDigests: CertificateDigest[];
  /** The content type that the signer vouches for; `contentType` itself isn't signed. */
  signedContentType: string | null;
}

/** The first signer, who is the one that is shown. */
export interface SignedDataInfo extends SignerRecord {
  cosigners: SignerRecord[];
}

export function parseSignedData(der: Uint8Array): SignedDataInfo {
  const contentInfo = parseDer(der);
  if (decodeOid(derChild(contentInfo, 0)) !== CMS_OIDS.signedData) throw new Error('Kein SignedData.');
  const signedData = derChild(derChild(contentInfo, 1), 0, ASN1_TAG.SEQUENCE);
  const content = derChild(signedData, 2, ASN1_TAG.SEQUENCE);
  const enclosed = content.children[1]?.children[0];

  let position = 3;
  let certificates: Certificate[] = [];
  if (isContextTag(signedData.children[position], 0))
    certificates = readCertificateSet(signedData.children[position++]);
  if (isContextTag(signedData.children[position], 1)) position++;
  const signers = derChild(signedData, position, ASN1_TAG.SET);
  const record = (index: number): SignerRecord => {
    const signerInfo = derChild(signers, index, ASN1_TAG.SEQUENCE);
    return {
      certificates,
      contentType: decodeOid(derChild(content, 0)),
      eContent: enclosed ? octetStringBytes(enclosed) : null,
      signer: findSigner(derChild(signerInfo, 1), certificates),
      ...readSignerInfo(signerInfo),
    };
  };
  return { ...record(0), cosigners: signers.children.slice(1).map((_, index) => record(index + 1)) };
}

function readCertificateSet(set: Asn1Node): Certificate[] {
  return readableCertificates(
    set.children.filter((node) => isUniversalTag(node, ASN1_TAG.SEQUENCE)).map(({ der }) => der),
  );
}

function findSigner(identifier: Asn1Node, certificates: readonly Certificate[]): Certificate | null {
  if (isContextTag(identifier, 0)) {
    const hasKeyId = (certificate: Certificate) => {
      const keyId = readSubjectKeyId(certificate);
      return keyId !== null && bytesEqual(keyId, identifier.content);
    };
    return certificates.find(hasKeyId) ?? null;
  }
  const [issuer, serial] = [derChild(identifier, 0), derChild(identifier, 1, ASN1_TAG.INTEGER)];
  const isNamed = (certificate: Certificate) =>
    bytesEqual(issuer.der, certificate.issuerDer) && bytesEqual(serial.content, certificate.serial);
  // Some programs write the issuer's name again, with other string types or in another order.
  const words = (name: object) => JSON.stringify(Object.entries(name).sort());
  const digits = (number: Uint8Array) => toHex(number).replace(/^(00)+/, '');
  const [name, number] = [words(parseDistinguishedName(issuer)), digits(serial.content)];
  const isMeant = (certificate: Certificate) =>
    digits(certificate.serial) === number && words(certificate.issuer) === name;
  return certificates.find(isNamed) ?? certificates.find(isMeant) ?? null;
}

function readSignerInfo(signerInfo: Asn1Node) {
  const digestAlgorithm = decodeOid(derChild(derChild(signerInfo, 2, ASN1_TAG.SEQUENCE), 0));
  let position = 3;
  const attributes = isContextTag(signerInfo.children[position], 0) ? signerInfo.children[position++] : undefined;
  const algorithm = derChild(signerInfo, position++, ASN1_TAG.SEQUENCE);
  const signature = octetStringBytes(derChild(signerInfo, position++, ASN1_TAG.OCTET_STRING));
  const unsigned = isContextTag(signerInfo.children[position], 1) ? signerInfo.children[position] : undefined;

  const signedValues = readAttributes(attributes);
  const messageDigests = signedValues.get(CMS_OIDS.messageDigest) ?? [];
  const [signingTime] = signedValues.get(CMS_OIDS.signingTime) ?? [];
  const [contentType] = signedValues.get(CMS_OIDS.contentType) ?? [];
  const certificateDigests = [
    ...readCertificateDigests(signedValues.get(CMS_OIDS.signingCertificate), OIDS.sha1),
    ...readCertificateDigests(signedValues.get(CMS_OIDS.signingCertificateV2), OIDS.sha256),
  ];
  const unsignedValues = readAttributes(unsigned);
  return {
    digestAlgorithm,
    signatureAlgorithm: decodeOid(derChild(algorithm, 0)),
    signatureParams: algorithm.children[1],
    signature,
    // In the container they are tagged [0], but they are signed as the SET they are.
    signedAttrs: attributes ? derSet(attributes.content) : null,
    // Two would leave open which of them counts.
    messageDigest: messageDigests.length === 1 ? octetStringBytes(messageDigests[0]) : null,
    signingTime: signingTime ? decodeAsn1Time(signingTime) : null,
    signingCertificateAttribute:
      signedValues.has(CMS_OIDS.signingCertificate) || signedValues.has(CMS_OIDS.signingCertificateV2),
    certificateDigests,
    signedContentType: contentType ? decodeOid(contentType) : null,
    timestamped: unsignedValues.has(CMS_OIDS.timeStampToken),
    timestampTokens: (unsignedValues.get(CMS_OIDS.timeStampToken) ?? []).map(({ der }) => der),
  };
}

/** The attribute may list the whole chain, and not every program puts the signer first. */
function readCertificateDigests(values: readonly Asn1Node[] = [], usualAlgorithm: string): CertificateDigest[] {
  return (values[0]?.children[0]?.children ?? []).map((id) => {
    const named = isUniversalTag(id.children[0], ASN1_TAG.SEQUENCE);
    const algorithm = named ? decodeOid(derChild(derChild(id, 0), 0)) : usualAlgorithm;
    return { algorithm, digest: derChild(id, named ? 1 : 0, ASN1_TAG.OCTET_STRING).content };
  });
}

/** The certificates of a container aren't signed: anybody can put in another one for the same key, under any name. */
async function isNamedSigner({ certificateDigests }: SignerRecord, signer: Certificate): Promise<boolean> {
  const known = certificateDigests.filter(({ algorithm }) => HASH_NAME_BY_OID[algorithm]);
  for (const { algorithm, digest } of known) {
    if (bytesEqual(digest, await digestBytes(HASH_NAME_BY_OID[algorithm]!, signer.der))) return true;
  }
  if (known.length < certificateDigests.length) throw new UncheckableError(UNKNOWN_HASH);
  return certificateDigests.length === 0;
}

/** The values of each attribute, which may be listed more than once. */
function readAttributes(attributes: Asn1Node | undefined): Map<string, Asn1Node[]> {
  const values = new Map<string, Asn1Node[]>();
  for (const attribute of attributes?.children ?? []) {
    const oid = decodeOid(derChild(attribute, 0));
    values.set(oid, [...(values.get(oid) ?? []), ...(attribute.children[1]?.children ?? [])]);
  }
  return values;
}

const CHANGED = 'Das Dokument wurde nach dem Signieren verändert.';
const UNKNOWN_HASH = 'Das Hashverfahren der Signatur wird nicht unterstützt.';

/** The first signer's result, unless the signature of another one doesn't fit. */
export async function verifySignedData(info: SignedDataInfo, signedBytes: Uint8Array): Promise<IntegrityResult> {
  const result = await verifySigner(info, signedBytes);
  for (const cosigner of result.ok || result.unchecked ? info.cosigners : []) {
    const other = await verifySigner(cosigner, signedBytes);
    if (!other.ok && !other.unchecked) return other;
  }
  return result;
}

async function verifySigner(info: SignerRecord, signedBytes: Uint8Array): Promise<IntegrityResult> {
  const fail = (reason: string): IntegrityResult => ({ ok: false, reason });
  const hash = HASH_NAME_BY_OID[info.digestAlgorithm];
  if (!hash) return uncheckable(UNKNOWN_HASH);

  let content = signedBytes;
  // Programs may write an empty content for none, or the signed bytes once more.
  if (info.eContent?.length && !bytesEqual(info.eContent, signedBytes)) {
    // An old form of PDF signatures, which sign the document's SHA-1 digest in its place.
    if (!bytesEqual(info.eContent, await digestBytes('SHA-1', signedBytes))) return fail(CHANGED);
    content = info.eContent;
  }
  if (info.signedAttrs) {
    const matches = info.messageDigest && bytesEqual(info.messageDigest, await digestBytes(hash, content));
    if (!matches) return fail(CHANGED);
    if (info.signedContentType !== info.contentType)
      return uncheckable('Die Signatur ist nicht nach der Norm aufgebaut.');
  }
  const { signer } = info;
  if (!signer) return uncheckable('Das Zertifikat des Unterzeichners fehlt in der Signatur.');
  try {
    const { signatureAlgorithm, signatureParams, signature, signedAttrs } = info;
    const fitsTo = (signed: Uint8Array) =>
      verifySignatureValue(signer, signatureAlgorithm, signatureParams, signature, signed, hash);
    // Some programs sign the attributes in the order that DER demands, and write them in another.
    const sorted = () => sortedDerSet(parseDer(signedAttrs!).children.map(({ der }) => der));
    const fits = (await fitsTo(signedAttrs ?? content)) || (signedAttrs !== null && (await fitsTo(sorted())));
    return fits && (await isNamedSigner(info, signer))
      ? { ok: true }
      : fail('Die Signatur passt nicht zum Zertifikat des Unterzeichners.');
  } catch (error) {
    return error instanceof UncheckableError
      ? uncheckable(error.message)
      : fail('Die Signatur lässt sich nicht prüfen.');
  }
}
