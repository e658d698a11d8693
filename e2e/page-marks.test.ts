/*
 * Drives the running program in a browser and checks what it writes onto PDF pages: running
 * footers, Bates numbers, a sound and an edited image. Each test builds its PDF in memory, opens
 * it, works the German interface by role and label, and waits for visible text rather than for
 * fixed times. Results are judged in the view or by loading the saved bytes again with the
 * program's own PDF reader. Every test ends by expecting the list of errors collected since the
 * program was opened to be empty.
 */
import { degrees, PDFDocument } from '@cantoo/pdf-lib';
import type { Locator, Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { decodeLatin1 } from '../src/formats/bytes.ts';
import { listPageImages } from '../src/pdf/content/image-placements.ts';
import { readPageContent } from '../src/pdf/content/page-content.ts';
import { loadPdf } from '../src/pdf/document.ts';
import { asFile, chooseFiles, closeBrowser, openFiles, openProgram, savedBytes, type WalkFile } from './program.ts';

afterAll(closeBrowser);

/** 2 × 1 pixels. */
const WIDE_PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAAD0lEQVR4nGP8z8DAxMAAAAcFAQIHA9H7AAAAAElFTkSuQmCC',
  'base64',
);

/**
 * The result of draw is awaited, so a callback may embed pictures first; whatever it returns is
 * otherwise ignored.
 */
async function pdfWith(name: string, draw: (doc: PDFDocument) => unknown): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  await draw(doc);
  return asFile(name, await doc.save());
}

/**
 * Returns the panel only once its choice of tools is there, so callers can click in it at once.
 */
async function openEditTool(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: /^Bearbeiten/ }).click();
  const panel = page.getByRole('region', { name: 'Bearbeiten' });
  await panel.getByRole('radiogroup', { name: 'Bearbeiten' }).waitFor();
  return panel;
}

const savedPdf = async (page: Page) => loadPdf(await savedBytes(page));

/** What a page of the view says, as its text layer has it. */
const textOfPage = (page: Page, number: number) => page.locator(`.page[data-page-number="${number}"] .textLayer`);

test('page numbers are written upright, found again and removed without a trace', async () => {
  const { page, errors } = await openProgram();
  const file = await pdfWith('Akte.pdf', (doc) => {
    for (let number = 1; number <= 10; number++) doc.addPage([595, 842]).drawText(`Blatt ${number}`, { x: 60, y: 760 });
    // getPage counts from 0, so this turns the second page. It is the page on which the footer's
    // position is measured below.
    doc.getPage(1).setRotation(degrees(90));
  });
  // The source goes through the same loader as the saved file, so the contents compared at the end
  // were read in the same way.
  const original = await loadPdf(new Uint8Array((file as { buffer: Buffer }).buffer));
  await openFiles(page, file);
  const panel = await openEditTool(page);
  const dialog = page.getByRole('dialog', { name: 'Kopf- und Fußzeile' });

  await panel.getByRole('button', { name: 'Kopf- und Fußzeile' }).click();
  // Ten pages starting at 5 run from 5 to 14, so {seiten} must give the last number, 14, and not
  // the page count.
  await dialog.getByLabel('Fußzeile Mitte').fill('Seite {seite} von {seiten}');
  await dialog.getByLabel('Beginnen mit Nummer').fill('5');
  await dialog.getByAltText('Vorschau der Seite mit den Änderungen').waitFor();
  await dialog.getByRole('button', { name: 'Hinzufügen' }).click();
  await textOfPage(page, 1).getByText('Seite 5 von 14').waitFor();

  // Without exact, the label would also match longer ones that contain the word.
  await page.getByLabel('Seite', { exact: true }).fill('2');
  await page.keyboard.press('Enter');
  const mark = textOfPage(page, 2).getByText('Seite 6 von 14');
  await mark.waitFor();
  // Both boxes are in screen coordinates, with the page as it is shown after its rotation.
  const [box, sheet] = await Promise.all(
    [mark, page.locator('.page[data-page-number="2"]')].map((it) => it.boundingBox()),
  );
  // Upright text is much wider than high. Had the footer turned with the page, its box would be
  // higher than wide. The next check wants it in the lowest tenth of the page as displayed.
  expect(box!.width).toBeGreaterThan(3 * box!.height);
  expect(box!.y).toBeGreaterThan(sheet!.y + 0.9 * sheet!.height);

  await panel.getByRole('button', { name: 'Kopf- und Fußzeile' }).click();
  await dialog.getByText('10 Seiten haben schon Kopf- oder Fußzeilen von Parvela.').waitFor();
  await dialog.getByRole('button', { name: 'Vorhandene entfernen' }).click();
  await mark.waitFor({ state: 'detached' });
  const saved = await savedPdf(page);
  // Compares the content of each page as text, leaving out white space at both ends. The rotated
  // page is included, so removal has to restore that one as well.
  const contentOf = (doc: PDFDocument) =>
    doc.getPages().map((sheet) => decodeLatin1(readPageContent(doc, sheet)).trim());
  expect(contentOf(saved)).toEqual(contentOf(original));
  expect(errors).toEqual([]);
});

