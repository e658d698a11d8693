/** Reads X.509 certificates into the record that signing, checking and protecting pass around. */

import { bytesEqual, decodeLatin1, fromBase64, toHex } from '../formats/bytes.ts';
import {
  ASN1_TAG,
  type Asn1Node,
  decodeAsn1Time,
  decodeOid,
  derChild,
  isContextTag,
  isUniversalTag,
  parseDer,
} from './asn1.ts';
import { type DnAttributes, parseDistinguishedName } from './names.ts';
import { CMS_OIDS, OIDS } from './oids.ts';

export type CurveName = 'P-256' | 'P-384' | 'P-521';

type PublicKeySummary =
  { type: 'RSA'; bits: number } | { type: 'EC'; curve: CurveName } | { type: 'other'; oid: string };

const KEY_USAGE_NAMES = [
  'digitalSignature',
  'nonRepudiation',
  'keyEncipherment',
  'dataEncipherment',
  'keyAgreement',
  'keyCertSign',
  'crlSign',
  'encipherOnly',
  'decipherOnly',
] as const;
type KeyUsageName = (typeof KEY_USAGE_NAMES)[number];

/** Byte fields are views into the bytes that were read; nobody changes them. */
export interface Certificate {
  der: Uint8Array;
  subject: DnAttributes;
  issuer: DnAttributes;
  subjectDer: Uint8Array;
  issuerDer: Uint8Array;
  /** As it stands in the certificate, a leading 00 sign byte included. */
  serial: Uint8Array;
  notBefore: Date;
  notAfter: Date;
  /** DER of the SubjectPublicKeyInfo. */
  spki: Uint8Array;
  key: PublicKeySummary;
  selfIssued: boolean;
  /** May issue certificates: named an authority, and not kept from signing certificates by its key usage. */
  isCa: boolean;
  /** Declares itself a qualified certificate. */
  qualified: boolean;
  /** Declares that its key lives in a secure signature creation device. */
  qscd: boolean;
  /** Key usage allows signing; true without key usage. */
  canSign: boolean;
  ocspUrls: string[];
  issuerUrls: string[];
  crlUrls: string[];
  /** DER of what the issuer signed. */
  tbs: Uint8Array;
  signatureAlgorithm: string;
  signatureParams: Asn1Node | undefined;
  signatureValue: Uint8Array;
  ocspNoCheck: boolean;
  policies: string[];
  keyUsage: KeyUsageName[];
  /** The extended key usage, as object identifiers. */
  purposes: string[];
  qcType: 'esign' | 'eseal' | 'web' | null;
}

const CURVE_BY_OID: Readonly<Record<string, CurveName | undefined>> = {
  [OIDS.p256]: 'P-256',
  [OIDS.p384]: 'P-384',
  [OIDS.p521]: 'P-521',
};

const BASIC_CONSTRAINTS = '2.5.29.19';

type ExtensionFacts = Pick<
  Certificate,
  | 'isCa'
  | 'qualified'
  | 'qscd'
  | 'canSign'
  | 'ocspUrls'
  | 'issuerUrls'
  | 'crlUrls'
  | 'ocspNoCheck'
  | 'policies'
  | 'keyUsage'
  | 'purposes'
  | 'qcType'
>;

