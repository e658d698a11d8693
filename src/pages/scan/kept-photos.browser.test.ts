import { afterEach, expect, test, vi } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { storeKeys } from '../../workspace/documents/device-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { keepPhotos, keptPhotos, replacePhotos } from './kept-photos.ts';

afterEach(() => vi.restoreAllMocks());

const photo = { jpeg: new Blob(['Foto'], { type: 'image/jpeg' }), width: 40, height: 30, corners: [] as never };

test('photos stay on the device until the document made of them lies there', async () => {
  await keepPhotos([photo]);
  const doc = await createPdf();
  doc.addPage();
  const id = await openDocumentBytes('Scan.pdf', await savePdf(doc), { dirty: true });
  const remove = vi.spyOn(IDBObjectStore.prototype, 'delete');
  const kept = new Promise<string[]>((resolve) => {
    remove.mockImplementation(() => {
      resolve(storeKeys('session:'));
      return undefined as never;
    });
  });
  void replacePhotos();
  expect(await kept).toEqual([`session:${id}`]);
});

test('photos are kept where the browser stores no Blobs, as in private windows', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  await keepPhotos([photo]);
  expect(put.mock.calls).toEqual([[[{ ...photo, jpeg: new TextEncoder().encode('Foto') }], 'scan']]);
  const [back] = await keptPhotos();
  expect([await back.jpeg.text(), back.jpeg.type, back.width]).toEqual(['Foto', 'image/jpeg', 40]);
  // Thrown away while they are still being written.
  await Promise.all([keepPhotos([photo]), keepPhotos([])]);
  expect(await keptPhotos()).toEqual([]);
});
