/*
 * Tests how text files become pages and how their bytes become letters.
 */
import { expect, test } from 'vitest';
import { decodeTextFile } from '../../formats/text-decoding.ts';
import { loadPdf } from '../document.ts';
import { textToPdf } from './text-to-pdf.ts';

test('text takes 45 lines a page; an empty file still gives one', async () => {
  const pagesOf = async (text: string) => (await loadPdf(await textToPdf(text))).getPageCount();
  expect(await pagesOf('')).toBe(1);
  // The last line break opens one more, empty line: 44 breaks make 45 lines, 45 make 46 and a
  // second page.
  expect(await pagesOf('Zeile\n'.repeat(44))).toBe(1);
  expect(await pagesOf('Zeile\n'.repeat(45))).toBe(2);
});

test('a long text leaves the window time to answer', async () => {
  let answers = 0;
  // The timer can fire only while `textToPdf` gives control back to the event loop.
  const timer = setInterval(() => {
    answers += 1;
  });
  await textToPdf('Sehr geehrte Damen und Herren, anbei die Unterlagen zum Vorgang.\n'.repeat(3000));
  clearInterval(timer);
  expect(answers).toBeGreaterThan(5);
});

test.each([
  ['UTF-8', [0x47, 0x72, 0xc3, 0xbc, 0xc3, 0x9f, 0x65]],
  ['Windows-1252', [0x47, 0x72, 0xfc, 0xdf, 0x65]],
  ['UTF-16 with its mark', [0xff, 0xfe, 0x47, 0, 0x72, 0, 0xfc, 0, 0xdf, 0, 0x65, 0]],
])('%s is read with its umlauts', (_, bytes) => {
  expect(decodeTextFile(new Uint8Array(bytes))).toBe('Grüße');
});
