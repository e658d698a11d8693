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
import { derSet } from '../../crypto/der.ts';
import { digestBytes } from '../../crypto/digest.ts';
import { HASH_NAME_BY_OID } from '../../crypto/hash-oids.ts';
import { CMS_OIDS, OIDS } from '../../crypto/oids.ts';
import { bytesEqual } from '../../formats/bytes.ts';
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

export interface SignedDataInfo {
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
  timestampToken: Uint8Array | null;
  /** The signed attributes name the signer's certificate. */
  signingCertificateAttribute: boolean;
  /** How they name it. */
  certificateDigests: CertificateDigest[];
  /** The content type that the signer vouches for; `contentType` itself isn't signed. */
  signedContentType: string | null;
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
  const signerInfo = derChild(derChild(signedData, position, ASN1_TAG.SET), 0, ASN1_TAG.SEQUENCE);
  return {
    certificates,
    contentType: decodeOid(derChild(content, 0)),
    eContent: enclosed ? octetStringBytes(enclosed) : null,
    signer: findSigner(derChild(signerInfo, 1), certificates),
    ...readSignerInfo(signerInfo),
  };
}

function readCertificateSet(set: Asn1Node): Certificate[] {
  return readableCertificates(
    set.children.filter((node) => isUniversalTag(node, ASN1_TAG.SEQUENCE)).map(({ der }) => der),
  );
}

function findSigner(identifier: Asn1Node, certificates: readonly Certificate[]): Certificate | null {
  const matches = (certificate: Certificate) => {
    if (isContextTag(identifier, 0)) {
      const keyId = readSubjectKeyId(certificate);
      return keyId !== null && bytesEqual(keyId, identifier.content);
    }
    const [issuer, serial] = [derChild(identifier, 0), derChild(identifier, 1, ASN1_TAG.INTEGER)];
    return bytesEqual(issuer.der, certificate.issuerDer) && bytesEqual(serial.content, certificate.serial);
  };
  return certificates.find(matches) ?? null;
}

function readSignerInfo(signerInfo: Asn1Node) {
  const digestAlgorithm = decodeOid(derChild(derChild(signerInfo, 2, ASN1_TAG.SEQUENCE), 0));
  let position = 3;
  const attributes = isContextTag(signerInfo.children[position], 0) ? signerInfo.children[position++] : undefined;
  const algorithm = derChild(signerInfo, position++, ASN1_TAG.SEQUENCE);
  const signature = derChild(signerInfo, position++, ASN1_TAG.OCTET_STRING).content;
  const unsigned = isContextTag(signerInfo.children[position], 1) ? signerInfo.children[position] : undefined;

  const signedValues = readAttributes(attributes);
  const messageDigest = signedValues.get(CMS_OIDS.messageDigest);
  const signingTime = signedValues.get(CMS_OIDS.signingTime);
  const contentType = signedValues.get(CMS_OIDS.contentType);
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
    messageDigest: messageDigest?.content ?? null,
    signingTime: signingTime ? decodeAsn1Time(signingTime) : null,
    signingCertificateAttribute:
      signedValues.has(CMS_OIDS.signingCertificate) || signedValues.has(CMS_OIDS.signingCertificateV2),
    certificateDigests,
    signedContentType: contentType ? decodeOid(contentType) : null,
    timestamped: unsignedValues.has(CMS_OIDS.timeStampToken),
    timestampToken: unsignedValues.get(CMS_OIDS.timeStampToken)?.der ?? null,
  };
}

/** The attribute may list the whole chain, and not every program puts the signer first. */
function readCertificateDigests(attribute: Asn1Node | undefined, usualAlgorithm: string): CertificateDigest[] {
  return (attribute?.children[0]?.children ?? []).map((id) => {
    const named = isUniversalTag(id.children[0], ASN1_TAG.SEQUENCE);
    const algorithm = named ? decodeOid(derChild(derChild(id, 0), 0)) : usualAlgorithm;
    return { algorithm, digest: derChild(id, named ? 1 : 0, ASN1_TAG.OCTET_STRING).content };
  });
}

/** The certificates of a container aren't signed: anybody can put in another one for the same key, under any name. */
async function isNamedSigner({ certificateDigests }: SignedDataInfo, signer: Certificate): Promise<boolean> {
  const known = certificateDigests.filter(({ algorithm }) => HASH_NAME_BY_OID[algorithm]);
  for (const { algorithm, digest } of known) {
    if (bytesEqual(digest, await digestBytes(HASH_NAME_BY_OID[algorithm]!, signer.der))) return true;
  }
  if (known.length < certificateDigests.length) throw new UncheckableError(UNKNOWN_HASH);
  return certificateDigests.length === 0;
}

/** The first value of each attribute. */
function readAttributes(attributes: Asn1Node | undefined): Map<string, Asn1Node | undefined> {
  return new Map(
    attributes?.children.map((attribute) => [decodeOid(derChild(attribute, 0)), attribute.children[1]?.children[0]]),
  );
}

const CHANGED = 'Das Dokument wurde nach dem Signieren verändert.';
const UNKNOWN_HASH = 'Das Hashverfahren der Signatur wird nicht unterstützt.';

export async function verifySignedData(info: SignedDataInfo, signedBytes: Uint8Array): Promise<IntegrityResult> {
  const fail = (reason: string): IntegrityResult => ({ ok: false, reason });
  const hash = HASH_NAME_BY_OID[info.digestAlgorithm];
  if (!hash) return uncheckable(UNKNOWN_HASH);

  let content = signedBytes;
  if (info.eContent) {
    // An old form of PDF signatures, which sign the document's SHA-1 digest in its place.
    if (!bytesEqual(info.eContent, await digestBytes('SHA-1', signedBytes))) return fail(CHANGED);
    content = info.eContent;
  }
  if (info.signedAttrs) {
    const matches = info.messageDigest && bytesEqual(info.messageDigest, await digestBytes(hash, content));
    if (!matches) return fail(CHANGED);
  }
  const { signer } = info;
  if (!signer) return uncheckable('Das Zertifikat des Unterzeichners fehlt in der Signatur.');
  try {
    const { signatureAlgorithm, signatureParams, signature, signedAttrs } = info;
    const fits = await verifySignatureValue(
      signer,
      signatureAlgorithm,
      signatureParams,
      signature,
      signedAttrs ?? content,
      hash,
    );
    return fits && (await isNamedSigner(info, signer))
      ? { ok: true }
      : fail('Die Signatur passt nicht zum Zertifikat des Unterzeichners.');
  } catch (error) {
    return error instanceof UncheckableError
      ? uncheckable(error.message)
      : fail('Die Signatur lässt sich nicht prüfen.');
  }
}