/** Bytes after the certificate are ignored. */
export function parseCertificate(der: Uint8Array): Certificate {
  const root = parseDer(der);
  const tbs = derChild(root, 0, ASN1_TAG.SEQUENCE);
  const algorithm = derChild(root, 1, ASN1_TAG.SEQUENCE);
  const signature = derChild(root, 2, ASN1_TAG.BIT_STRING);

  const first = isContextTag(tbs.children[0], 0) ? 1 : 0;
  const serial = derChild(tbs, first, ASN1_TAG.INTEGER);
  const issuer = derChild(tbs, first + 2, ASN1_TAG.SEQUENCE);
  const validity = derChild(tbs, first + 3, ASN1_TAG.SEQUENCE);
  const subject = derChild(tbs, first + 4, ASN1_TAG.SEQUENCE);
  const spki = derChild(tbs, first + 5, ASN1_TAG.SEQUENCE);

  return {
    der: root.der,
    subject: parseDistinguishedName(subject),
    issuer: parseDistinguishedName(issuer),
    subjectDer: subject.der,
    issuerDer: issuer.der,
    serial: serial.content,
    notBefore: decodeAsn1Time(derChild(validity, 0)),
    notAfter: decodeAsn1Time(derChild(validity, 1)),
    spki: spki.der,
    key: describePublicKey(spki),
    selfIssued: bytesEqual(subject.der, issuer.der),
    ...readExtensions(tbs),
    tbs: tbs.der,
    signatureAlgorithm: decodeOid(derChild(algorithm, 0, ASN1_TAG.OID)),
    signatureParams: algorithm.children[1],
    signatureValue: signature.content.subarray(1),
  };
}

function extensionNodes(tbs: Asn1Node): readonly Asn1Node[] {
  return tbs.children.find((child) => isContextTag(child, 3))?.children[0]?.children ?? [];
}

/** The value of an extension stands last, wrapped in an OCTET STRING; a critical flag may come before it. */
export function extensionValue(extension: Asn1Node): Asn1Node {
  return parseDer(derChild(extension, extension.children.length - 1, ASN1_TAG.OCTET_STRING).content);
}

function readExtensions(tbs: Asn1Node): ExtensionFacts {
  const facts: ExtensionFacts = {
    isCa: false,
    qualified: false,
    qscd: false,
    canSign: true,
    ocspUrls: [],
    issuerUrls: [],
    crlUrls: [],
    ocspNoCheck: false,
    policies: [],
    keyUsage: [],
    purposes: [],
    qcType: null,
  };
  let restrictsKeyUsage = false;
  for (const extension of extensionNodes(tbs)) {
    try {
      const oid = decodeOid(derChild(extension, 0));
      if (oid === OIDS.keyUsage) restrictsKeyUsage = true;
      EXTENSION_READERS[oid]?.(facts, extensionValue(extension));
    } catch {
      // A damaged extension says nothing, and never makes the certificate unreadable.
    }
  }
  if (restrictsKeyUsage && !facts.keyUsage.includes('keyCertSign')) facts.isCa = false;
  return facts;
}

const EXTENSION_READERS: Readonly<Record<string, ((facts: ExtensionFacts, value: Asn1Node) => void) | undefined>> = {
  [BASIC_CONSTRAINTS](facts, value) {
    const [authority] = value.children;
    facts.isCa = isUniversalTag(authority, ASN1_TAG.BOOLEAN) && authority.content[0] !== 0;
  },
  [OIDS.keyUsage](facts, value) {
    const bits = value.content.subarray(1);
    facts.canSign = (bits[0] & 0xc0) !== 0;
    facts.keyUsage = KEY_USAGE_NAMES.filter((_, i) => (bits[i >> 3] & (0x80 >> (i & 7))) !== 0);
  },
  [OIDS.extKeyUsage](facts, value) {
    if (facts.purposes.length === 0) facts.purposes = value.children.map(decodeOid);
  },
  [OIDS.certificatePolicies](facts, value) {
    for (const policy of value.children) facts.policies.push(decodeOid(derChild(policy, 0)));
  },
  [OIDS.authorityInfoAccess](facts, value) {
    for (const description of value.children) {
      const method = decodeOid(derChild(description, 0));
      const urls = webAddresses(description.children[1]);
      if (method === OIDS.ocsp) facts.ocspUrls.push(...urls);
      else if (method === OIDS.caIssuers) facts.issuerUrls.push(...urls);
    }
  },
  [OIDS.crlDistributionPoints](facts, value) {
    for (const point of value.children) {
      facts.crlUrls.push(...webAddresses(point.children.find((child) => isContextTag(child, 0))));
    }
  },
  [OIDS.ocspNoCheck](facts) {
    facts.ocspNoCheck = true;
  },
  [OIDS.qcStatements](facts, value) {
    for (const statement of unwrapQcStatements(value).children) {
      const oid = decodeOid(derChild(statement, 0));
      if (oid === OIDS.qcCompliance) facts.qualified = true;
      else if (oid === OIDS.qcSscd) facts.qscd = true;
      else if (oid === OIDS.qcType) facts.qcType = readQcType(derChild(statement, 1));
    }
  },
};

