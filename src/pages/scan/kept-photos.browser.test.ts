/*
 * Checks what is kept of a scan in the browser's IndexedDB, by spying on its object stores and by
 * reading the photos back. The tests share one store and the module's count of attempts, so each
 * begins by writing its own photo.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { storeKeys } from '../../workspace/documents/device-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { keepPhotos, keepUnread, keptPhotos, replacePhotos } from './kept-photos.ts';

afterEach(() => vi.restoreAllMocks());

const photo = { jpeg: new Blob(['Foto'], { type: 'image/jpeg' }), width: 40, height: 30, corners: [] as never };

test('photos stay on the device until the document made of them lies there', async () => {
  await keepPhotos([photo]);
  const doc = await createPdf();
  doc.addPage();
  const id = await openDocumentBytes('Scan.pdf', await savePdf(doc), { dirty: true });
  const remove = vi.spyOn(IDBObjectStore.prototype, 'delete');
  const kept = new Promise<string[]>((resolve) => {
    // Looks at the stored sessions at the moment of the first deletion and deletes nothing. If the
    // photos went before the session was saved, the list would lack the new document.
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
  const [back] = (await keptPhotos()).photos;
  expect([await back.jpeg.text(), back.jpeg.type, back.width]).toEqual(['Foto', 'image/jpeg', 40]);
  // Thrown away while they are still being written.
  await Promise.all([keepPhotos([photo]), keepPhotos([])]);
  // Writes run in the order of their calls, so the empty list wins although the first call has
  // photo bytes to read.
  expect((await keptPhotos()).photos).toEqual([]);
});

test('a photo is kept before it is read, and given up once reading it has ended the page again and again', async () => {
  await keepPhotos([photo]);
  const taken = new File(['roh'], 'IMG_1.jpg');
  // The first two rounds store 1 and 2 attempts, and the file comes back. The third stores 3, the
  // limit, so only its name is left.
  for (let start = 0; start < 3; start++) {
    await keepUnread([taken]);
    const { photos, unread, unreadable } = await keptPhotos();
    expect([photos.length, unread.length, unreadable]).toEqual(start < 2 ? [1, 1, []] : [1, 0, ['IMG_1.jpg']]);
    if (start === 0) expect([unread[0].name, await unread[0].text()]).toEqual(['IMG_1.jpg', 'roh']);
  }
  // Giving up has also removed the unread file, so its name is reported just once.
  const left = await keptPhotos();
  expect([left.photos.length, left.unreadable]).toEqual([1, []]);
  await keepPhotos([]);
});
