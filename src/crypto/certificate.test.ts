/*
 * Checks the certificate reader in two ways: against fixture files, and against tiny certificates
 * that `withExtensions` builds with the DER writers and parses at once. The built ones carry just
 * the extensions a test passes in, so a changed fact can be traced to a single extension. Most
 * expectations use `toMatchObject`, which ignores fields that are not listed.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { encodeLatin1, fromHex, toHex } from '../formats/bytes.ts';
import { ASN1_TAG, parseDer } from './asn1.ts';
import { parseCertificate, readCertificates, readSubjectKeyId, serialHex } from './certificate.ts';
import {
  derAlgorithmIdentifier,
  derContextTlv,
  derInteger,
  derOctetString,
  derOid,
  derSequence,
  derTlv,
} from './der.ts';
import { displayName, parseDistinguishedName } from './names.ts';
import { OIDS } from './oids.ts';

const fixture = (name: string) => new Uint8Array(readFileSync(new URL(`fixtures/${name}`, import.meta.url)));

test('reads a certificate with all that it says about itself', () => {
  const certificate = parseCertificate(fixture('rsa.cer'));
  expect(certificate).toMatchObject({
    subject: {
      C: 'DE',
      GN: 'Jörg',
      SN: 'Müßig',
      OU: 'Einkauf, Lager',
      organizationIdentifier: 'VATDE-1',
      CN: 'Jörg Müßig',
    },
    issuer: { CN: 'Ausgabestelle' },
    key: { type: 'RSA', bits: 2048 },
    selfIssued: false,
    isCa: false,
    qualified: true,
    qscd: true,
    qcType: 'esign',
    canSign: true,
    keyUsage: ['nonRepudiation', 'keyEncipherment'],
    ocspUrls: ['HTTP://ocsp.example/'],
    issuerUrls: ['http://ca.example/ca.cer'],
    crlUrls: ['http://ca.example/ca.crl'],
    policies: ['0.4.0.194112.1.2', '1.2.3.4'],
    signatureAlgorithm: OIDS.ecdsaSha256,
    ocspNoCheck: false,
  });
  // C3 has its top bit set, so the INTEGER needs a leading 00 to stay positive, and that byte is
  // kept in the text.
  expect(serialHex(certificate)).toBe('00C3');
  expect(readSubjectKeyId(certificate)).toHaveLength(20);
  expect(certificate.notAfter.getTime()).toBeGreaterThan(certificate.notBefore.getTime());
});

test('reads every certificate of a PEM file in its order, and tells authorities', () => {
  const certificates = readCertificates(fixture('chain.pem'));
  expect(certificates.map(({ subject, isCa, selfIssued }) => [subject.CN, isCa, selfIssued])).toEqual([
    ['Ausgabestelle', true, false],
    ['Wurzel', true, true],
  ]);
  expect(readCertificates(fixture('rsa.cer'))).toHaveLength(1);
  // Without PEM blocks the text is parsed as DER: "S" passes as an identifier, but "e" is 0x65 and
  // claims 101 bytes, more than the text has.
  expect(() => readCertificates(encodeLatin1('Sehr geehrte Damen und Herren'))).toThrow();
});

/** A certificate without meaning but for its extensions. */
function withExtensions(...extensions: [oid: string, value: Uint8Array][]) {
  // Serves as both issuer and subject, so these certificates count as self-issued.
  const empty = derSequence();
  const time = derTlv(ASN1_TAG.UTC_TIME, encodeLatin1('240101000000Z'));
  const algorithm = derAlgorithmIdentifier(OIDS.ecdsaSha256, null);
  // The curve is none of the three that `parseCertificate` names, so the key is reported as
  // "other" with the algorithm's identifier. The leading 00 is the count of unused bits that opens
  // a BIT STRING.
  const key = derSequence(derAlgorithmIdentifier(OIDS.ecPublicKey, derOid('1.3.132.0.10')), derTlv(3, fromHex('0004')));
  const list = derSequence(...extensions.map(([oid, value]) => derSequence(derOid(oid), derOctetString(value))));
  // The optional [0] version is left out, so the serial number comes first and the reader counts
  // the other fields from index 0. The order here must stay as it is, since fields are found by
  // position.
  const fields = [derInteger(1), algorithm, empty, derSequence(time, time), empty, key];
  // With no extensions the [3] element is left out altogether, which is the case where the
  // defaults apply.
  const tbs = derSequence(...fields, ...(extensions.length > 0 ? [derContextTlv(3, list)] : []));
  return parseCertificate(derSequence(tbs, algorithm, derTlv(3, fromHex('00ff'))));
}

