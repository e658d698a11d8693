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
import { HASH_NAME_BY_OID, type HashName, SIGNATURE_HASH_BY_OID } from '../../crypto/digest.ts';
import { ecdsaDerToRaw } from '../../crypto/ecdsa.ts';
import { OIDS } from '../../crypto/oids.ts';

const NUMBER_SIZE = { 'P-256': 32, 'P-384': 48, 'P-521': 66 } as const;

/** The families of signature algorithms, with the bare key identifiers that some programs write in their place. */
const ALGORITHM_FAMILIES = {
  RSA: /^1\.2\.840\.113549\.1\.1\.(1|5|10|11|12|13)$|^1\.3\.14\.3\.2\.29$/,
  EC: /^1\.2\.840\.10045\.(2\.1|4\.1|4\.3\.[234])$/,
};

/** The public key as the platform takes it, which doesn't know keys that are marked for RSASSA-PSS alone. */
function verificationKey({ spki }: Certificate): Uint8Array<ArrayBuffer> {
  const node = parseDer(spki);
  const isPss = decodeOid(derChild(derChild(node, 0), 0)) === OIDS.rsassaPss;
  return isPss
    ? derSequence(derAlgorithmIdentifier(OIDS.rsaEncryption), derChild(node, 1, ASN1_TAG.BIT_STRING).der)
    : new Uint8Array(spki);
}

/** Without parameters the standard means SHA-1 with a salt of 20 bytes. */
function pssScheme(parameters: Asn1Node | undefined): { hash: HashName; saltLength: number } {
  const field = (number: number) => parameters?.children.find((child) => isContextTag(child, number))?.children[0];
  const digest = field(0);
  const saltLength = field(2);
  return {
    hash: (digest && HASH_NAME_BY_OID[decodeOid(derChild(digest, 0))]) ?? 'SHA-1',
    saltLength: saltLength ? integerValue(saltLength) : 20,
  };
}

/** `hash` counts when the algorithm names none. Fails when the platform refuses the key or the signature's form. */
export async function verifySignatureValue(
  certificate: Certificate,
  algorithmOid: string,
  parameters: Asn1Node | undefined,
  signature: Uint8Array,
  signedData: Uint8Array,
  hash: HashName = 'SHA-256',
): Promise<boolean> {
  const { key } = certificate;
  if (key.type === 'other' || !ALGORITHM_FAMILIES[key.type].test(algorithmOid)) return false;
  const verify = async (keyScheme: object, scheme: object, value: Uint8Array) => {
    const imported = await crypto.subtle.importKey(
      'spki',
      verificationKey(certificate),
      keyScheme as RsaHashedImportParams,
      false,
      ['verify'],
    );
    const data = signedData as Uint8Array<ArrayBuffer>;
    return crypto.subtle.verify(scheme as AlgorithmIdentifier, imported, new Uint8Array(value), data);
  };
  const namedHash = SIGNATURE_HASH_BY_OID[algorithmOid] ?? hash;
  if (key.type === 'EC') {
    const raw = ecdsaDerToRaw(signature, NUMBER_SIZE[key.curve]);
    return verify({ name: 'ECDSA', namedCurve: key.curve }, { name: 'ECDSA', hash: namedHash }, raw);
  }
  if (algorithmOid === OIDS.rsassaPss) {
    const { hash: pssHash, saltLength } = pssScheme(parameters);
    return verify({ name: 'RSA-PSS', hash: pssHash }, { name: 'RSA-PSS', saltLength }, signature);
  }
  const scheme = { name: 'RSASSA-PKCS1-v1_5', hash: namedHash };
  return verify(scheme, scheme, signature);
}
