/*
 * Exercises the version store against the browser's real IndexedDB. Each version is filled with
 * one number, so a list of first bytes shows which versions are kept and in what order. Names
 * carry a random part, which keeps versions left by other runs out of the results.
 */
import { expect, test, vi } from 'vitest';
import { listVersions, versionStore } from './version-store.ts';

/**
 * Loads from the device first, so the result is what was stored and not merely what the state
 * still holds. `Response` reads byte arrays and blobs alike.
 */
const stored = async (name: string) => {
  await versionStore.getState().load(name);
  const versions = listVersions(versionStore.getState().byName, name);
  return Promise.all(versions.map(async ({ bytes }) => (await new Response(bytes as BodyInit).bytes())[0]));
};

test('versions are kept per name, once each, and a device that fails replaces none', async () => {
  const name = `Bericht ${crypto.randomUUID()}.pdf`;
  const { keep, forget } = versionStore.getState();
  for (const content of [1, 1, 2]) await keep(name, new Uint8Array([content]));
  await keep(` ${name.toUpperCase()} `, new Uint8Array([3]));
  expect(await stored(name)).toEqual([1, 2, 3]);

  // Fails just the next read. `keep` has to reject before it writes: taking an unreadable list for
  // an empty one would replace the three versions with one.
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementationOnce(() => {
    throw new DOMException('Unreadable', 'UnknownError');
  });
  await expect(keep(name, new Uint8Array([4]))).rejects.toThrow();
  expect(await stored(name)).toEqual([1, 2, 3]);

  await forget(name, listVersions(versionStore.getState().byName, name)[1].at);
  expect(await stored(name)).toEqual([1, 3]);
  await forget(name);
  expect(await stored(name)).toEqual([]);
});

test('large versions stay outside of the window, in the order in which they were saved', async () => {
  const name = `Scan ${crypto.randomUUID()}.pdf`;
  const { keep, forget } = versionStore.getState();
  const scan = (content: number, length = 9_000_000) => new Uint8Array(length).fill(content);
  // Started together without waiting, so only the store's own queue keeps the small last version
  // from overtaking the large ones, and lets the repeated 2 be compared with the first.
  await Promise.all([keep(name, scan(1)), keep(name, scan(2)), keep(name, scan(2)), keep(name, scan(3, 100))]);
  expect(await stored(name)).toEqual([1, 2, 3]);
  const isBlob = listVersions(versionStore.getState().byName, name).map(({ bytes }) => bytes instanceof Blob);
  expect(isBlob).toEqual([true, true, false]);
  // `forget` is given while the version is still being written, and must run after it, or that
  // version would reappear.
  await Promise.all([keep(name, scan(4)), forget(name)]);
  expect(await stored(name)).toEqual([]);
});