/** Some issuers wrap the statements once more, as an extension inside the extension. */
function unwrapQcStatements(value: Asn1Node): Asn1Node {
  const [oid, wrapped] = value.children;
  const isWrapped =
    isUniversalTag(oid, ASN1_TAG.OID) &&
    decodeOid(oid) === OIDS.qcStatements &&
    isUniversalTag(wrapped, ASN1_TAG.OCTET_STRING);
  return isWrapped ? parseDer(wrapped.content) : value;
}

function readQcType(types: Asn1Node): Certificate['qcType'] {
  const oids = types.children.map(decodeOid);
  if (oids.includes(OIDS.qcTypeEsign)) return 'esign';
  if (oids.includes(OIDS.qcTypeEseal)) return 'eseal';
  return oids.includes(OIDS.qcTypeWeb) ? 'web' : null;
}

/** Those of general names, at any depth. */
export function webAddresses(node: Asn1Node | undefined): string[] {
  return collectUris(node).filter((uri) => /^https?:/i.test(uri));
}

/** Every address among general names, at any depth. */
function collectUris(node: Asn1Node | undefined): string[] {
  if (!node) return [];
  if (isContextTag(node, 6) && !node.constructed) return [new TextDecoder().decode(node.content)];
  return node.children.flatMap(collectUris);
}

function describePublicKey(spki: Asn1Node): PublicKeySummary {
  const algorithm = derChild(spki, 0, ASN1_TAG.SEQUENCE);
  const oid = decodeOid(derChild(algorithm, 0, ASN1_TAG.OID));
  if (oid === OIDS.rsaEncryption || oid === OIDS.rsassaPss) {
    const key = parseDer(derChild(spki, 1, ASN1_TAG.BIT_STRING).content.subarray(1));
    const modulus = derChild(key, 0, ASN1_TAG.INTEGER).content;
    return { type: 'RSA', bits: (modulus.length - (modulus[0] === 0 ? 1 : 0)) * 8 };
  }
  if (oid === OIDS.ecPublicKey) {
    const parameters = algorithm.children[1];
    const curve = parameters && CURVE_BY_OID[decodeOid(parameters)];
    if (curve) return { type: 'EC', curve };
  }
  return { type: 'other', oid };
}

/** All certificates of a PEM file in file order, or the one of a DER file. */
export function readCertificates(file: Uint8Array): Certificate[] {
  const blocks = decodeLatin1(file).matchAll(/-----BEGIN CERTIFICATE-----([^-]*)-----END CERTIFICATE-----/g);
  const certificates = [...blocks].map(([, base64]) => parseCertificate(fromBase64(base64)));
  return certificates.length > 0 ? certificates : [parseCertificate(file)];
}

/** Those that can be read, in their order. */
export function readableCertificates(ders: readonly Uint8Array[]): Certificate[] {
  return ders.flatMap((der) => {
    try {
      return [parseCertificate(der)];
    } catch {
      return [];
    }
  });
}

export function isValidAt({ notBefore, notAfter }: Certificate, time: Date): boolean {
  return notBefore <= time && time <= notAfter;
}

/** Upper-case hexadecimal, a leading 00 byte included. */
export function serialHex(certificate: Certificate): string {
  return toHex(certificate.serial).toUpperCase();
}

/** The key identifier that signatures may name instead of issuer and serial number. */
export function readSubjectKeyId(certificate: Certificate): Uint8Array | null {
  for (const extension of extensionNodes(parseDer(certificate.tbs))) {
    try {
      if (decodeOid(derChild(extension, 0)) === CMS_OIDS.subjectKeyIdentifier) return extensionValue(extension).content;
    } catch {
      // As when the certificate is read: a damaged extension says nothing.
    }
  }
  return null;
}
