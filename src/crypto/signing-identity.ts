/** Who signs: a certificate with what makes signatures for it. */

import type { Certificate, CurveName } from './certificate.ts';
import type { HashName } from './digest.ts';
import { OIDS } from './oids.ts';

/** As the platform's cryptography service takes it. */
export type SigningAlgorithm =
  { name: 'RSASSA-PKCS1-v1_5'; hash: HashName } | { name: 'ECDSA'; hash: HashName; namedCurve: CurveName };

interface Signer {
  certificate: Certificate;
  /** The certificates between the signer's and its root, as far as they are known. */
  chain: Certificate[];
  algorithm: SigningAlgorithm;
}

/** From a certificate file. */
export interface FileIdentity extends Signer {
  /** For signing only; the platform doesn't give it out again. */
  key: CryptoKey;
  /** The same key as DER, for opening what was encrypted for the certificate. */
  pkcs8: Uint8Array;
  sign?: undefined;
}

/** With a key that a signing service holds. */
export interface RemoteIdentity extends Signer {
  /** Gives the signature as it goes into a signature container: ECDSA as DER. */
  sign(bytes: Uint8Array, signal?: AbortSignal): Promise<Uint8Array>;
  key?: undefined;
  pkcs8?: undefined;
}

export type SigningIdentity = FileIdentity | RemoteIdentity;

const HASH_BY_CURVE = { 'P-256': 'SHA-256', 'P-384': 'SHA-384', 'P-521': 'SHA-512' } as const;
const ECDSA_OID_BY_CURVE = { 'P-256': OIDS.ecdsaSha256, 'P-384': OIDS.ecdsaSha384, 'P-521': OIDS.ecdsaSha512 };

/** Undefined for a kind of key that the program can't sign with. */
export function signingAlgorithmFor({ key }: Certificate): SigningAlgorithm | undefined {
  if (key.type === 'RSA') return { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };
  return key.type === 'EC' ? { name: 'ECDSA', hash: HASH_BY_CURVE[key.curve], namedCurve: key.curve } : undefined;
}

export function signatureAlgorithmOid(algorithm: SigningAlgorithm): string {
  return algorithm.name === 'ECDSA' ? ECDSA_OID_BY_CURVE[algorithm.namedCurve] : OIDS.sha256WithRsa;
}
