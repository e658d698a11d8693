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
} from '../crypto/asn1.ts';
import { type Certificate, parseCertificate, readSubjectKeyId } from '../crypto/certificate.ts';
import { derSet } from '../crypto/der.ts';
import { digestBytes, HASH_NAME_BY_OID } from '../crypto/digest.ts';
import { CMS_OIDS } from '../crypto/oids.ts';
import { bytesEqual } from '../formats/bytes.ts';
import { verifySignatureValue } from './signature-value.ts';

/** Whether bytes, signature and certificate fit together; if not, one German sentence says why. */
export type IntegrityResult = { ok: true } | { ok: false; reason: string };

/**
 * The plain result of parsing: nothing in it has been verified. `verifySignedData` takes it
 * together with the signed bytes and does the checking.
 */
export interface SignedDataInfo {
  /** Those that can be read, in their order. */
  certificates: Certificate[];
  /** Null when the container doesn't hold the signer's certificate. */
  signer: Certificate | null;
  /**
   * This and `signatureAlgorithm` are OIDs in text form; the digest's is turned into a hash name
   * at verification, where an unknown one is refused.
   */
  digestAlgorithm: string;
  signatureAlgorithm: string;
  signatureParams: Asn1Node | undefined;
  signature: Uint8Array;
  /** What the signature covers, if not the document itself: the DER of the attributes as a SET. */
  signedAttrs: Uint8Array | null;
  /**
   * Taken from the signed attributes. Null is allowed when parsing, but if there are signed
   * attributes, verification fails without it.
   */
  messageDigest: Uint8Array | null;
  signingTime: Date | null;
  /** The content, when it stands in the container. */
  eContent: Uint8Array | null;
  contentType: string;
  /**
   * True as soon as the unsigned attribute is present. If that attribute holds no value,
   * `timestampToken` is null all the same, so test the token before using it.
   */
  timestamped: boolean;
  timestampToken: Uint8Array | null;
  /** The signed attributes name the signer's certificate. */
  signingCertificateAttribute: boolean;
}

/**
 * Walks the fixed order of CMS fields and throws when a required one is missing or has the wrong
 * tag. Callers must be ready for an exception, unlike with `verifySignedData`, which reports
 * ordinary mismatches as results.
 */
export function parseSignedData(der: Uint8Array): SignedDataInfo {
  const contentInfo = parseDer(der);
  if (decodeOid(derChild(contentInfo, 0)) !== CMS_OIDS.signedData) throw new Error('Kein SignedData.');
  const signedData = derChild(derChild(contentInfo, 1), 0, ASN1_TAG.SEQUENCE);
  const content = derChild(signedData, 2, ASN1_TAG.SEQUENCE);
  // The content is optional. In the usual detached form the second child is missing, and the
  // optional chaining turns that into undefined and later a null `eContent`.
  const enclosed = content.children[1]?.children[0];

  // Version, digest algorithms and content occupy 0 to 2. Certificates [0] and revocation lists
  // [1] are optional, so the signer infos stand at 3 without them and at 5 with both; the position
  // advances just past what is there.
  let position = 3;
  let certificates: Certificate[] = [];
  if (isContextTag(signedData.children[position], 0))
    certificates = readCertificateSet(signedData.children[position++]);
  if (isContextTag(signedData.children[position], 1)) position++;
  // Takes the first signer info; further signers in the same container aren't read.
  const signerInfo = derChild(derChild(signedData, position, ASN1_TAG.SET), 0, ASN1_TAG.SEQUENCE);
  return {
    certificates,
    contentType: decodeOid(derChild(content, 0)),
    eContent: enclosed ? octetStringBytes(enclosed) : null,
    signer: findSigner(derChild(signerInfo, 1), certificates),
    ...readSignerInfo(signerInfo),
  };
}

/**
 * A certificate that can't be parsed, or an entry in another form than a plain SEQUENCE, is passed
 * over, so that one odd entry doesn't cost the others.
 */
function readCertificateSet(set: Asn1Node): Certificate[] {
  return set.children.flatMap((node) => {
    if (!isUniversalTag(node, ASN1_TAG.SEQUENCE)) return [];
    try {
      return [parseCertificate(node.der)];
    } catch {
      return [];
    }
  });
}

