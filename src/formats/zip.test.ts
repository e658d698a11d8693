/*
 * Round trips through fflate's `unzipSync` check archives put together from single-entry ones,
 * where each directory record needs its own offset. The last test reads raw directory bytes, since
 * the unpacked result doesn't show those marks.
 */
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { createZipCollector, writeLargeZip, writeZip } from './zip.ts';

test('a collected archive holds small and large entries in their order', async () => {
  // PDFs are stored, so sizes count in full: the second entry passes 1 MiB and hands over a blob,
  // the two of 700,000 do so together, and the last waits for `finish`.
  const sizes = [5, 2_000_000, 0, 700_000, 700_000, 9];
  const zip = createZipCollector();
  for (const [index, size] of sizes.entries())
    zip.add({ name: `${index}.pdf`, bytes: new Uint8Array(size).fill(index) });
  const files = Object.values(unzipSync(new Uint8Array(await zip.finish().arrayBuffer())));
  expect(files.map(({ length }) => length)).toEqual(sizes);
  expect(files.every((bytes, index) => bytes.every((byte) => byte === index))).toBe(true);
});

test('a large archive keeps texts that are encoded and compressed in pieces', async () => {
  // The pieces end between the halves of a letter.
  const long = `a${'😀ä'.repeat(800_000)}`;
  const parts = unzipSync(
    await writeLargeZip([
      { name: 'mimetype', bytes: 'x' },
      { name: 'a/b.xml', bytes: long },
    ]),
  );
  expect(Object.keys(parts)).toEqual(['mimetype', 'a/b.xml']);
  expect(new TextDecoder().decode(parts['a/b.xml']) === long).toBe(true);
});

test('each entry is marked as made on Unix, where names are UTF-8, and as a readable file', () => {
  const bytes = Buffer.from(writeZip([{ name: 'Käufer – ß.pdf', bytes: 'x' }]));
  // The signature of a directory record; byte 5 names the system, and the upper half of the field
  // at 38 holds the Unix mode.
  const record = bytes.indexOf('PK\x01\x02');
  expect(bytes[record + 5]).toBe(3);
  expect(bytes.readUInt32LE(record + 38) >>> 16).toBe(0o100644);
  expect(Object.keys(unzipSync(bytes))).toEqual(['Käufer – ß.pdf']);
});
