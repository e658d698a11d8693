/** The object identifiers that name digests in signatures. */

import type { HashName } from './digest.ts';
import { OIDS } from './oids.ts';

export const HASH_OID_BY_NAME: Readonly<Record<HashName, string>> = {
  'SHA-1': OIDS.sha1,
  'SHA-256': OIDS.sha256,
  'SHA-384': OIDS.sha384,
  'SHA-512': OIDS.sha512,
};

export const HASH_NAME_BY_OID: Readonly<Record<string, HashName | undefined>> = {
  [OIDS.sha1]: 'SHA-1',
  [OIDS.sha256]: 'SHA-256',
  [OIDS.sha384]: 'SHA-384',
  [OIDS.sha512]: 'SHA-512',
};

/** The digest that a signature algorithm names. Plain "rsaEncryption" names none and is missing here. */
export const SIGNATURE_HASH_BY_OID: Readonly<Record<string, HashName | undefined>> = {
  [OIDS.sha1WithRsa]: 'SHA-1',
  [OIDS.sha256WithRsa]: 'SHA-256',
  [OIDS.sha384WithRsa]: 'SHA-384',
  [OIDS.sha512WithRsa]: 'SHA-512',
  [OIDS.ecdsaSha1]: 'SHA-1',
  [OIDS.ecdsaSha256]: 'SHA-256',
  [OIDS.ecdsaSha384]: 'SHA-384',
  [OIDS.ecdsaSha512]: 'SHA-512',
};
