/*
 * Checks that `aes256Pieces` lets other tasks run between batches, with a cipher that blocks the
 * thread for 15 ms a call.
 */
import { PDFRef } from '@cantoo/pdf-lib';
import { afterEach, expect, test, vi } from 'vitest';
import { aes256Pieces } from './encrypt-objects.ts';

afterEach(() => vi.restoreAllMocks());

test('the window answers while a large file is encrypted, also where the browser encrypts at once', async () => {
  const answer = vi.fn();
  let calls = 0;
  vi.spyOn(crypto.subtle, 'encrypt').mockImplementation(async (_algorithm, _key, data) => {
    if (calls++ === 0) setImmediate(answer);
    const end = performance.now() + 15;
    while (performance.now() < end);
    return new ArrayBuffer(data.byteLength + 16);
  });
  // Two of these exceed the limit of 1,000,000 bytes, so each scan gets a batch and a cipher call
  // of its own.
  const scans = Array.from({ length: 8 }, () => ({ ref: PDFRef.of(1), bytes: new Uint8Array(600_000) }));
  const encrypted = aes256Pieces(new Uint8Array(32))(scans) as Promise<Uint8Array[]>;
  const answered = encrypted.then(() => answer.mock.calls.length);
  // Counted the moment encryption ends: an answer that came only afterwards would leave 0.
  expect(await answered).toBe(1);
  expect(await encrypted).toHaveLength(scans.length);
});
