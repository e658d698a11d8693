import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { createZipCollector, writeLargeZip } from './zip.ts';

test('a collected archive holds small and large entries in their order', async () => {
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
