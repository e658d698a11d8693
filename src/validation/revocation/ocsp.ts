/** Reads and checks the answers of responders (OCSP, RFC 6960) that a document holds. Nothing is fetched. */

import {
  ASN1_TAG,
  type Asn1Node,
  decodeAsn1Time,
  decodeOid,
  derChild,
  isContextTag,
  parseDer,
} from '../../crypto/asn1.ts';
import { type Certificate, readableCertificates } from '../../crypto/certificate.ts';
import { digestBytes } from '../../crypto/digest.ts';
import { HASH_NAME_BY_OID } from '../../crypto/hash-oids.ts';
import { OIDS } from '../../crypto/oids.ts';
import { bytesEqual } from '../../formats/bytes.ts';
import {
  labelCertificate,
  type RevocationAnswer,
  RevocationError,
  readSigned,
  refuseFuture,
  serialKey,
} from './answer.ts';
import { isIssuedBy, isSignedBy, type Signed } from './issuers.ts';

const OID_OCSP_BASIC = '1.3.6.1.5.5.7.48.1.1';

const OCSP_STATUS_TEXTS: Record<number, string | undefined> = {
  1: 'die Anfrage sei fehlerhaft',
  2: 'einen internen Fehler',
  3: 'es sei überlastet',
  5: 'eine Signatur der Anfrage zu verlangen',
  6: 'die Anfrage nicht zu kennen',
};

/**
 * The two omitted fields belong to the whole response; `checkOcspResponse` adds them once it knows
 * the signer.
 */
interface SingleResponse extends Omit<RevocationAnswer, 'source' | 'by'> {
  hashAlgorithm: string;
  /** Digests of the issuer's name and key. */
  nameHash: Uint8Array;
  keyHash: Uint8Array;
  serial: Uint8Array;
}

export interface OcspResponse extends Signed {
  certs: Certificate[];
  /**
   * A responder names itself in one of two ways, and `findResponder` tells them apart by whether
   * `name` is there.
   */
  responder: { name: Uint8Array } | { keyHash: Uint8Array };
  producedAt: Date;
  responses: SingleResponse[];
}

function readSingleResponse(node: Asn1Node): SingleResponse {
  const id = derChild(node, 0, ASN1_TAG.SEQUENCE);
  const status = derChild(node, 1);
  // Tag 0 is good, 1 revoked and 2 unknown. Only the revoked form carries a time, as its first
  // child.
  const revokedAt = status.tag === 1 ? status.children[0] : undefined;
  // The first three children are the certificate's id, the status and `thisUpdate`. What follows
  // is optional, so it is found by its tag and not by its position.
  const nextUpdate = node.children.slice(3).find((child) => isContextTag(child, 0));
  return {
    hashAlgorithm: decodeOid(derChild(derChild(id, 0), 0)),
    nameHash: derChild(id, 1).content,
    keyHash: derChild(id, 2).content,
    serial: derChild(id, 3).content,
    status: status.tag === 0 ? 'good' : status.tag === 1 ? 'revoked' : 'unknown',
    revokedAt: revokedAt && decodeAsn1Time(revokedAt),
    thisUpdate: decodeAsn1Time(derChild(node, 2)),
    nextUpdate: nextUpdate && decodeAsn1Time(derChild(nextUpdate, 0)),
  };
}

