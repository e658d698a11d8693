/*
 * Sends every byte value through a program that copies its input, which covers the base64 encoding
 * in both directions.
 */
import { expect, test } from 'vitest';
import { runJudge } from './judge.ts';

test('files reach a judge from the browser and come back byte for byte', async () => {
  const bytes = Uint8Array.from({ length: 256 }, (_, index) => index);
  const { status, files } = await runJudge('openssl', ['enc', '-none', '-in', 'a', '-out', 'b'], { a: bytes });
  expect([status, files]).toEqual([0, { b: bytes }]);
});
