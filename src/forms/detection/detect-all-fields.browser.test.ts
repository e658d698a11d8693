/*
 * Runs the whole detection on documents built in memory and compares the places found with the
 * geometry that was drawn. Some pages are drawn as vectors; scans are painted on a canvas and
 * embedded as one PNG that fills the page, so pixels divided by the scale, with y flipped, give
 * the expected points. Every test goes through `detect`, which opens the same bytes once for
 * pdf-lib and once for pdf.js. Expected cells lie a point inside their frames, because detection
 * insets them.
 */
import { degrees, rgb } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { createFields } from '../fields/create-field.ts';
import { detectAllFields } from './detect-all-fields.ts';

/**
 * The proxy stays open until detection has settled, since pages are still read from it on the way;
 * it is destroyed after a rejection too.
 */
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
  // At two pixels to the point this frame covers x 100 to 130 and, counted from the bottom, y 100
  // to 300; the inset of one point makes it [101, 101, 129, 299].
  context.strokeRect(200, 200, 60, 400);
  const scan = doc.addPage([400, 400]);
  scan.drawImage(await doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer()), { width: 400, height: 400 });
  // Neither cropping nor turning moves the expected rectangle, which is given in the page's own
  // unrotated coordinates.
  scan.setCropBox(50, 20, 300, 360);
  scan.setRotation(degrees(90));
  return savePdf(doc);
}

test('finds fields on drawn and scanned pages, and none where they have been made', async () => {
  const form = await flatForm();
  const found = await detect(form);
  // A precision of -0.6 allows a difference of 10^0.6 / 2, about 2 points.
  const near = (numbers: number[]) => numbers.map((number) => expect.closeTo(number, -0.6));
  expect(found).toMatchObject([
    { page: 0, name: 'name', rect: [101, 301, 299, 319] },
    { page: 1, name: 'name_2' },
    { page: 2, kind: 'text', reason: 'Rahmen', rect: near([101, 101, 129, 299]) },
  ]);
  // A find that shares more than half of the smaller area with an existing field is dropped, so a
  // second run over its own fields yields nothing.
  expect(await detect(await modifyPdf(form, (doc) => createFields(doc, found)))).toEqual([]);
});

test('lines above the footer of every page are no places to write on', async () => {
  const doc = await createPdf();
  // The rim is 15% of 600, so 90 points, and these lines lie within it. They repeat on four pages,
  // which reaches the threshold of max(3, 4 / 4) = 3, and all are dropped.
  for (let number = 1; number <= 4; number++) {
    const page = doc.addPage([400, 600]);
    page.drawLine({ start: { x: 40, y: 50 }, end: { x: 360, y: 50 } });
    page.drawText(`Seite ${number}`, { x: 40, y: 36, size: 10 });
  }
  // Above the rim, so it stays however often it occurs.
  doc.getPage(3).drawLine({ start: { x: 40, y: 200 }, end: { x: 360, y: 200 } });
  expect(await detect(await savePdf(doc))).toMatchObject([{ page: 3, name: 'feld', rect: [40, 201, 360, 216] }]);
});

test('the upright name of a narrow column is no place to write on', async () => {
  const doc = await createPdf();
  const page = doc.addPage([400, 400]);
  for (const y of [200, 300]) {
    page.drawText('Impfung:', { x: 40, y: y + 20, size: 10 });
    page.drawRectangle({ x: 100, y, width: 200, height: 60, borderColor: rgb(0, 0, 0), borderWidth: 1 });
  }
  // Only this turned word tells the two boxes apart; the lower one, from y 200, must remain as
  // 201.
  page.drawText('Polio', { x: 200, y: 320, size: 8, rotate: degrees(90) });
  expect((await detect(await savePdf(doc))).map(({ rect }) => Math.round(rect[1]))).toEqual([201]);
});

