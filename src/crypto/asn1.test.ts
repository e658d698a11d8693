/*
 * Feeds short hex strings through the DER and BER reader and checks the resulting tree, offsets,
 * decoded values and error messages. The writers of der.ts are both subject and tool: identifiers
 * make a round trip through them, and times are wrapped by them before being read.
 */
import { expect, test } from 'vitest';
import { encodeLatin1, fromHex, toHex } from '../formats/bytes.ts';
import { type Asn1Node, decodeAsn1String, decodeAsn1Time, decodeOid, parseDer, readDerElement } from './asn1.ts';
import { derAlgorithmIdentifier, derHeader, derInteger, derOid, derTlv, sortedDerSet } from './der.ts';
import { OIDS } from './oids.ts';

test('reads an indefinite length up to its end mark', () => {
  // The last byte, ff, lies outside the element: `next` stops at 7, past the two 00 bytes, which
  // belong to `der` but not to `content`.
  const { node, next } = readDerElement(fromHex('30800201050000ff'), 0, 8);
  expect(next).toBe(7);
  expect(toHex(node.der)).toBe('30800201050000');
  expect(toHex(node.content)).toBe('020105');
  expect(node.children.map((child) => toHex(child.der))).toEqual(['020105']);
});

test('reads a high tag number', () => {
  // The low five bits of 9f are all set, so the tag follows in base 128: 81 gives 1 and goes on,
  // 00 gives 1 * 128 + 0.
  const { cls, tag, constructed, content } = parseDer(fromHex('9f81000100'));
  expect({ cls, tag, constructed, content: toHex(content) }).toEqual({
    cls: 2,
    tag: 128,
    constructed: false,
    content: '00',
  });
});

// In the last 3003 row the inner value would fit the input but overruns its parent, which ends at
// offset 5. The repeated 3080 must hit the depth limit before the call stack runs out.
test.each([
  ['', 'Unerwartetes Ende der Daten.'],
  ['30', 'Unerwartetes Ende der Daten.'],
  ['1f8181', 'Unerwartetes Ende der Daten.'],
  ['3080020105', 'Unerwartetes Ende der Daten.'],
  ['04800000', 'Ungültige Länge.'],
  ['04850000000001', 'Zu lang.'],
  ['0484ffffffff', 'Länge über das Ende hinaus.'],
  ['3003040200', 'Länge über das Ende hinaus.'],
  ['30030402000000', 'Länge über das Ende hinaus.'],
  ['3080'.repeat(100_000), 'Unerwarteter Aufbau.'],
])('refuses %.20s', (hex, message) => {
  expect(() => parseDer(fromHex(hex))).toThrow(message);
});

// The first two arcs share one number: 2 * 40 + 999 = 1079 = 8 * 128 + 55, written 88 37.
test.each([
  ['2.999.3', '883703'],
  ['1.2.840.113549', '2a864886f70d'],
  ['0.4.0.1862.1.1', '04008e460101'],
])('writes and reads the identifier %s', (oid, content) => {
  const der = derOid(oid);
  expect(toHex(der.subarray(2))).toBe(content);
  expect(decodeOid(parseDer(der))).toBe(oid);
});

test.each([
  ['1e05004100f600', 'Aö'],
  ['1c080001f60000000041', '😀A'],
  ['1402e441', 'äA'],
  ['0c03c3a441', 'äA'],
  ['1302ff41', '\ufffdA'],
])('reads the text of %s', (hex, text) => {
  expect(decodeAsn1String(parseDer(fromHex(hex)))).toBe(text);
});

const time = (text: string) => decodeAsn1Time(parseDer(derTlv(23, encodeLatin1(text))) as Asn1Node);

// Two-digit years below 50 belong to 2000. Fractions of a second are dropped, and 30 February
// rolls over to 1 March.
test.each([
  ['491231235959Z', '2049-12-31T23:59:59.000Z'],
  ['500101000000Z', '1950-01-01T00:00:00.000Z'],
  ['2401020304', '2024-01-02T03:04:00.000Z'],
  ['20240229120000+0100', '2024-02-29T11:00:00.000Z'],
  ['20240229120000.25-0230', '2024-02-29T14:30:00.000Z'],
  ['20240230120000Z', '2024-03-01T12:00:00.000Z'],
])('reads the time %s', (text, iso) => {
  expect(time(text).toISOString()).toBe(iso);
});

test.each(['2401', '', '20240229120000X', '24010203040506Z!'])('refuses the time "%s"', (text) => {
  expect(() => time(text)).toThrow('Ungültige Zeitangabe.');
});

test('writes lengths, numbers, sets and algorithms as DER asks', () => {
  expect(toHex(derHeader(0x30, 127))).toBe('307f');
  expect(toHex(derHeader(0x30, 200))).toBe('3081c8');
  expect(toHex(derHeader(0x30, 65536))).toBe('3083010000');
  expect(toHex(derInteger(fromHex('000080')))).toBe('02020080');
  expect(toHex(derInteger(fromHex('007f')))).toBe('02017f');
  expect(toHex(derInteger(fromHex('ff')))).toBe('020200ff');
  expect(toHex(derInteger(0))).toBe('020100');
  expect(toHex(derInteger(128))).toBe('02020080');
  // Sorting goes by bytes, so 310100 precedes 31010000, which it begins.
  const elements = ['040100', '31010000', '310100', '020101'].map(fromHex);
  expect(toHex(sortedDerSet(elements).subarray(2))).toBe('0201010401003101003101 0000'.replace(' ', ''));
  expect(toHex(derAlgorithmIdentifier(OIDS.sha256)).endsWith('0500')).toBe(true);
  expect(toHex(derAlgorithmIdentifier(OIDS.sha256, null))).toBe('300b0609608648016503040201');
});
