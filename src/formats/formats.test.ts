/*
 * Runs the helpers for file names, archives, character sets and typed numbers on awkward input.
 */
import { strFromU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { encodeLatin1 } from './bytes.ts';
import { fileNamePart, partFileName, plainFileName, safeFileName, uniqueNamer } from './file-names.ts';
import { parseGermanNumber } from './german-number.ts';
import { decodeXmlFile } from './text-decoding.ts';
import { writeZip } from './zip.ts';

test('texts become file names', () => {
  expect(safeFileName(' Müller/\\Meier ')).toBe('Müller-Meier');
  expect(fileNamePart('Kapitel 1: Einleitung?')).toBe('Kapitel 1 Einleitung');
  // The emoji is the 80th character but takes two UTF-16 units; a cut by units would leave half of
  // it.
  expect(fileNamePart(`${'a'.repeat(79)}😀b`)).toBe(`${'a'.repeat(79)}😀`);
  expect(partFileName('???')).toBe('Teil');
});

test('marks that turn letters around don’t hide what kind of file it is', () => {
  expect(plainFileName('rechnung\u202Efdp.exe')).toBe('rechnungfdp.exe');
  expect(plainFileName('חשבונית.pdf')).toBe('חשבונית.pdf');
});

test('a name is handed out once', () => {
  // One namer serves the whole list, and "B" counts as taken. The second "a.pdf" goes on from the
  // number 2 that "A.pdf" used and becomes "a (3).pdf". In "v1.0/c" the dot belongs to the folder,
  // so the number goes to the end.
  const names = ['a.pdf', 'A.pdf', 'a (2).pdf', 'a.pdf', 'b', 'v1.0/c', 'v1.0/c'].map(uniqueNamer(['B']));
  expect(names).toEqual(['a.pdf', 'A (2).pdf', 'a (2) (2).pdf', 'a (3).pdf', 'b (2)', 'v1.0/c', 'v1.0/c (2)']);
});

test('entries of an archive stay inside its folder, and none is lost', () => {
  const names = ['../../x.pdf', '/x.pdf', 'C:\\Akten\\.\\y.txt', 'a/.. /b.txt', '..', '__proto__'];
  // Each entry holds its own given name, which shows below that renaming mixed up no contents.
  const files = unzipSync(writeZip(names.map((name) => ({ name, bytes: name }))));
  expect(Object.keys(files)).toEqual(['x.pdf', 'x (2).pdf', 'C-/Akten/y.txt', 'a/b.txt', 'Datei', '_proto_']);
  expect(Object.values(files).map((bytes) => strFromU8(bytes))).toEqual(names);
});

test.each([
  ['a mark before the declaration', '\xef\xbb\xbf<?xml version="1.0" encoding="latin1"?>\xc3\xbc', 'ü'],
  ['UTF-16', '\xfe\xff\x00\xfc', 'ü'],
  ['the declared set', '<?xml version="1.0" encoding="ISO-8859-15"?>\xa4', '€'],
  ['UTF-8 that claims to be UTF-16', '<?xml version="1.0" encoding="UTF-16"?>\xc3\xbc', 'ü'],
  ['an unknown set', '<?xml version="1.0" encoding="x-y"?>\xc3\xbc', 'ü'],
  ['no UTF-8', 'f\xfc', 'ü'],
])('text is decoded: %s', (_, bytes, last) => {
  // Each escape stands for one byte, and the last character alone tells which set was used.
  expect(decodeXmlFile(encodeLatin1(bytes)).at(-1)).toBe(last);
});

// A lone dot groups thousands only before three digits and after a number that doesn't begin with
// 0: "1.000" is 1000, "0.125" stays a fraction.
test.each([
  ['1.234,50', 1234.5],
  ['1 234', 1234],
  ['12.5', 12.5],
  ['1.000', 1000],
  ['0.125', 0.125],
  ['', 0],
  ['1,2,3', Number.NaN],
  ['1,234.50', Number.NaN],
  ['12,50 €', Number.NaN],
  ['0x10', Number.NaN],
])('"%s" is %d', (text, number) => {
  expect(parseGermanNumber(text)).toBe(number);
});
