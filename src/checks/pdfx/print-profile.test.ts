/*
 * Builds small ICC profiles byte by byte and checks what `readPrintProfile` makes of them: the
 * description, the printing condition derived from it, and the refusals. The helpers produce text
 * in which each character is one byte; `profileWith` wraps a single description tag in a header
 * and turns the whole into bytes. Cutting characters off a tag yields damaged profiles, which must
 * still be readable.
 */
import { getDefaultSRGBProfile } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { printerProfileBytes } from '../print/print-fixture.ts';
import { PrintProfileError, readPrintProfile } from './print-profile.ts';

/**
 * Four bytes, highest first. The upper two are fixed at zero, so values up to 65535 fit.
 */
const number = (value: number) => String.fromCharCode(0, 0, value >> 8, value & 255);

/**
 * The padding puts "prtr" at byte 12, "CMYK" at 16 and "acsp" at 36, and ends the header at 128.
 * The tag count (4 bytes) and one entry (12 bytes) follow, which is why the tag starts at 144.
 */
function profileWith(tag: string): Uint8Array {
  const header = `${''.padEnd(12)}prtrCMYK`.padEnd(36) + 'acsp'.padEnd(92);
  return encodeLatin1(`${header}${number(1)}desc${number(144)}${number(tag.length)}${tag}`);
}

/**
 * The stored length includes the closing zero.
 */
const plain = (text: string) => `desc${number(0)}${number(text.length + 1)}${text}\0`;

function localised(texts: Record<string, string>): string {
  const records = Object.entries(texts);
  // Each text fills 20 bytes: ten characters of two bytes. With two records the texts start at 16
  // + 24 = 40 and at 60. A text longer than ten characters would break these offsets.
  const heads = records.map(
    ([language], index) => `${language}XX${number(20)}${number(16 + 12 * records.length + 20 * index)}`,
  );
  const data = records.map(([, text]) => text.padEnd(10, '\0').replace(/./gs, '\0$&'));
  return `mluc${number(0)}${number(records.length)}${number(12)}${heads.join('')}${data.join('')}`;
}

test.each([
  ['Coated FOGRA39 (ISO 12647-2:2004)', 'FOGRA39'],
  ['ISO Coated v2 300% (ECI)', 'FOGRA39'],
  ['ISO Coated', 'FOGRA27'],
  ['pso coated v3', 'FOGRA51'],
  ['GRACoL2013', 'CRPC6'],
  ['U.S. Web Coated (SWOP) v2', 'CGATS TR 001'],
  ['Hausprofil Bogen', 'Custom'],
])('%s stands for %s', (description, identifier) => {
  const { condition } = readPrintProfile(profileWith(plain(description)));
  expect([condition.identifier, 'registry' in condition]).toEqual([identifier, identifier !== 'Custom']);
});

test.each([
  [localised({ de: 'Bogen', en: 'Sheet' }), 'Sheet'],
  [localised({ de: 'Bogen', fr: 'Feuille' }), 'Bogen'],
  [localised({ de: 'Bogen' }).slice(0, -4), 'Druckprofil'],
  [plain('Abgeschnitten').slice(0, -5), 'Abgeschni'],
  [plain('  '), 'Druckprofil'],
])('reads the description (%#)', (tag, description) => {
  expect(readPrintProfile(profileWith(tag)).description).toBe(description);
});

test('refuses what is no profile, or none for print', async () => {
  // 131 bytes is one short of the smallest length accepted. The 200 zero bytes below are long
  // enough but lack the signature.
  expect(() => readPrintProfile(profileWith('').subarray(0, 131))).toThrow('Die Datei ist kein ICC-Farbprofil.');
  expect(() => readPrintProfile(new Uint8Array(200))).toThrow(PrintProfileError);
  for (const bytes of [getDefaultSRGBProfile(), await printerProfileBytes('scnr')]) {
    expect(() => readPrintProfile(bytes)).toThrow('braucht es ein CMYK-Profil');
  }
});
