/** Small files that were made to hang the program or to fill its memory. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test, vi } from 'vitest';
import { xlsx } from './fixture.ts';
import { readHtml } from './html-reader.ts';
import { pictureEmbedder } from './layout/picture-embedder.ts';
import { readXlsx } from './sheets/read-xlsx.ts';
import { marginBlocks } from './texts/page-margins.ts';

/**
 * Work that grows with the square of this length would need 160 billion steps, so a slow pattern
 * can't slip under the time limit below.
 */
const LONG = 400_000;

// Each input is built inside its function, so the clock covers building as well as reading.
// `await` takes plain results and promises alike.
test.each([
  ['a gap in preformatted text', () => readHtml(`<pre>a${' '.repeat(LONG)}b</pre>`)],
  ['thousands of elements that nobody closed', () => readHtml(`${'<i>Wort '.repeat(60_000)}<p>Ende`)],
  ['thousands of comments that nobody closed', () => readHtml('<!--'.repeat(60_000))],
  [
    'a rule of dashes at the margin',
    () => marginBlocks([{ kind: 'paragraph', runs: [{ text: `${'-'.repeat(10_000)}x` }] }]),
  ],
  [
    'a table whose cells reach over all further rows',
    () => readHtml(`<table>${'<tr><td rowspan=60000 colspan=90>a'.repeat(4000)}`),
  ],
  [
    'a number format of brackets',
    () => readXlsx(xlsx([{ name: 'A', rows: '<row><c s="0"><v>1</v></c></row>' }], ['['.repeat(LONG)])),
  ],
])('%s is read without delay', async (_, read) => {
  const start = performance.now();
  await read();
  // Milliseconds when all is well, minutes when not.
  expect(performance.now() - start).toBeLessThan(10_000);
});

test('a cell at the far end of every row doesn’t fill the memory', async () => {
  // XFD is column 16,384, the last that a sheet can have. Filling the gap in front of it in 330
  // rows would make 5,406,720 cells out of a few kilobytes.
  const rows = '<row><c r="XFD1"><v>1</v></c></row>'.repeat(330);
  await expect(readXlsx(xlsx([{ name: 'A', rows }]))).rejects.toThrow('Die Tabelle ist zu groß, um sie umzuwandeln.');
});

test('a picture of gigabytes is left out before anything is unpacked', async () => {
  // A PNG states its width at byte 16 and its height at byte 20, high byte first, as `DataView`
  // writes by default. At four bytes each, 60,000 × 60,000 pixels would unpack to 14.4 GB.
  const header = new DataView(new ArrayBuffer(33));
  header.setUint32(16, 60_000);
  header.setUint32(20, 60_000);
  const embedPng = vi.fn(async () => null);
  const embed = pictureEmbedder({ embedPng } as unknown as PDFDocument);
  expect(await embed({ bytes: new Uint8Array(header.buffer), type: 'png' })).toBeNull();
  expect(embedPng).not.toHaveBeenCalled();
});