function findSigner(identifier: Asn1Node, certificates: readonly Certificate[]): Certificate | null {
  const matches = (certificate: Certificate) => {
    // A signer is named either by key identifier, tagged [0], or by issuer and serial number. The
    // tag replaces the inner one, so `content` is the bare identifier and can be compared
    // directly.
    if (isContextTag(identifier, 0)) {
      const keyId = readSubjectKeyId(certificate);
      return keyId !== null && bytesEqual(keyId, identifier.content);
    }
    const [issuer, serial] = [derChild(identifier, 0), derChild(identifier, 1, ASN1_TAG.INTEGER)];
    // Issuers are compared by their encoded bytes, so the same name in another string encoding
    // doesn't match.
    return bytesEqual(issuer.der, certificate.issuerDer) && bytesEqual(serial.content, certificate.serial);
  };
  return certificates.find(matches) ?? null;
}

function readSignerInfo(signerInfo: Asn1Node) {
  const digestAlgorithm = decodeOid(derChild(derChild(signerInfo, 2, ASN1_TAG.SEQUENCE), 0));
  // As above, optional fields shift the rest: with signed attributes the algorithm is at 4, the
  // signature at 5 and the unsigned attributes at 6; without them, at 3, 4 and 5.
  let position = 3;
  const attributes = isContextTag(signerInfo.children[position], 0) ? signerInfo.children[position++] : undefined;
  const algorithm = derChild(signerInfo, position++, ASN1_TAG.SEQUENCE);
  const signature = derChild(signerInfo, position++, ASN1_TAG.OCTET_STRING).content;
  const unsigned = isContextTag(signerInfo.children[position], 1) ? signerInfo.children[position] : undefined;

  const signedValues = readAttributes(attributes);
  const messageDigest = signedValues.get(CMS_OIDS.messageDigest);
  const signingTime = signedValues.get(CMS_OIDS.signingTime);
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
    timestamped: unsignedValues.has(CMS_OIDS.timeStampToken),
    timestampToken: unsignedValues.get(CMS_OIDS.timeStampToken)?.der ?? null,
  };
}

/** The first value of each attribute. */
function readAttributes(attributes: Asn1Node | undefined): Map<string, Asn1Node | undefined> {
  // An attribute is an OID followed by a SET of values. One with an empty SET maps to undefined
  // but still answers `has` with true. If an OID occurs twice, the later attribute wins.
  return new Map(
    attributes?.children.map((attribute) => [decodeOid(derChild(attribute, 0)), attribute.children[1]?.children[0]]),
  );
}

const CHANGED = 'Das Dokument wurde nach dem Signieren verändert.';

/**
 * Checks run from the content outwards to the key. Changed bytes are therefore reported as such
 * even if the key type isn't supported.
 */
export async function verifySignedData(info: SignedDataInfo, signedBytes: Uint8Array): Promise<IntegrityResult> {
  const fail = (reason: string): IntegrityResult => ({ ok: false, reason });
  const hash = HASH_NAME_BY_OID[info.digestAlgorithm];
  if (!hash) return fail('Das Hashverfahren der Signatur wird nicht unterstützt.');
  const { signer } = info;
  if (!signer) return fail('Das Zertifikat des Unterzeichners fehlt in der Signatur.');

  let content = signedBytes;
  if (info.eContent) {
    // An old form of PDF signatures, which sign the document's SHA-1 digest in its place.
    if (!bytesEqual(info.eContent, await digestBytes('SHA-1', signedBytes))) return fail(CHANGED);
    // From here the embedded digest takes the document's place: the message digest, or the
    // signature itself if there are no attributes, is checked against these bytes.
    content = info.eContent;
  }
  if (info.signedAttrs) {
    // With signed attributes the signature covers them and not the content. This comparison is the
    // sole link to the document; without it, a valid signature would be accepted over any bytes.
    const matches = info.messageDigest && bytesEqual(info.messageDigest, await digestBytes(hash, content));
    if (!matches) return fail(CHANGED);
  }
  if (signer.key.type === 'other') return fail('Die Schlüsselart des Unterzeichners wird nicht unterstützt.');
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
    // A value that doesn't fit and a check that throws get different sentences, so the reader can
    // tell a mismatch from a signature that couldn't be processed.
    return fits ? { ok: true } : fail('Die Signatur passt nicht zum Zertifikat des Unterzeichners.');
  } catch {
    return fail('Die Signatur lässt sich nicht prüfen.');
  }
}
