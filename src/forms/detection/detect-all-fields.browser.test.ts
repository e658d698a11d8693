import { degrees, rgb } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { createFields } from '../fields/create-field.ts';
import { detectAllFields } from './detect-all-fields.ts';

async function detect(bytes: Uint8Array) {
  const proxy = await openRenderDocument(bytes);
  return detectAllFields(await loadPdf(bytes), proxy).finally(() => proxy.loadingTask.destroy());
}

/** Two drawn pages with the same label, then a scan that is cropped and lies on its side. */
async function flatForm(): Promise<Uint8Array> {
  const doc = await createPdf();
  for (const page of [doc.addPage([400, 400]), doc.addPage([400, 400])]) {
    page.drawText('Name:', { x: 40, y: 305, size: 11 });
    page.drawRectangle({ x: 100, y: 300, width: 200, height: 20, borderColor: rgb(0, 0, 0), borderWidth: 1 });
  }
  const canvas = new OffscreenCanvas(800, 800);
  const context = canvas.getContext('2d')!;
  context.lineWidth = 3;
  context.strokeRect(200, 200, 60, 400);
  const scan = doc.addPage([400, 400]);
  scan.drawImage(await doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer()), { width: 400, height: 400 });
  scan.setCropBox(50, 20, 300, 360);
  scan.setRotation(degrees(90));
  return savePdf(doc);
}

test('finds fields on drawn and scanned pages, and none where they have been made', async () => {
  const form = await flatForm();
  const found = await detect(form);
  const near = (numbers: number[]) => numbers.map((number) => expect.closeTo(number, -0.6));
  expect(found).toMatchObject([
    { page: 0, name: 'name', rect: [101, 301, 299, 319] },
    { page: 1, name: 'name_2' },
    { page: 2, kind: 'text', reason: 'Rahmen', rect: near([101, 101, 129, 299]) },
  ]);
  expect(await detect(await modifyPdf(form, (doc) => createFields(doc, found)))).toEqual([]);
});

test.each([0, 0.2, 1, -3])('a table scanned at %f degrees gives its open cells', async (degrees) => {
  const canvas = new OffscreenCanvas(1600, 1600);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, 1600, 1600);
  context.translate(800, 800);
  context.rotate((degrees * Math.PI) / 180);
  context.translate(-800, -800);
  context.fillStyle = 'black';
  context.lineWidth = 3;
  context.font = 'bold 90px sans-serif';
  context.fillText('ANTRAG DOB', 200, 300);
  context.font = '40px sans-serif';
  for (const [row, label] of ['Name', 'Geburtsort', 'Telefon'].entries()) {
    context.fillText(label, 220, 460 + 80 * row);
    context.strokeRect(200, 400 + 80 * row, 400, 80);
    context.strokeRect(600, 400 + 80 * row, 800, 80);
  }
  const doc = await createPdf();
  const picture = await doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer());
  doc.addPage([400, 400]).drawImage(picture, { width: 400, height: 400 });
  const found = await detect(await savePdf(doc));
  expect(found.map(({ kind }) => kind)).toEqual(['text', 'text', 'text']);
  for (const [row, { rect }] of found.entries()) {
    // Where the middle of the cell has turned to.
    const [x, y, angle] = [50, 90 - 20 * row, (degrees * Math.PI) / 180];
    const middle = [200 + x * Math.cos(angle) + y * Math.sin(angle), 200 - x * Math.sin(angle) + y * Math.cos(angle)];
    expect(Math.hypot((rect[0] + rect[2]) / 2 - middle[0], (rect[1] + rect[3]) / 2 - middle[1])).toBeLessThan(1.5);
    expect(rect[2] - rect[0]).toBeGreaterThan(190);
  }
});

test('lines above the footer of every page are no places to write on', async () => {
  const doc = await createPdf();
  for (let number = 1; number <= 4; number++) {
    const page = doc.addPage([400, 600]);
    page.drawLine({ start: { x: 40, y: 50 }, end: { x: 360, y: 50 } });
    page.drawText(`Seite ${number}`, { x: 40, y: 36, size: 10 });
  }
  doc.getPage(3).drawLine({ start: { x: 40, y: 200 }, end: { x: 360, y: 200 } });
  expect(await detect(await savePdf(doc))).toMatchObject([{ page: 3, name: 'feld', rect: [40, 201, 360, 216] }]);
});
