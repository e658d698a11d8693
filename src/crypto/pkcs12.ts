/** Reads certificate files (.p12, .pfx) into the identity that signs with them and opens documents encrypted for them. */

import { bytesEqual, fromBase64 } from '../formats/bytes.ts';
import { ASN1_TAG, type Asn1Node, decodeOid, derChild, isContextTag, octetStringBytes, parseDer } from './asn1.ts';
import { type Certificate, parseCertificate } from './certificate.ts';
import { CMS_OIDS } from './oids.ts';
import { CertificateFileError, decryptProtectedData, verifyPkcs12Mac } from './password-based.ts';
import { NEEDS_SECURE_CONNECTION, platformCrypto } from './platform.ts';
import { readRsaPrivateKey, readRsaPublicKey } from './rsa.ts';
import { type FileIdentity, type SigningAlgorithm, signingAlgorithmFor } from './signing-identity.ts';

/**
 * readSafeBags passes over bags of other types without an error.
 */
const PKCS12_OIDS = {
  encryptedData: '1.2.840.113549.1.7.6',
  keyBag: '1.2.840.113549.1.12.10.1.1',
  shroudedKeyBag: '1.2.840.113549.1.12.10.1.2',
  certBag: '1.2.840.113549.1.12.10.1.3',
  x509Certificate: '1.2.840.113549.1.9.22.1',
  localKeyId: '1.2.840.113549.1.9.21',
} as const;

/**
 * Used both when no certificate fits the key and when the platform refuses to import it.
 */
const UNUSABLE_KEY = 'Der private Schlüssel in der Datei lässt sich nicht verwenden.';

/**
 * One entry in the flat list gathered from the whole file. Keys are already decrypted when they
 * get here.
 */
interface Bag {
  type: 'key' | 'cert';
  /** A PKCS#8 PrivateKeyInfo, or a certificate. */
  der: Uint8Array;
  /** Ties a certificate to its key. */
  localKeyId: Uint8Array | undefined;
}

/** Of several keys the first one counts whose certificate `suits`, else the first of all. */
export async function readPkcs12(
  file: Uint8Array,
  password: string,
  suits: (certificate: Certificate) => boolean = () => true,
): Promise<FileIdentity> {
  // Without the platform's cryptography every key would seem unusable.
  if (!crypto.subtle) throw new CertificateFileError(NEEDS_SECURE_CONNECTION);
  // Comes before the password is used, so a file of another format is reported as such and not as
  // a wrong password.
  const { authenticated, macData } = openFile(file);
  // The MAC covers exactly these bytes, and it's checked before anything is decrypted. Without
  // one, a wrong password shows up in decryptProtectedData.
  if (macData) await verifyPkcs12Mac(macData, authenticated, password);

  const bags: Bag[] = [];
  // Read one after another, so that `bags` keeps the order of the file. The choice of the first
  // key and the order of the chain depend on it.
  for (const contentInfo of parseDer(authenticated).children) {
    const type = decodeOid(derChild(contentInfo, 0, ASN1_TAG.OID));
    if (type === CMS_OIDS.data) await readSafeBags(contentInfoData(contentInfo), password, bags);
    if (type !== PKCS12_OIDS.encryptedData) continue;
    // The way leads through the [0] wrapper to the EncryptedData, whose first child is a version
    // and whose second describes the encrypted content.
    const encryptedInfo = derChild(derChild(derChild(contentInfo, 1), 0, ASN1_TAG.SEQUENCE), 1, ASN1_TAG.SEQUENCE);
    const encrypted = encryptedInfo.children[2];
    // The encrypted content is optional in this structure; without it there is nothing to read.
    if (!isContextTag(encrypted, 0)) continue;
    const algorithm = derChild(encryptedInfo, 1, ASN1_TAG.SEQUENCE);
    await readSafeBags(await decryptProtectedData(algorithm, octetStringBytes(encrypted), password), password, bags);
  }

  const [key, ...otherKeys] = bags.filter((bag) => bag.type === 'key');
  const certificateBags = bags.filter((bag) => bag.type === 'cert');
  if (!key) throw new CertificateFileError('Die Datei enthält keinen privaten Schlüssel, nur Zertifikate.');
  if (certificateBags.length === 0) throw new CertificateFileError('Die Datei enthält kein Zertifikat.');
  // An error with the first key goes to the caller, so that its message explains the problem. An
  // error with a later key merely rules that key out.
  const identity = await makeIdentity(key, certificateBags);
  if (suits(identity.certificate)) return identity;
  for (const other of otherKeys) {
    const candidate = await makeIdentity(other, certificateBags).catch(() => undefined);
    if (candidate && suits(candidate.certificate)) return candidate;
  }
  // No certificate suited, so the first key's identity is returned and the caller has to check
  // whether it serves.
  return identity;
}

