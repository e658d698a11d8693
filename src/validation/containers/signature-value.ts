/** Checks a signature value against a certificate's public key. Trust in the certificate is judged elsewhere. */

import {
  ASN1_TAG,
  type Asn1Node,
  decodeOid,
  derChild,
  integerValue,
  isContextTag,
  parseDer,
} from '../../crypto/asn1.ts';
import type { Certificate } from '../../crypto/certificate.ts';
import { derAlgorithmIdentifier, derSequence } from '../../crypto/der.ts';
import type { HashName } from '../../crypto/digest.ts';
import { ecdsaDerToRaw } from '../../crypto/ecdsa.ts';
import { HASH_NAME_BY_OID, SIGNATURE_HASH_BY_OID } from '../../crypto/hash-oids.ts';
import { OIDS } from '../../crypto/oids.ts';
import { platformCrypto } from '../../crypto/platform.ts';

const NUMBER_SIZE = { 'P-256': 32, 'P-384': 48, 'P-521': 66 } as const;

/** Says why a signature can't be checked here, which tells nothing about the signature. */
export class UncheckableError extends Error {
  override name = 'UncheckableError';
}

const UNKNOWN_ALGORITHM = 'Das Signaturverfahren wird nicht unterstützt.';

/** The families of signature algorithms, with the bare key identifiers that some programs write in their place. */
const ALGORITHM_FAMILIES = {
  RSA: /^1\.2\.840\.113549\.1\.1\.(1|5|10|11|12|13)$|^1\.3\.14\.3\.2\.29$/,
  EC: /^1\.2\.840\.10045\.(2\.1|4\.1|4\.3\.[234])$/,
};

const isPssKey = ({ spki }: Certificate) => decodeOid(derChild(derChild(parseDer(spki), 0), 0)) === OIDS.rsassaPss;

/** The public key as the platform takes it, which doesn't know keys that are marked for RSASSA-PSS alone. */
function verificationKey(certificate: Certificate): Uint8Array<ArrayBuffer> {
  const { spki } = certificate;
  return isPssKey(certificate)
    ? derSequence(derAlgorithmIdentifier(OIDS.rsaEncryption), derChild(parseDer(spki), 1, ASN1_TAG.BIT_STRING).der)
    : new Uint8Array(spki);
}

/** Without parameters the standard means SHA-1 with a salt of 20 bytes. */
function pssScheme(parameters: Asn1Node | undefined) {
  const field = (number: number) => parameters?.children.find((child) => isContextTag(child, number))?.children[0];
  const hashOf = (algorithm: Asn1Node | undefined) =>
    algorithm ? HASH_NAME_BY_OID[decodeOid(derChild(algorithm, 0))] : 'SHA-1';
  const hash = hashOf(field(0));
  if (!hash) throw new UncheckableError('Das Hashverfahren der Signatur wird nicht unterstützt.');
  const saltLength = field(2);
  return {
    hash,
    saltLength: saltLength ? integerValue(saltLength) : 20,
    /** The platform takes the same digest for the mask. */
    ownMask: hashOf(field(1)?.children[1]) !== hash,
  };
}

async function importKey(certificate: Certificate, scheme: object): Promise<CryptoKey> {
  const platform = platformCrypto();
  try {
    const key = verificationKey(certificate);
    return await platform.importKey('spki', key, scheme as RsaHashedImportParams, false, ['verify']);
  } catch {
    throw new UncheckableError('Der Schlüssel des Unterzeichners lässt sich nicht verwenden.');
  }
}

/**
 * `hash` counts when the algorithm names none. Fails with `UncheckableError` for what the platform or the program can't
 * check, with another error for a value of the wrong form.
 */
export async function verifySignatureValue(
  certificate: Certificate,
  algorithmOid: string,
  parameters: Asn1Node | undefined,
  signature: Uint8Array,
  signedData: Uint8Array,
  hash: HashName = 'SHA-256',
): Promise<boolean> {
  if (!crypto.subtle)
    throw new UncheckableError('Der Browser prüft Signaturen nur über eine sichere Verbindung (HTTPS).');
  const { key } = certificate;
  if (key.type === 'other') {
    throw new UncheckableError('Die Schlüsselart des Unterzeichners wird nicht unterstützt.');
  }
  if (!ALGORITHM_FAMILIES[key.type].test(algorithmOid)) {
    if (Object.values(ALGORITHM_FAMILIES).some((family) => family.test(algorithmOid))) return false;
    throw new UncheckableError(UNKNOWN_ALGORITHM);
  }
  const verify = async (keyScheme: object, scheme: object, value: Uint8Array) => {
    const imported = await importKey(certificate, keyScheme);
    const data = signedData as Uint8Array<ArrayBuffer>;
    return platformCrypto().verify(scheme as AlgorithmIdentifier, imported, new Uint8Array(value), data);
  };
  const namedHash = SIGNATURE_HASH_BY_OID[algorithmOid] ?? hash;
  if (key.type === 'EC') {
    const raw = ecdsaDerToRaw(signature, NUMBER_SIZE[key.curve]);
    return verify({ name: 'ECDSA', namedCurve: key.curve }, { name: 'ECDSA', hash: namedHash }, raw);
  }
  if (algorithmOid === OIDS.rsassaPss) {
    const { hash: pssHash, saltLength, ownMask } = pssScheme(parameters);
    const fits = await verify({ name: 'RSA-PSS', hash: pssHash }, { name: 'RSA-PSS', saltLength }, signature);
    if (!fits && ownMask) throw new UncheckableError(UNKNOWN_ALGORITHM);
    return fits;
  }
  const scheme = { name: 'RSASSA-PKCS1-v1_5', hash: namedHash };
  const fits = await verify(scheme, scheme, signature);
  // A key for RSASSA-PSS alone can't have signed so, but OpenSSL writes this algorithm all the same.
  if (!fits && isPssKey(certificate)) throw new UncheckableError(UNKNOWN_ALGORITHM);
  return fits;
}
