/** Who issued a certificate. A fitting name says nothing: the signature must fit, and the issuer must be an authority. */

import type { Asn1Node } from '../../crypto/asn1.ts';
import type { Certificate } from '../../crypto/certificate.ts';
import { bytesEqual } from '../../formats/bytes.ts';
import { verifySignatureValue } from '../containers/signature-value.ts';

/** A certificate, an answer of a responder or a revocation list. */
export interface Signed {
  tbs: Uint8Array;
  signatureAlgorithm: string;
  signatureParams: Asn1Node | undefined;
  signatureValue: Uint8Array;
}

export function isSignedBy(signer: Certificate, signed: Signed): Promise<boolean> {
  const { signatureAlgorithm, signatureParams, signatureValue, tbs } = signed;
  return verifySignatureValue(signer, signatureAlgorithm, signatureParams, signatureValue, tbs).catch(() => false);
}

/** `isAuthority` is given for a certificate that the trusted list vouches for; old ones don't say so themselves. */
export async function isIssuedBy(
  candidate: Certificate,
  certificate: Certificate,
  isAuthority = candidate.isCa,
): Promise<boolean> {
  return isAuthority && bytesEqual(candidate.subjectDer, certificate.issuerDer) && isSignedBy(candidate, certificate);
}

export async function findIssuer(
  certificate: Certificate,
  pool: readonly Certificate[],
  isListed: (candidate: Certificate) => boolean = () => false,
): Promise<Certificate | undefined> {
  for (const candidate of pool) {
    if (!bytesEqual(candidate.subjectDer, certificate.issuerDer) || bytesEqual(candidate.der, certificate.der))
      continue;
    if (await isIssuedBy(candidate, certificate, candidate.isCa || isListed(candidate))) return candidate;
  }
  return undefined;
}