test('the dialog for Bates numbers names a page, however far back, whose text they would cover', async () => {
  const { page, errors } = await openProgram();
  const file = await pdfWith('Akte.pdf', (doc) => {
    for (let number = 1; number <= 25; number++) doc.addPage([595, 842]);
    // Index 24 is page 25, the last one. The text starts at 480 of 595 points, close to the lower
    // right corner, so the note has to vanish once the numbers move to the left.
    doc.getPage(24).drawText('Summe 1.289,50 EUR', { x: 480, y: 20, size: 10 });
  });
  await openFiles(page, file);
  const panel = await openEditTool(page);
  await panel.getByRole('button', { name: 'Bates-Nummerierung' }).click();
  const dialog = page.getByRole('dialog', { name: 'Bates-Nummerierung' });
  const note = dialog.getByText('Auf Seite 25 steht an dieser Stelle schon Text.');
  await note.waitFor();
  await dialog.getByRole('radio', { name: 'Links' }).click();
  await note.waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});

/** Half a second of a plain tone. */
function toneFile(): Buffer {
  // At 8000 samples a second and one byte each, 4000 samples last half a second. They follow a
  // header of 44 bytes.
  const samples = 4000;
  const file = Buffer.alloc(44 + samples);
  file.write('RIFF');
  // A RIFF size leaves out the first 8 bytes: 44 + 4000 - 8 = 4036, which is 36 + samples.
  file.writeUInt32LE(36 + samples, 4);
  file.write('WAVEfmt ', 8);
  // Offset and value of the 32-bit fields: length of the format block, samples per second, bytes
  // per second and length of the data. The two rates are equal because a sample is one byte on one
  // channel.
  for (const [at, value] of [
    [16, 16],
    [24, 8000],
    [28, 8000],
    [40, samples],
  ])
    file.writeUInt32LE(value, at);
  // The 16-bit fields: uncompressed PCM, one channel, one byte per sample frame, 8 bits per
  // sample.
  for (const [at, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ])
    file.writeUInt16LE(value, at);
  file.write('data', 36);
  // Samples of 8 bits are unsigned with silence at 128, so the wave swings between 88 and 168. One
  // period takes about 19 samples, roughly 420 Hz.
  for (let index = 0; index < samples; index++) file[44 + index] = 128 + 40 * Math.sin(index / 3);
  return file;
}

test('a sound is placed on the page and plays there', async () => {
  const { page, errors } = await openProgram();
  await openFiles(page, await pdfWith('Brief.pdf', (doc) => doc.addPage([595, 842])));
  const panel = await openEditTool(page);
  // The type names no real audio format, yet the file has to be accepted. The suggested
  // description drops the extension and turns the underscore and the hyphen into spaces.
  const sound = { name: 'Gruß_aus-Köln.wav', mimeType: 'audio/x-unknown', buffer: toneFile() };
  await chooseFiles(page, sound, () => panel.getByRole('button', { name: 'Video oder Ton einfügen…' }).click());
  await expect.poll(() => panel.getByLabel('Beschreibung').inputValue()).toBe('Gruß aus Köln');
  await panel.getByRole('button', { name: 'Auf die Seite setzen' }).click();
  await page.locator('.page[data-page-number="1"]').click({ position: { x: 300, y: 300 } });
  await page.getByText('Ton eingefügt. Ein Klick auf die Fläche spielt ihn ab.').waitFor();
  const play = page.getByRole('button', { name: 'Ton abspielen: Gruß aus Köln' });
  // The wait for the player starts together with the click. Begun afterwards, it could miss an
  // element that is there for only half a second.
  await Promise.all([page.locator('.page audio').waitFor({ state: 'attached' }), play.click()]);
  // At its end the player makes room for the button again.
  await play.waitFor();
  expect(errors).toEqual([]);
});