export function parseOcspResponse(der: Uint8Array): OcspResponse {
  const root = parseDer(der);
  const [status] = derChild(root, 0).content;
  // Must come before the body is read, since an error response has none. Status 3 gives the text
  // about overload; 4 isn't in the table and is shown as "Status 4".
  if (status !== 0)
    throw new RevocationError(`Der OCSP-Dienst meldet ${OCSP_STATUS_TEXTS[status] ?? `Status ${status}`}.`);
  const body = derChild(derChild(root, 1), 0);
  if (decodeOid(derChild(body, 0)) !== OID_OCSP_BASIC) {
    throw new RevocationError('Die OCSP-Antwort hat ein unbekanntes Format.');
  }
  // The actual response is DER packed in an octet string, so it is parsed a second time.
  const basic = parseDer(derChild(body, 1, ASN1_TAG.OCTET_STRING).content);
  const data = derChild(basic, 0);
  // A version, if given, moves the rest by one: responder, time and responses are children 1, 2
  // and 3 with it, and 0, 1 and 2 without.
  const first = isContextTag(data.children[0], 0) ? 1 : 0;
  const responder = derChild(data, first);
  // Certificates are optional and stand behind the data, the algorithm and the signature.
  const certificates = isContextTag(basic.children[3], 0) ? derChild(basic.children[3], 0).children : [];
  return {
    ...readSigned(basic),
    certs: readableCertificates(certificates.map((node) => node.der)),
    responder: responder.tag === 1 ? { name: derChild(responder, 0).der } : { keyHash: derChild(responder, 0).content },
    producedAt: decodeAsn1Time(derChild(data, first + 1)),
    responses: derChild(data, first + 2).children.map(readSingleResponse),
  };
}

/**
 * The first content byte of a bit string counts its unused bits and isn't part of the key. Key
 * hashes in OCSP are taken over the bits alone, so leaving it in would make each comparison fail.
 */
export function readPublicKeyBits({ spki }: Certificate): Uint8Array {
  return derChild(parseDer(spki), 1, ASN1_TAG.BIT_STRING).content.subarray(1);
}

async function isAbout(single: SingleResponse, certificate: Certificate, issuer: Certificate): Promise<boolean> {
  // The response chooses the hash for its two digests. One that isn't in the table gives
  // undefined, and the response then counts as being about another certificate.
  const hash = HASH_NAME_BY_OID[single.hashAlgorithm];
  return (
    hash !== undefined &&
    serialKey(single.serial) === serialKey(certificate.serial) &&
    bytesEqual(single.keyHash, await digestBytes(hash, readPublicKeyBits(issuer))) &&
    bytesEqual(single.nameHash, await digestBytes(hash, certificate.issuerDer))
  );
}

/** The issuer itself, or somebody whom it has named for this work. */
async function findResponder({ responder, certs }: OcspResponse, issuer: Certificate): Promise<Certificate> {
  // This key hash is SHA-1 by the standard, whatever hash the single responses use.
  const isNamed = async (candidate: Certificate) =>
    'name' in responder
      ? bytesEqual(responder.name, candidate.subjectDer)
      : bytesEqual(responder.keyHash, await digestBytes('SHA-1', readPublicKeyBits(candidate)));
  // The issuer may answer with its own key and then needs no certificate in the response.
  if (await isNamed(issuer)) return issuer;
  for (const candidate of certs.toReversed()) {
    // Both conditions are cheaper than the signature check below. Being named isn't enough: the
    // certificate must be meant for signing answers and be issued by the very issuer in question,
    // or any other customer could vouch for Anna's certificate.
    const mayAnswer = candidate.purposes.includes(OIDS.ocspSigning) && (await isNamed(candidate));
    if (mayAnswer && (await isIssuedBy(issuer, candidate))) return candidate;
  }
  throw new RevocationError('Die OCSP-Antwort ist nicht vom Aussteller des Zertifikats signiert.');
}

export async function checkOcspResponse(
  response: OcspResponse,
  certificate: Certificate,
  issuer: Certificate,
): Promise<RevocationAnswer> {
  let found: SingleResponse | undefined;
  for (const single of response.responses) if (await isAbout(single, certificate, issuer)) found = single;
  if (!found) throw new RevocationError('Die OCSP-Antwort gilt einem anderen Zertifikat.');
  const signer = await findResponder(response, issuer);
  // Until here the contents are only claims; they are returned only if the signer's key fits the
  // signature over them.
  if (!(await isSignedBy(signer, response))) throw new RevocationError('Die Signatur der OCSP-Antwort stimmt nicht.');
  const { status, thisUpdate, nextUpdate, revokedAt } = found;
  refuseFuture(thisUpdate);
  // An "unknown" is passed on as it is, and `findAnswer` doesn't accept it as an answer.
  return { status, source: 'OCSP', thisUpdate, nextUpdate, revokedAt, by: labelCertificate(signer) };
}
