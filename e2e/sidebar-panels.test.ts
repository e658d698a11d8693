import { readFileSync } from 'node:fs';
import { endMarkedContent, PDFDocument, PDFName, PDFOperator, PDFString } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { addAnnotation } from '../src/annotations/builders/annotation-fields.ts';
import { attachFile, embeddedFileBytes, listEmbeddedFiles } from '../src/pdf/attachments/embedded-files.ts';
import { loadPdf } from '../src/pdf/document.ts';
import { chooseFiles, closeBrowser, openFiles, openProgram } from './program.ts';

afterAll(closeBrowser);

/** Two pages with a heading and an address each, and what `add` puts there. */
async function openPlan(add?: (doc: PDFDocument) => unknown) {
  const doc = await PDFDocument.create();
  for (const title of ['Erdgeschoss', 'Dach']) {
    const sheet = doc.addPage([595, 842]);
    sheet.drawText(title, { x: 60, y: 780, size: 28 });
    sheet.drawText(`Alle Maße sind am Bau zu prüfen, siehe www.firma.de/${title}.`, { x: 60, y: 740, size: 12 });
  }
  await add?.(doc);
  const { page, errors } = await openProgram();
  await openFiles(page, { name: 'Plan.pdf', mimeType: 'application/pdf', buffer: Buffer.from(await doc.save()) });
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const showPanel = (name: string) =>
    page.getByRole('navigation', { name: 'Seitenleiste' }).getByRole('button', { name }).click();
  return { page, errors, button, showPanel };
}

async function download(page: Page, ask: () => Promise<unknown>): Promise<Buffer> {
  const [file] = await Promise.all([page.waitForEvent('download'), ask()]);
  return readFileSync(await file.path());
}

const save = async (page: Page) =>
  loadPdf(new Uint8Array(await download(page, () => page.keyboard.press('Control+s'))));

/** From and to a point of the first page, in points from its upper left corner. */
async function dragOnPage(page: Page, from: number[], to: number[]): Promise<void> {
  const sheet = page.locator('.page[data-page-number="1"][data-loaded]');
  const { width } = (await sheet.boundingBox())!;
  const [sourcePosition, targetPosition] = [from, to].map(([x, y]) => ({ x: (x * width) / 595, y: (y * width) / 595 }));
  await sheet.dragTo(sheet, { sourcePosition, targetPosition, steps: 4, force: true });
}

test('attachments of one name are kept apart, and the icon on a page hands out its file', async () => {
  const { page, errors, button, showPanel } = await openPlan((doc) => {
    const FS = attachFile(doc, 'Alt.txt', Buffer.from('alt'));
    addAnnotation(doc, 0, { Subtype: 'FileAttachment', Rect: [300, 600, 330, 630], FS });
  });
  expect(String(await download(page, () => page.locator('.fileAttachmentAnnotation').dblclick()))).toBe('alt');
  await showPanel('Anlagen');
  const files = ['Bericht (Entwurf.txt', 'Daten.csv', 'Daten.csv'].map((name, index) => ({
    name,
    mimeType: 'text/plain',
    buffer: Buffer.from(`Inhalt ${index}`),
  }));
  await chooseFiles(page, files, () => button('Datei anhängen').click());
  expect(String(await download(page, () => button('Daten.csv speichern').nth(1).click()))).toBe('Inhalt 2');
  await button('Daten.csv entfernen').first().click();
  await expect.poll(() => button('Daten.csv entfernen').count()).toBe(1);
  const saved = await save(page);
  const contents = listEmbeddedFiles(saved).map((file) => String(Buffer.from(embeddedFileBytes(saved, file)!)));
  expect(contents).toEqual(['alt', 'Inhalt 0', 'Inhalt 2']);
  expect(errors).toEqual([]);
});

test('layers stand in the order of the document and are hidden in the view only', async () => {
  const { page, errors, button, showPanel } = await openPlan((doc) => {
    const { context } = doc;
    const [a, b, c, d] = [...'ABCD'].map((name) =>
      context.register(context.obj({ Type: 'OCG', Name: PDFString.of(name) })),
    );
    doc.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [a, b, c, d], D: { Order: [a, [b, c], d] } }));
    const sheet = doc.getPage(0);
    sheet.node.Resources()!.set(PDFName.of('Properties'), context.obj({ B: b }));
    sheet.pushOperators(PDFOperator.of('BDC' as never, [PDFName.of('OC'), PDFName.of('B')]));
    sheet.drawRectangle({ x: 0, y: 800, width: 40, height: 42 });
    sheet.pushOperators(endMarkedContent());
  });
  const corner = () =>
    page
      .locator('.page[data-page-number="1"] canvas')
      .first()
      .evaluate((canvas: HTMLCanvasElement) => canvas.getContext('2d')!.getImageData(5, 5, 1, 1).data[0]);
  await showPanel('Ebenen');
  await expect.poll(() => page.getByRole('treeitem').allInnerTexts()).toEqual([...'ABCD']);
  expect(await page.getByRole('treeitem', { level: 2 }).allInnerTexts()).toEqual(['B', 'C']);
  await expect.poll(corner).toBe(0);
  await page.getByRole('switch', { name: 'B', exact: true }).click();
  await expect.poll(corner).toBe(255);
  await button('Ebenen wie beim Öffnen').click();
  await expect.poll(corner).toBe(0);
  expect(await button(/^Rückgängig/).isDisabled()).toBe(true);
  expect(errors).toEqual([]);
});

test('a calibrated line measures its length', async () => {
  const { page, errors, button } = await openPlan();
  await button(/^Messen/).click();
  await button('Aus bekannter Strecke').click();
  await dragOnPage(page, [100, 200], [400, 200]);
  await page.getByLabel('Länge').fill('5,40');
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  const tool = page.getByRole('radio', { name: 'Strecke' });
  await tool.click();
  await dragOnPage(page, [100, 200], [400, 200]);
  await button('Messung 5,40 m löschen').waitFor();
  await tool.click();
  await page.getByText('Von Punkt zu Punkt ziehen.').waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});