test('an image moves with quick key presses, is cropped, shown whole and replaced', async () => {
  const { page, errors } = await openProgram();
  const file = await pdfWith('Bild.pdf', async (doc) => {
    const picture = await doc.embedPng(WIDE_PICTURE);
    doc.addPage([600, 800]).drawImage(picture, { x: 100, y: 500, width: 200, height: 100 });
  });
  await openFiles(page, file);
  const panel = await openEditTool(page);
  await panel.getByRole('radio', { name: 'Bilder bearbeiten' }).click();
  // Saves anew on each call and gives the first image's matrix in whole points: width, two zeros
  // for an unrotated image, height, then x and y of the lower left corner.
  const frame = async () => {
    const doc = await savedPdf(page);
    return listPageImages(doc, 0)[0].frame.map(Math.round);
  };

  const image = page.getByRole('button', { name: /^Bild auf Seite 1/ });
  await image.click();
  // Nothing is awaited between the presses for the edits to finish. Each must count for one point,
  // taking x from 100 to 105.
  for (let press = 0; press < 5; press++) await page.keyboard.press('ArrowRight');
  expect(await frame()).toEqual([200, 0, 0, 100, 105, 500]);
  await image.hover();
  await page.mouse.down();
  await page.mouse.move(300, 600, { steps: 3 });
  // Escape comes while the button is still down, so the drag is dropped and releasing the button
  // must not move the image.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  expect(await frame()).toEqual([200, 0, 0, 100, 105, 500]);

  await page.getByRole('button', { name: 'Zuschneiden' }).click();
  const whole = (await page.getByRole('button', { name: /^Ausschnitt aufziehen/ }).boundingBox())!;
  await page.mouse.move(whole.x + whole.width / 2, whole.y + 1);
  await page.mouse.down();
  // The drag runs from the middle of the top edge to beyond the lower right corner, which selects
  // the right half.
  await page.mouse.move(whole.x + whole.width + 50, whole.y + whole.height + 50, { steps: 3 });
  await page.mouse.up();
  // The page becomes smaller, and the area with it.
  await page.setViewportSize({ width: 1100, height: 900 });
  const shown = page.getByRole('button', { name: /^Ausschnitt aufziehen/ });
  // Enter must wait until the area has shrunk with the page, so that the crop is confirmed at the
  // new scale.
  await expect.poll(async () => (await shown.boundingBox())!.width).toBeLessThan(whole.width - 10);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: /zugeschnitten$/ }).waitFor();
  await page.getByText(/^Der abgeschnittene Teil bleibt/).waitFor();
  // The image spans 105 to 305, so its right half begins at 205. Only the position is compared,
  // because the drag began a pixel below the top and the height need not be exactly 100.
  expect((await frame()).slice(4)).toEqual([205, 500]);

  await page.getByRole('button', { name: 'Zuschneiden' }).click();
  await page.getByRole('button', { name: 'Ganzes Bild zeigen' }).click();
  expect(await frame()).toEqual([200, 0, 0, 100, 105, 500]);

  const square = await page.screenshot({ clip: { x: 0, y: 0, width: 50, height: 50 } });
  const picture = { name: 'Quadrat.png', mimeType: 'image/png', buffer: square };
  await chooseFiles(page, picture, () => page.getByRole('button', { name: 'Bild ersetzen' }).click());
  await page.getByRole('button', { name: 'Bild auf Seite 1, 50 × 50 Pixel' }).waitFor();
  // The square is fitted into the old 200 × 100 frame and centred: 100 wide, with x = 105 + (200 -
  // 100) / 2 = 155.
  expect(await frame()).toEqual([100, 0, 0, 100, 155, 500]);

  // Matches an image on page 1 whose width is not 50 pixels, so it tells the original from the
  // square.
  const wide = page.getByRole('button', { name: /^Bild auf Seite 1, (?!50 )/ });
  // It was the wrong one, and its undo ends only while the right one is being chosen.
  await chooseFiles(page, picture, async () => {
    await page.getByRole('button', { name: 'Bild ersetzen' }).click();
    await page.getByRole('button', { name: 'Rückgängig' }).click();
    await wide.waitFor();
  });
  await page.getByRole('button', { name: 'Bild auf Seite 1, 50 × 50 Pixel' }).waitFor();
  expect(await frame()).toEqual([100, 0, 0, 100, 155, 500]);

  await page.getByRole('button', { name: 'Rückgängig' }).click();
  await wide.waitFor();
  // Undo runs backwards through the edits. The five key presses form a single step, since one undo
  // takes x from 105 to 100, and the cancelled drag has left none.
  for (const step of ['Zuschnitt aufheben', 'Bild zuschneiden', 'Bild verschieben']) {
    await page.getByRole('button', { name: 'Rückgängig' }).click();
    await page.getByText(`Rückgängig: ${step}`).waitFor();
  }
  expect(await frame()).toEqual([200, 0, 0, 100, 100, 500]);

  // The keys go on meaning the image after a press on its toolbar.
  await image.click();
  await page.getByRole('button', { name: 'Nach rechts drehen' }).click();
  await page.keyboard.press('Delete');
  await image.waitFor({ state: 'detached' });
  // The arrow keys scroll from there.
  await page.locator('.pv-viewer:focus, .pv-viewer :focus').waitFor();
  expect(errors).toEqual([]);
});