test('on a scan that lay askew, fields lie where their places are seen', async () => {
  const canvas = new OffscreenCanvas(1200, 1200);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, 1200, 1200);
  // Turns everything about the centre of the sheet. The middle of the first entry cell moves from
  // (725, 330) to about (732, 333.4) pixels, which is (244, 288.9) in points. Unturned it would be
  // (241.7, 290), outside the tolerance of about one point below.
  context.translate(600, 600);
  context.rotate((1.5 * Math.PI) / 180);
  context.translate(-600, -600);
  context.fillStyle = 'black';
  context.font = '30px sans-serif';
  for (const [row, label] of ['Vorname', 'Nachname', 'Wohnort'].entries()) {
    context.strokeRect(100, 300 + 60 * row, 250, 60);
    context.strokeRect(350, 300 + 60 * row, 750, 60);
    context.fillText(label, 120, 340 + 60 * row);
  }
  const doc = await createPdf();
  const image = await doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer());
  doc.addPage([400, 400]).drawImage(image, { width: 400, height: 400 });
  const found = await detect(await savePdf(doc));
  const middles = found.map(({ rect: [x1, y1, x2, y2] }) => [(x1 + x2) / 2, (y1 + y2) / 2]);
  const near = (x: number, y: number) => [expect.closeTo(x, -0.3), expect.closeTo(y, -0.3)];
  expect(middles).toEqual([near(243.9, 288.8), near(243.4, 268.8), near(242.8, 248.8)]);
});

test('on a scan, coloured rows, white boxes on a tint and cells below a dark head are places, dark bars are none', async () => {
  const canvas = new OffscreenCanvas(1200, 1200);
  const context = canvas.getContext('2d')!;
  const paint = (color: string, x: number, y: number, width: number, height: number) => {
    context.fillStyle = color;
    context.fillRect(x, y, width, height);
  };
  paint('white', 0, 0, 1200, 1200);
  paint('#333333', 100, 100, 1000, 60);
  for (const [row, color] of ['#dddddd', '#f0f0f0', '#dddddd'].entries()) paint(color, 100, 160 + 60 * row, 1000, 60);
  // The columns are parted by white gaps.
  paint('white', 597, 160, 5, 180);
  // The headings come out white on the dark bar, because the last call of `paint` left white as
  // the fill colour.
  context.font = '30px sans-serif';
  context.fillText('Name', 120, 140);
  context.fillText('Telefon', 620, 140);
  paint('#d8e8d8', 100, 500, 1000, 200);
  paint('white', 400, 560, 600, 60);
  paint('white', 200, 640, 36, 36);
  context.fillStyle = 'black';
  context.fillText('ledig', 250, 670);
  // The square of a legend.
  paint('#888888', 500, 640, 36, 36);
  paint('#555555', 200, 800, 100, 200);
  const doc = await createPdf();
  const image = await doc.embedPng(await (await canvas.convertToBlob()).arrayBuffer());
  doc.addPage([400, 400]).drawImage(image, { width: 400, height: 400 });
  const found = await detect(await savePdf(doc));
  const near = (...numbers: number[]) => numbers.map((number) => expect.closeTo(number, -0.6));
  // Six cells below the head, the white box and the tick box, which keeps its full 12 points
  // without an inset. The head, the legend's square and the dark bar must not appear.
  expect(found.map(({ rect }) => rect)).toEqual([
    ...[0, 1, 2].flatMap((row) => [
      near(34, 328 - 20 * row, 199, 346 - 20 * row),
      near(201, 328 - 20 * row, 366, 346 - 20 * row),
    ]),
    near(134, 194, 332, 212),
    near(67, 175, 79, 187),
  ]);
});

test('a scan without a resolution is a sheet of several times the size, with the same fields', async () => {
  const canvas = new OffscreenCanvas(1240, 1240);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, 1240, 1240);
  context.fillStyle = 'black';
  context.font = '21px sans-serif';
  const labels = ['Vorname und Familienname', 'Straße und Hausnummer', 'Postleitzahl und Wohnort'];
  for (const [row, label] of labels.entries()) {
    context.strokeRect(100, 200 + 50 * row, 320, 50);
    context.strokeRect(420, 200 + 50 * row, 700, 50);
    context.fillText(label, 110, 232 + 50 * row);
    context.strokeRect(100, 500 + 50 * row, 22, 22);
    context.fillText(label, 140, 518 + 50 * row);
  }
  const image = await (await canvas.convertToBlob()).arrayBuffer();
  const foundAt = async (side: number) => {
    const doc = await createPdf();
    doc.addPage([side, side]).drawImage(await doc.embedPng(image), { width: side, height: side });
    const found = await detect(await savePdf(doc));
    // Widths count in twentieths of the side, so both sheets can be compared. The kind is the
    // stricter check: a row of 50 pixels is 24 points high on the small sheet but 50 on the large
    // one, where `kindOfHeight` would say multiline if the size were not evened out.
    return found.map(({ kind, rect: [left, , right] }) => `${kind} ${Math.round((20 * (right - left)) / side)}`);
  };
  const found = await foundAt(595);
  expect(found).toHaveLength(6);
  expect(await foundAt(1240)).toEqual(found);
});
