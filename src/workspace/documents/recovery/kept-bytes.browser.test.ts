/*
 * Makes the browser's store abort when given a Blob, then writes a large document both unhurried
 * and urgently and reads it back byte for byte.
 */
import { expect, test, vi } from 'vitest';
import { bytesEqual } from '../../../formats/bytes.ts';
import { SESSION_PREFIX, storeGet } from '../device-store.ts';
import { dropKeptBytes, type KeptBytes, keepBytes, readKeptBytes } from './kept-bytes.ts';

test('a large document is kept where the browser stores no Blobs, as in private windows', async () => {
  // Fetched before the spy is set, or the mock would call itself endlessly.
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (!(value instanceof Blob)) return put.call(this, value, key);
    // The second can't be added, which ends the transaction.
    this.add('', key);
    return this.add('', key);
  });
  // Above the 8 MiB limit under which `keepBytes` never considers a Blob.
  const bytes = new Uint8Array(9 * 1024 * 1024).fill(7);
  for (const isUrgent of [false, true]) {
    // From 7 to 8, then 9: the second round can't pass on the first one's bytes.
    bytes[0]++;
    expect(await keepBytes('a', bytes, isUrgent, () => ({ record: {} }))).toBe(true);
    const kept = (await storeGet<KeptBytes>(`${SESSION_PREFIX}a`))!;
    expect(bytesEqual(await readKeptBytes('a', kept), bytes)).toBe(true);
  }
  await dropKeptBytes('a');
});