/**
 * `content` starts with the number of unused bits, and the flags follow from the highest bit down.
 */
const keyUsage = (content: string): [string, Uint8Array] => [OIDS.keyUsage, derTlv(3, fromHex(content))];
const authority: [string, Uint8Array] = ['2.5.29.19', derSequence(fromHex('0101ff'))];

test('a certificate without extensions may sign and issues nothing', () => {
  expect(withExtensions()).toMatchObject({
    key: { type: 'other', oid: OIDS.ecPublicKey },
    canSign: true,
    isCa: false,
    keyUsage: [],
    qualified: false,
    qcType: null,
    ocspUrls: [],
  });
});

// In 05a0 the flags are 1010 0000, so names 0 and 2 apply. Signing needs one of the first two
// flags, which 0106 lacks. In 070080 the flag is number 8, the first bit of the second byte.
test.each([
  ['05a0', true, ['digitalSignature', 'keyEncipherment']],
  ['0106', false, ['keyCertSign', 'crlSign']],
  ['070080', false, ['decipherOnly']],
])('key usage %s', (content, canSign, names) => {
  expect(withExtensions(keyUsage(content))).toMatchObject({ canSign, keyUsage: names });
});

test('only an authority that may sign certificates counts as one', () => {
  expect(withExtensions(authority).isCa).toBe(true);
  expect(withExtensions(authority, keyUsage('0106')).isCa).toBe(true);
  // Key usage comes first here: the limit is applied after all extensions are read, so their order
  // must not matter.
  expect(withExtensions(keyUsage('05a0'), authority).isCa).toBe(false);
  // An empty sequence has no BOOLEAN, which means no authority.
  expect(withExtensions(['2.5.29.19', derSequence()]).isCa).toBe(false);
});

test('a damaged extension says nothing and hides no other', () => {
  // In 30ff the length byte announces 127 further length bytes, so parsing throws. The error is
  // caught per extension, and the one after it is still read.
  const certificate = withExtensions([OIDS.certificatePolicies, fromHex('30ff')], [OIDS.ocspNoCheck, fromHex('0500')]);
  expect(certificate).toMatchObject({ policies: [], ocspNoCheck: true });
});

test('reads statements that the issuer wrapped once more', () => {
  // Web is listed before eseal, yet eseal is expected: the reader goes by its own order of
  // preference, not by that of the list.
  const type = derSequence(derOid(OIDS.qcType), derSequence(derOid(OIDS.qcTypeWeb), derOid(OIDS.qcTypeEseal)));
  const statements = derSequence(derSequence(derOid(OIDS.qcCompliance)), type);
  const expected = { qualified: true, qscd: false, qcType: 'eseal' };
  expect(withExtensions([OIDS.qcStatements, statements])).toMatchObject(expected);
  // The wrapping is recognised by an identifier followed by an OCTET STRING. The plain form begins
  // with a SEQUENCE and is taken as it is.
  const wrapped = derSequence(derOid(OIDS.qcStatements), derOctetString(statements));
  expect(withExtensions([OIDS.qcStatements, wrapped])).toMatchObject(expected);
});

test('names people, then their organisation, then their address', () => {
  expect(displayName({ CN: 'Ada', GN: 'A', O: 'Firma' })).toBe('Ada');
  expect(displayName({ GN: 'Ada', SN: 'Lovelace', O: 'Firma' })).toBe('Ada Lovelace');
  expect(displayName({ O: 'Firma', E: 'a@example.org' })).toBe('Firma');
  expect(displayName({ E: 'a@example.org' })).toBe('a@example.org');
  // A name without attributes still yields a text to show.
  expect(displayName(parseDistinguishedName(parseDer(derSequence())))).toBe('Unbekannt');
  expect(toHex(parseCertificate(fixture('rsa.cer')).subjectDer)).not.toBe('');
});
