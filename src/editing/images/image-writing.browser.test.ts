import { PDFDocument } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { type Matrix, translateMatrix } from '../../pdf/geometry/matrix.ts';
import { closedDrafts } from '../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { reopenDrafts } from '../../workspace/documents/open-drafts.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { writeImageEdit } from './image-writing.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

async function pageWithPicture(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext('2d')!.fillRect(0, 0, 40, 20);
  const doc = await PDFDocument.create();
  const picture = await doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer());
  doc.addPage([400, 400]).drawImage(picture, { x: 50, y: 60, width: 40, height: 20 });
  return doc.save();
}

const places = async (bytes: Uint8Array) =>
  listPageImages(await PDFDocument.load(bytes), 0).map(({ frame }) => frame.slice(4).map(Math.round));

test('a picture that was moved twice stands where it was put, though a crash came before either was written', async () => {
  const bytes = await pageWithPicture();
  const [image] = listPageImages(await PDFDocument.load(bytes), 0);
  const first = (await openDocumentBytes('Bericht.pdf', bytes))!;
  const move = (frame: Matrix, to: Matrix) =>
    writeImageEdit(first, { page: 1, image: { ...image, frame }, label: 'Bild verschieben', change: { frame: to } });
  const once = translateMatrix(image.frame, 100, 0);
  const writing = [move(image.frame, once), move(once, translateMatrix(once, 0, 200))];
  const kept = structuredClone(closedDrafts(first, 0));
  await Promise.all(writing);

  const second = (await openDocumentBytes('Bericht.pdf', bytes))!;
  reopenDrafts(second, {}, kept);
  await expect.poll(() => places(getDocument(second)!.bytes)).toEqual([[150, 260]]);
});