function openFile(file: Uint8Array): { authenticated: Uint8Array; macData: Asn1Node | undefined } {
  try {
    const root = parseDer(file);
    const authenticated = contentInfoData(derChild(root, 1, ASN1_TAG.SEQUENCE));
    // The third child is optional and undefined in files without a MAC.
    return { authenticated, macData: root.children[2] };
  } catch {
    throw new CertificateFileError('Die Datei ist keine Zertifikatsdatei im Format PKCS #12 (.p12, .pfx).');
  }
}

/** The bytes that a ContentInfo of the type "data" holds. */
function contentInfoData(contentInfo: Asn1Node): Uint8Array {
  // The octet string sits inside an explicit [0] wrapper: tag number 0, class 2 for
  // context-specific. octetStringBytes also joins a string that was split into parts.
  return octetStringBytes(derChild(derChild(contentInfo, 1, 0, 2), 0, ASN1_TAG.OCTET_STRING));
}

/** Adds the keys and certificates of a SafeContents to the list. */
async function readSafeBags(der: Uint8Array, password: string, bags: Bag[]): Promise<void> {
  for (const bag of parseDer(der).children) {
    const kind = decodeOid(derChild(bag, 0, ASN1_TAG.OID));
    // The second child is a [0] wrapper, and the value is what it holds. A bag without a value is
    // skipped.
    const value = bag.children[1]?.children[0];
    if (!value) continue;
    const localKeyId = readLocalKeyId(bag.children[2]);
    if (kind === PKCS12_OIDS.keyBag) {
      bags.push({ type: 'key', der: value.der, localKeyId });
    } else if (kind === PKCS12_OIDS.shroudedKeyBag) {
      // An encrypted key is a pair: first the algorithm with its parameters, then the encrypted
      // bytes.
      const encrypted = octetStringBytes(derChild(value, 1, ASN1_TAG.OCTET_STRING));
      const key = await decryptProtectedData(derChild(value, 0, ASN1_TAG.SEQUENCE), encrypted, password);
      // Parsing can't fail here, as decryptProtectedData returns just what parses as a sequence.
      bags.push({ type: 'key', der: parseDer(key).der, localKeyId });
    } else if (kind === PKCS12_OIDS.certBag && decodeOid(derChild(value, 0)) === PKCS12_OIDS.x509Certificate) {
      const certificate = octetStringBytes(derChild(derChild(value, 1), 0, ASN1_TAG.OCTET_STRING));
      bags.push({ type: 'cert', der: certificate, localKeyId });
    }
  }
}

function readLocalKeyId(attributes: Asn1Node | undefined): Uint8Array | undefined {
  // An attribute is an OID followed by a set of values, of which the first counts. Where any of
  // these levels is absent, the result is undefined.
  const attribute = attributes?.children.find((child) => decodeOid(derChild(child, 0)) === PKCS12_OIDS.localKeyId);
  return attribute?.children[1]?.children[0]?.content;
}

/**
 * Narrows the certificates to those that fit the key, then picks the signer among them; the rest
 * become the chain. With a key of id 1, a stranger's certificate of id 1 and the right one of id
 * 2, just the right one remains, and the id no longer matters.
 */
