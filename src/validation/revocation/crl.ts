/** Reads and checks the revocation lists (CRL, RFC 5280) that a document holds. Nothing is fetched. */

import { ASN1_TAG, type Asn1Node, decodeAsn1Time, derChild, isUniversalTag, parseDer } from '../../crypto/asn1.ts';
import type { Certificate } from '../../crypto/certificate.ts';
import { bytesEqual } from '../../formats/bytes.ts';
import {
  labelCertificate,
  type RevocationAnswer,
  RevocationError,
  readSigned,
  refuseFuture,
  serialKey,
} from './answer.ts';
import { isSignedBy, type Signed } from './issuers.ts';

export interface Crl extends Signed {
  issuerDer: Uint8Array;
  thisUpdate: Date;
  nextUpdate: Date | undefined;
  /** Up to a million, so they stay as they were read. */
  revoked: readonly Asn1Node[];
}

export function parseCrl(der: Uint8Array): Crl {
  const root = parseDer(der);
  const list = derChild(root, 0, ASN1_TAG.SEQUENCE);
  const first = isUniversalTag(list.children[0], ASN1_TAG.INTEGER) ? 1 : 0;
  const optional = list.children.slice(first + 3);
  const hasNext = [ASN1_TAG.UTC_TIME, ASN1_TAG.GENERALIZED_TIME].some((tag) => isUniversalTag(optional[0], tag));
  const revoked = optional[hasNext ? 1 : 0];
  return {
    ...readSigned(root),
    issuerDer: derChild(list, first + 1).der,
    thisUpdate: decodeAsn1Time(derChild(list, first + 2)),
    nextUpdate: hasNext ? decodeAsn1Time(optional[0]) : undefined,
    revoked: isUniversalTag(revoked, ASN1_TAG.SEQUENCE) ? revoked.children : [],
  };
}

export async function checkCrl(crl: Crl, certificate: Certificate, issuer: Certificate): Promise<RevocationAnswer> {
  if (!bytesEqual(crl.issuerDer, issuer.subjectDer)) {
    throw new RevocationError('Die Sperrliste stammt nicht vom Aussteller des Zertifikats.');
  }
  if (!(await isSignedBy(issuer, crl))) throw new RevocationError('Die Signatur der Sperrliste stimmt nicht.');
  const { thisUpdate, nextUpdate } = crl;
  refuseFuture(thisUpdate);
  const [wanted, lastByte] = [serialKey(certificate.serial), certificate.serial.at(-1)];
  const entry = crl.revoked.find((candidate) => {
    const serial = derChild(candidate, 0).content;
    return serial.at(-1) === lastByte && serialKey(serial) === wanted;
  });
  const revokedAt = entry && decodeAsn1Time(derChild(entry, 1));
  return {
    status: entry ? 'revoked' : 'good',
    source: 'CRL',
    thisUpdate,
    nextUpdate,
    revokedAt,
    by: labelCertificate(issuer),
  };
}
