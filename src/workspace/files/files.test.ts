/*
 * Checks the small functions around opening a file, with no page or document store: names and
 * endings, relative times, whole reads, the guessing of character sets, certificate recipients and
 * the notice about a cut PDF. Most cases are tables of input and expected German text, and bytesOf
 * builds the bytes for the lists without a byte order mark.
 */
import { expect, test } from 'vitest';
import { bytesEqual } from '../../formats/bytes.ts';
import { stripExtension } from '../../formats/file-names.ts';
import { decodePlainText } from '../../formats/plain-text.ts';
import { decodeTextFile } from '../../formats/text-decoding.ts';
import type { CertificateTools } from './converters.ts';
import { acceptText } from './file-kinds.ts';
import { readFileBytes } from './files.ts';
import { missingEndNotice } from './open-notices.ts';
import { formatRelativeTime } from './recent/relative-time.ts';
import { recipientNames } from './unlock-certificate.ts';

test.each([
  ['archiv.tar.gz', 'archiv.tar'],
  ['ohne', 'ohne'],
  ['punkt.', 'punkt.'],
  ['.pdf', ''],
])('%s without its ending is "%s"', (name, stripped) => {
  // Only the last ending goes, and a dot with nothing behind it is no ending: "punkt." stays
  // whole.
  expect(stripExtension(name)).toBe(stripped);
});

const MINUTE = 60_000;
test.each([
  [0.5, 'gerade eben'],
  [1, 'vor 1 Minute'],
  [90, 'vor 2 Stunden'],
  [30 * 60, 'gestern'],
  [60 * 60, 'vor 3 Tagen'],
  [7 * 24 * 60, 'am 19. Dezember'],
])('%s minutes ago is "%s"', (minutes, text) => {
  // Month 11 is December, so this is noon on the 26th. 90 minutes are 1.5 hours and read as 2, 60
  // hours are 2.5 days and read as 3, and 30 hours lead back to the morning of the 25th.
  const now = new Date(2026, 11, 26, 12).getTime();
  expect(formatRelativeTime(now - minutes * MINUTE, now)).toBe(text);
});

test('a file input takes media types and endings in their order', () => {
  // The kinds keep the order asked for, and each media type stands before its own endings.
  expect(acceptText(['certificate', 'image'])).toBe(
    'application/x-pkcs12,.p12,.pfx,image/png,.png,image/jpeg,.jpg,.jpeg',
  );
  expect(acceptText([])).toBe('');
});

test('a large file is read whole or not at all', async () => {
  // More than the 16 MiB (16,777,216 bytes) up to which readFileBytes takes the file in one go, so
  // this goes through readInPieces.
  const bytes = new Uint8Array(20_000_000).map((_, index) => index * 31);
  const file = new Blob([bytes]);
  expect(bytesEqual(await readFileBytes(file), bytes)).toBe(true);
  // The size still says 20,000,000 while the stream ends after 19,999,000 bytes. Without the check
  // at the end, the last 1000 would silently be zeros.
  file.stream = () => new Blob([bytes.subarray(1000)]).stream();
  await expect(readFileBytes(file)).rejects.toThrow('nicht ganz');
});

test.each([
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0xc3, 0xbc]],
  ['UTF-16, low byte first', [0xff, 0xfe, 0xfc, 0]],
  ['UTF-16, high byte first', [0xfe, 0xff, 0, 0xfc]],
  ['the old Windows encoding', [0xfc]],
])('a text in %s keeps its umlaut', (_name, bytes) => {
  expect(decodeTextFile(new Uint8Array(bytes))).toBe('ü');
});

/**
 * One byte for each sign, so the text may only hold signs up to \xff.
 */
const bytesOf = (text: string) => Uint8Array.from(text, (sign) => sign.charCodeAt(0));

test('a list in the character set of DOS keeps its umlauts, and quotation marks of Windows are none', () => {
  expect(decodePlainText(bytesOf('M\x81ller, Gr\x94\xe1e 5 m\xfd'))).toBe('Müller, Größe 5 m²');
  // The same bytes 0x84 and 0x94 are ä and ö in DOS but quotation marks in Windows, so they alone
  // can't decide for DOS.
  const quoted = bytesOf('M\xfcller sagt \x84ja\x94.');
  expect(decodePlainText(quoted)).toBe(decodeTextFile(quoted));
});

// € is 0x20AC, hence \xac\x20 with the low byte first. \x005 is a null and then the digit 5, as \0
// can't stand directly before a digit.
test.each([
  ['low', 'P\0r\0e\0i\0s\0 \x005\0 \0\xac\x20'],
  ['high', '\0P\0r\0e\0i\0s\0 \x005\0 \x20\xac'],
])('a list in UTF-16 without a mark, %s byte first, keeps its signs', (_, written) => {
  expect(decodePlainText(bytesOf(written))).toBe('Preis 5 €');
});

// One byte means different signs: \xb3 is і in the Ukrainian name and ³ in the French line.
test.each([
  ['Turkey', 'Ay\xfee Y\xfdld\xfdz', 'Ayşe Yıldız'],
  ['Poland', '\xa3ukasz Wi\x9cniewski', 'Łukasz Wiśniewski'],
  ['Ukraine', '\xd1\xe2\xb3\xf2\xeb\xe0\xed\xe0', 'Світлана'],
  ['a Macintosh', 'J\x9arg M\x9fller', 'Jörg Müller'],
  ['France', 'Ren\xe9e \xc6gir, 3 m\xb3, \xa7 5', 'Renée Ægir, 3 m³, § 5'],
])('names in a list from %s stay whole', (_, written, text) => {
  expect(decodePlainText(bytesOf(written))).toBe(text);
});

test('recipients are named by their issuer, and oneself by name', () => {
  const tools: Pick<CertificateTools, 'recipients' | 'subjectName' | 'issuerName'> = {
    recipients: () => [
      { issuerDer: new Uint8Array([1]), serial: new Uint8Array([0, 0, 7]) },
      { issuerDer: new Uint8Array([1]), serial: new Uint8Array([8]) },
    ],
    subjectName: () => 'Ada',
    issuerName: () => 'Amt',
  };
  // The serial 7 has to match 0, 0, 7: leading zeros don't count. The other recipient, 8, is named
  // by its issuer.
  const own = { certificate: { subject: {}, issuerDer: new Uint8Array([1]), serial: new Uint8Array([7]) } };
  expect(recipientNames(tools, { seed: new Uint8Array(), envelopes: [] }, own)).toEqual(['Ada', 'Zertifikat von Amt']);
});

// The middle one goes on after its first %%EOF and breaks off within the xref table, so an earlier
// end mark isn't enough.
test.each([
  ['startxref\n9\n%%EOF\n', false],
  ['startxref\n9\n%%EOF\n12 0 obj\n<</Type/Sig>>\nendobj\nxref\n12 1\n00000', true],
  ['startxref\n9\n%%EOF\n12 0 obj\n<</Type/Sig>>\nendobj\nstartxref\n80\n%%EOF', false],
])('a file that ends with %j lacks its end: %s', (end, isCut) => {
  expect(!!missingEndNotice(new TextEncoder().encode(end))).toBe(isCut);
});