async function makeIdentity(key: Bag, certificateBags: Bag[]): Promise<FileIdentity> {
  const certificates = certificateBags.map((bag) => parseCertificate(bag.der));
  // `certificateBags`, `certificates` and `matches` share their indexes, and the lookups below
  // rely on that.
  const matches = await Promise.all(certificates.map((certificate) => fitsKey(certificate, key.der)));
  const fitting = certificates.filter((_, i) => matches[i]);
  // Without any that fits, the one meant for signing still tells what is wrong.
  const candidates = fitting.length > 0 ? fitting : certificates;

  // Two absent ids don't count as equal, or every certificate would seem tied to a key without an
  // id.
  const hasKeyId = (certificate: Certificate) => {
    const { localKeyId } = certificateBags[certificates.indexOf(certificate)];
    return key.localKeyId !== undefined && localKeyId !== undefined && bytesEqual(key.localKeyId, localKeyId);
  };
  // True for the end of a chain. A self-signed certificate names itself as issuer, so it's left
  // out of the comparison.
  const issuedNone = (certificate: Certificate) =>
    !certificates.some((other) => other !== certificate && bytesEqual(other.issuerDer, certificate.subjectDer));
  // The key id comes first, then the position in the chain, then the order in the file.
  const certificate = candidates.find(hasKeyId) ?? candidates.find(issuedNone) ?? candidates[0];

  // Has to come before the check below. For kinds other than RSA and EC fitsKey gives false, and
  // the message would blame the key instead of naming the unsupported kind.
  const algorithm = signingAlgorithm(certificate);
  if (fitting.length === 0) throw new CertificateFileError(UNUSABLE_KEY);
  return {
    certificate,
    chain: certificates.filter((other) => other !== certificate),
    algorithm,
    key: await importSigningKey(key.der, algorithm, false),
    pkcs8: key.der,
  };
}

function signingAlgorithm(certificate: Certificate): SigningAlgorithm {
  const algorithm = signingAlgorithmFor(certificate);
  if (algorithm) return algorithm;
  throw new CertificateFileError(
    'Die Schlüsselart dieses Zertifikats wird nicht unterstützt. Möglich sind RSA und ECDSA (P-256, P-384, P-521).',
  );
}

/**
 * `extractable` is true just for the comparison in fitsKey, which has to export the key; the key
 * of the identity stays locked.
 */
async function importSigningKey(
  pkcs8: Uint8Array,
  algorithm: SigningAlgorithm,
  extractable: boolean,
): Promise<CryptoKey> {
  try {
    // The await matters: without it a rejected import would leave the function past the catch,
    // with the platform's own error.
    return await platformCrypto().importKey('pkcs8', new Uint8Array(pkcs8), algorithm, extractable, ['sign']);
  } catch {
    throw new CertificateFileError(UNUSABLE_KEY);
  }
}

/** Whether this private key is the one of the certificate. */
async function fitsKey(certificate: Certificate, pkcs8: Uint8Array): Promise<boolean> {
  // Any failure in here, such as a key of another kind or curve, means that the two don't belong
  // together.
  try {
    if (certificate.key.type === 'RSA') {
      // Both halves of an RSA key pair contain the same modulus.
      return readRsaPrivateKey(pkcs8).n === readRsaPublicKey(certificate.spki).n;
    }
    if (certificate.key.type !== 'EC') return false;
    const key = await importSigningKey(pkcs8, signingAlgorithm(certificate), true);
    // The export includes the coordinates of the public point, even if the file gave the private
    // number alone.
    const { x = '', y = '' } = await platformCrypto().exportKey('jwk', key);
    // The public key ends with the two coordinates of its point.
    const ends = (bytes: Uint8Array, end: Uint8Array) => bytesEqual(bytes.subarray(-end.length), end);
    // JWK writes base64url, which has "-" and "_" where ordinary base64 has "+" and "/".
    const point = [x, y].map((part) => fromBase64(part.replaceAll('-', '+').replaceAll('_', '/')));
    // For P-256 both coordinates have 32 bytes: y has to equal the last 32 bytes of the public
    // key, and x the 32 before them.
    return ends(certificate.spki, point[1]) && ends(certificate.spki.subarray(0, -point[1].length), point[0]);
  } catch {
    return false;
  }
}
