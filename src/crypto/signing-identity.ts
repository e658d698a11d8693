/** Who signs: a certificate with what makes signatures for it. */

import type { Certificate, CurveName } from './certificate.ts';
import type { HashName } from './digest.ts';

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
  sign(bytes: Uint8Array): Promise<Uint8Array>;
  key?: undefined;
  pkcs8?: undefined;
}

export type SigningIdentity = FileIdentity | RemoteIdentity;

export const HASH_BY_CURVE = { 'P-256': 'SHA-256', 'P-384': 'SHA-384', 'P-521': 'SHA-512' } as const;
