/** Builds the signature container (CMS SignedData) that goes into a signed PDF, in the form of PAdES baseline signatures. */

import { ASN1_TAG } from '../../crypto/asn1.ts';
import type { Certificate } from '../../crypto/certificate.ts';
import {
  derAlgorithmIdentifier,
  derContextTlv,
  derInteger,
  derOctetString,
  derOid,
  derSequence,
  derSet,
  derTlv,
  sortedDerSet,
} from '../../crypto/der.ts';
import { digestBytes } from '../../crypto/digest.ts';
import { ecdsaRawToDer } from '../../crypto/ecdsa.ts';
import { HASH_OID_BY_NAME } from '../../crypto/hash-oids.ts';
import { CMS_OIDS } from '../../crypto/oids.ts';
import { platformCrypto } from '../../crypto/platform.ts';
import { type SigningIdentity, signatureAlgorithmOid } from '../../crypto/signing-identity.ts';
import { concatBytes } from '../../formats/bytes.ts';
import { verifySignatureValue } from '../../validation/containers/signature-value.ts';

function serialNumber({ serial }: Certificate): Uint8Array {
  return derTlv(ASN1_TAG.INTEGER, serial);
}

/** There is no signing time among them: a PDF keeps it in the signature's dictionary. */
async function signedAttributes(certificate: Certificate, contentDigest: Uint8Array): Promise<Uint8Array> {
  const attribute = (oid: string, value: Uint8Array) => derSequence(derOid(oid), derSet(value));
  const issuer = derSequence(derContextTlv(4, certificate.issuerDer));
  const certificateId = derSequence(
    derOctetString(await digestBytes('SHA-256', certificate.der)),
    derSequence(issuer, serialNumber(certificate)),
  );
  return sortedDerSet([
    attribute(CMS_OIDS.contentType, derOid(CMS_OIDS.data)),
    attribute(CMS_OIDS.messageDigest, derOctetString(contentDigest)),
    attribute(CMS_OIDS.signingCertificateV2, derSequence(derSequence(certificateId))),
  ]);
}

async function signBytes({ algorithm, key, sign }: SigningIdentity, bytes: Uint8Array): Promise<Uint8Array> {
  if (sign) return sign(bytes);
  const signature = new Uint8Array(await platformCrypto().sign(algorithm, key, new Uint8Array(bytes)));
  return algorithm.name === 'ECDSA' ? ecdsaRawToDer(signature) : signature;
}

/** `contentDigest` is the document's digest with the identity's own algorithm. */
export async function buildSignedData(identity: SigningIdentity, contentDigest: Uint8Array): Promise<Uint8Array> {
  const { certificate, chain, algorithm } = identity;
  const attributes = await signedAttributes(certificate, contentDigest);
  const signature = await signBytes(identity, attributes);

  const signatureOid = signatureAlgorithmOid(algorithm);
  // A service may sign in another way than asked, and nobody should find that out later from an invalid document.
  const fits = await verifySignatureValue(certificate, signatureOid, undefined, signature, attributes).catch(
    () => false,
  );
  if (!fits) throw new Error('Die Signatur passt nicht zum Zertifikat des Unterzeichners.');

  const digestAlgorithm = derAlgorithmIdentifier(HASH_OID_BY_NAME[algorithm.hash], null);
  const signerInfo = derSequence(
    derInteger(1),
    derSequence(certificate.issuerDer, serialNumber(certificate)),
    digestAlgorithm,
    // The same bytes as signed, but for the tag.
    concatBytes(Uint8Array.of(0xa0), attributes.subarray(1)),
    algorithm.name === 'ECDSA' ? derAlgorithmIdentifier(signatureOid, null) : derAlgorithmIdentifier(signatureOid),
    derOctetString(signature),
  );
  const signedData = derSequence(
    derInteger(1),
    derSet(digestAlgorithm),
    derSequence(derOid(CMS_OIDS.data)),
    derContextTlv(0, concatBytes(...[certificate, ...chain].map(({ der }) => der))),
    derSet(signerInfo),
  );
  return derSequence(derOid(CMS_OIDS.signedData), derContextTlv(0, signedData));
}
