import { afterEach, expect, test, vi } from 'vitest';
import { keepPhotos, keptPhotos } from './kept-photos.ts';

afterEach(() => vi.restoreAllMocks());

test('photos are kept where the browser stores no Blobs, as in private windows', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  const photo = { jpeg: new Blob(['Foto'], { type: 'image/jpeg' }), width: 40, height: 30, corners: [] as never };
  await keepPhotos([photo]);
  expect(put.mock.calls).toEqual([[[{ ...photo, jpeg: new TextEncoder().encode('Foto') }], 'scan']]);
  const [back] = await keptPhotos();
  expect([await back.jpeg.text(), back.jpeg.type, back.width]).toEqual(['Foto', 'image/jpeg', 40]);
  // Thrown away while they are still being written.
  await Promise.all([keepPhotos([photo]), keepPhotos([])]);
  expect(await keptPhotos()).toEqual([]);
});
