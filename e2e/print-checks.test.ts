/*
 * Checks the preflight for archive and print and the ink preview against one generated flyer. Its
 * areas have known ink values at known places, so the expected percentages and pixel colours
 * follow from the page's geometry. The tests open the document properties with Ctrl+D, start from
 * there, and read results from the page's text or from single pixels of the preview canvas.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import type { Locator } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { asFile, closeBrowser, openFiles, openProgram, type WalkFile } from './program.ts';

afterAll(closeBrowser);

/** A CMYK area, a spot colour, black text, a red stamp and a layer that is switched off; then an empty page. */
async function flyer(): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  const { context, catalog } = doc;
  const { node } = doc.addPage([400, 200]);
  doc.addPage([400, 200]);
  const layer = context.register(context.obj({ Type: 'OCG' }));
  // An exponent of 1 makes the tint linear from no ink to 60 % magenta and 100 % yellow, the CMYK
  // substitute for the spot colour.
  const tint = { FunctionType: 2, Domain: [0, 1], N: 1, C0: [0, 0, 0, 0], C1: [0, 0.6, 1, 0] };
  const stamp = context.register(context.stream('1 0 0 rg 0 0 9 9 re f', { BBox: [0, 0, 9, 9] }));
  // The page is 400 wide: CMYK up to 100, the spot colour up to 200, then a black letter. The last
  // rectangle would cover everything in cyan, but it belongs to the hidden layer.
  const content = `.8 .6 1 .8 k 0 0 100 200 re f /S cs 1 scn 100 0 100 200 re f
    0 g BT /F 250 Tf 215 10 Td (I) Tj ET /OC /L BDC 1 0 0 0 k 0 0 400 200 re f EMC`;
  const entries = context.obj({
    Contents: context.register(context.stream(content)),
    Resources: {
      ColorSpace: { S: ['Separation', 'HKS 7', 'DeviceCMYK', tint] },
      Font: { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica-Bold' } },
      Properties: { L: layer },
    },
    Annots: [{ Subtype: 'Stamp', F: 4, Rect: [300, 0, 400, 200], AP: { N: stamp } }],
  });
  for (const [key, value] of entries.entries()) node.set(key, value);
  catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer] } }));
  return asFile('Flyer.pdf', await doc.save());
}

/**
 * Gives "r,g,b" for one pixel at half the height and the given share of the width. The canvas is
 * drawn shifted left and up, so that pixel lands on a canvas of one pixel.
 */
const colorAt = (picture: Locator, across: number) =>
  picture.evaluate((canvas: HTMLCanvasElement, share) => {
    const copy = new OffscreenCanvas(1, 1).getContext('2d')!;
    copy.drawImage(canvas, -Math.round(canvas.width * share), -canvas.height / 2);
    return copy.getImageData(0, 0, 1, 1).data.slice(0, 3).join();
  }, across);

test('the properties check a document for the archive and for print, until it changes', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await flyer());
  await page.keyboard.press('Control+d');
  const archive = page.getByRole('region', { name: 'PDF/A', exact: true });
  const print = page.getByRole('region', { name: 'Druckvorstufe' });
  await archive.getByRole('button', { name: 'PDF/A vorprüfen' }).click();
  await archive.getByText(/^Das Dokument gibt keinen PDF\/A-Teil an\. 6 von 15 Prüfungen nicht bestanden\.$/).waitFor();
  await print.getByRole('button', { name: 'Für den Druck prüfen' }).click();
  // The CMYK area adds up to 80 + 60 + 100 + 80 = 320 %.
  await print.getByText(/^Bis 320 % Farbe/).waitFor();
  await expect
    .poll(() => print.getByRole('listitem').first().innerText())
    .toContain('Nicht eingebettet: Helvetica-Bold.');

  // Saving a changed property makes the earlier results obsolete, so both buttons for starting a
  // check have to come back.
  await page.getByLabel('Autor').fill('Anna');
  await page.getByRole('region', { name: 'Eigenschaften' }).getByRole('button', { name: 'Speichern' }).click();
  await archive.getByRole('button', { name: 'PDF/A vorprüfen' }).waitFor();
  await print.getByRole('button', { name: 'Für den Druck prüfen' }).waitFor();
  expect(errors).toEqual([]);
});

test('the output preview shows each ink, its values under the pointer, and where there is too much', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await flyer());
  await page.keyboard.press('Control+d');
  await page.getByRole('button', { name: 'Ausgabevorschau' }).click();
  const dialog = page.getByRole('dialog', { name: 'Ausgabevorschau' });
  const picture = dialog.getByRole('img', { name: 'Seite 1 aus den eingeschalteten Druckfarben' });
  // Drops the heading row and reduces white space to single blanks, so each row compares as one
  // line.
  const rows = async () =>
    (await dialog.getByRole('row').allInnerTexts()).slice(1).map((row) => row.replace(/\s+/g, ' ').trim());

  // The pointer is over the CMYK area, whose inks fill the last column. The first is the average
  // over the page: cyan covers a quarter at 80 %, hence 20 %. Magenta gets 15 % there and 25 %
  // from the red stamp. The hidden layer adds nothing.
  await picture.hover({ position: { x: 50, y: 50 } });
  await expect
    .poll(rows)
    .toEqual([
      'Cyan 20 % 80 %',
      'Magenta 40 % 60 %',
      'Gelb 50 % 100 %',
      expect.stringMatching(/^Schwarz \d+ % 80 %$/),
      'HKS 7 25 % 0 %',
      'Gesamt 320 %',
    ]);
  // 0.625 of 400 is 250, inside the stem of the black letter.
  expect(await colorAt(picture, 0.625)).toBe('29,29,27');
  await dialog.getByRole('checkbox', { name: 'Gesamtfarbauftrag über 300 % markieren' }).check();
  await expect.poll(() => colorAt(picture, 0.1)).toBe('0,230,118');
  // Without black the letter's place shows white paper, and the CMYK area falls from 320 % to 240
  // %, below the limit, so its marking goes.
  await dialog.getByRole('checkbox', { name: 'Schwarz' }).uncheck();
  await expect.poll(() => colorAt(picture, 0.625)).toBe('255,255,255');
  expect(await colorAt(picture, 0.1)).not.toBe('0,230,118');

  await dialog.getByRole('button', { name: 'Nächste Seite' }).click();
  // The second page is empty, and with the pointer off the picture there is a dash instead of a
  // value.
  await expect.poll(rows).toContain('Cyan 0.0 % –');
  await dialog.getByRole('button', { name: 'Vorige Seite' }).click();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'hidden' });
  expect(errors).toEqual([]);
});
