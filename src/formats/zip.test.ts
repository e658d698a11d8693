import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { createZipCollector } from './zip.ts';

test('a collected archive holds small and large entries in their order', async () => {
  const sizes = [5, 2_000_000, 0, 700_000, 700_000, 9];
  const zip = createZipCollector();
  for (const [index, size] of sizes.entries())
    zip.add({ name: `${index}.pdf`, bytes: new Uint8Array(size).fill(index) });
  const files = Object.values(unzipSync(new Uint8Array(await zip.finish().arrayBuffer())));
  expect(files.map(({ length }) => length)).toEqual(sizes);
  expect(files.every((bytes, index) => bytes.every((byte) => byte === index))).toBe(true);
});
