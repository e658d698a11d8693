/** What a responder or a revocation list says about one certificate, and what both are read with. */

import { ASN1_TAG, type Asn1Node, decodeOid, derChild } from '../../crypto/asn1.ts';
import type { Certificate } from '../../crypto/certificate.ts';
import { toHex } from '../../formats/bytes.ts';
import type { Signed } from './issuers.ts';

export const REVOCATION_STATUS_TEXTS = { good: 'nicht gesperrt', revoked: 'gesperrt', unknown: 'unbekannt' } as const;

export interface RevocationAnswer {
  status: keyof typeof REVOCATION_STATUS_TEXTS;
  source: 'OCSP' | 'CRL';
  thisUpdate: Date;
  /** Only reported: the answers that keep an old signature checkable have long run out. */
  nextUpdate: Date | undefined;
  revokedAt: Date | undefined;
  /** Who signed the answer. */
  by: string;
}

export class RevocationError extends Error {
  override name = 'RevocationError';
}

export function labelCertificate({ subject }: Certificate, fallback = 'Aussteller'): string {
  return subject.CN ?? subject.O ?? fallback;
}

/** Equal for a serial number with and without its sign byte. */
export function serialKey(serial: Uint8Array): string {
  return toHex(serial.length > 1 && serial[0] === 0 ? serial.subarray(1) : serial);
}

/** The three parts that answers and lists begin with. */
export function readSigned(node: Asn1Node): Signed {
  const algorithm = derChild(node, 1, ASN1_TAG.SEQUENCE);
  return {
    tbs: derChild(node, 0, ASN1_TAG.SEQUENCE).der,
    signatureAlgorithm: decodeOid(derChild(algorithm, 0)),
    signatureParams: algorithm.children[1],
    signatureValue: derChild(node, 2, ASN1_TAG.BIT_STRING).content.subarray(1),
  };
}

export function refuseFuture(thisUpdate: Date): void {
  if (thisUpdate.getTime() > Date.now()) throw new RevocationError('Die Auskunft liegt in der Zukunft.');
}
