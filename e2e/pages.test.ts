/** Organising, splitting, merging and compressing in the running program. */

import { PDFDocument } from '@cantoo/pdf-lib';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { readOutline } from '../src/pdf/outline/outline.ts';
import {
  asFile,
  button,
  chooseFiles,
  closeBrowser,
  downloaded,
  type MadeFile,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  savedBytes,
} from './program.ts';

// Each test closes its own context as its last step; the shared clean-up runs once after all of
// them.
afterAll(closeBrowser);

/** Page N is 400 + N points wide. */
async function numbered(name: string, count: number, attached?: string): Promise<MadeFile> {
  const doc = await PDFDocument.create();
  // The content of the attachment doesn't matter. Its name is what a later notice has to mention.
  if (attached) await doc.attach(new Uint8Array(3), attached);
  for (let number = 1; number <= count; number++)
    doc.addPage([400 + number, 600]).drawText(`${number}`, { x: 99, y: 300 });
  return asFile(name, await doc.save());
}

/**
 * Reads the original numbers in their present order. A page keeps its width wherever it goes, so
 * [3, 1] means that the old page 3 now comes first.
 */
const numbersIn = async (bytes: Uint8Array) =>
  (await PDFDocument.load(bytes)).getPages().map((page) => page.getWidth() - 400);

/**
 * Tiles are named by present position, not by the number drawn on the page. Without exact, "Seite
 * 1" would also match "Seite 10".
 */
const tile = (page: Page, number: number) => page.getByRole('option', { name: `Seite ${number}`, exact: true });

async function choose(page: Page, menu: string, entry: string) {
  await button(page, menu).click();
  await page.getByRole('menuitem', { name: entry }).click();
}

test('pages are dragged, moved by keys, deleted and pasted into another document', async () => {
  const { page, context, errors } = await openProgram();
  // Akte.pdf is opened last and is the one in front, so the steps up to the change of tab work on
  // its seven pages.
  await openFiles(page, await numbered('Ziel.pdf', 1), await numbered('Akte.pdf', 7, 'Liste.csv'));
  await openTool(page, 'Seiten organisieren');
  await tile(page, 1).click();
  await tile(page, 2).click({ modifiers: ['Shift'] });
  // Dropping near the left edge of tile 6 puts the two pages before it: 3, 4, 5, 1, 2, 6, 7.
  await tile(page, 1).dragTo(tile(page, 6), { targetPosition: { x: 10, y: 100 } });
  // The moved pages now stand at positions 4 and 5 and must still be selected. Waiting for that
  // also makes sure that the move is done before saving.
  await tile(page, 4)
    .and(page.getByRole('option', { selected: true }))
    .waitFor();
  await page.getByText('2 von 7 ausgewählt').waitFor();
  expect(await numbersIn(await savedBytes(page))).toEqual([3, 4, 5, 1, 2, 6, 7]);

  // Faster than the edits: each key must still find the pages it was meant for, and the second delete none.
  await page.evaluate(() => {
    // The loop runs without a pause inside the browser, which separate key presses from the test
    // could not do. Pages 1 and 2 go from positions 4-5 to 5-6 and then 6-7, where the first
    // Delete removes them. That leaves 3, 4, 5, 6, 7.
    for (const key of ['ArrowRight', 'ArrowRight', 'Delete', 'Delete']) {
      const event = new KeyboardEvent('keydown', { key, altKey: key !== 'Delete', bubbles: true, cancelable: true });
      // The focused element is looked up anew for each key, as an earlier one may have moved the
      // focus. The event bubbles, so handlers further up receive it too.
      document.activeElement!.dispatchEvent(event);
    }
  });
  await page.getByText('Seiten 6-7 gelöscht.').waitFor();
  expect(await numbersIn(await savedBytes(page))).toEqual([3, 4, 5, 6, 7]);

  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
  // Deleting everything is refused and the five pages stay, which the next steps rely on.
  await page.getByText('Alle Seiten zu löschen geht nicht.').waitFor();
  await page.keyboard.press('Home');
  // Home goes to the first tile and Shift with the arrow extends the selection to the second.
  // Cutting takes the old pages 3 and 4 and leaves 5, 6, 7.
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('Control+x');
  await page.getByText('Seiten 1-2 gelöscht.').waitFor();
  await page.getByRole('tab', { name: /Ziel/ }).click();
  await openTool(page, 'Seiten organisieren');
  await tile(page, 1).click();
  await page.keyboard.press('Control+v');
  // The pasted pages go behind the chosen tile and become the selection: 1, then 3 and 4.
  await page.getByText('2 von 3 ausgewählt').waitFor();
  await page.getByText('Nur im Original: die Anlage „Liste.csv“.').waitFor();
  expect(await numbersIn(await savedBytes(page))).toEqual([1, 3, 4]);

  const extract = await downloaded(page, () => choose(page, 'Extrahieren', 'Herunterladen'));
  // The name counts positions in Ziel.pdf, while the widths show the numbers from Akte.pdf.
  // Positions 2-3 therefore hold pages 3 and 4.
  expect([extract.name, await numbersIn(extract.buffer)]).toEqual(['Ziel (Seiten 2-3).pdf', [3, 4]]);
  // A click on the tab is enough to go on with the keys in its pages.
  await page.getByRole('tab', { name: /Akte/ }).click();
  // Akte.pdf has three tiles left after losing two pages twice. Pressing the keys before they are
  // shown could reach the other document.
  await tile(page, 3).waitFor();
  await page.keyboard.press('Control+v');
  await page.getByText('2 von 5 ausgewählt').waitFor();
  // The button keeps the focus.
  await button(page, 'Nach rechts drehen').focus();
  await page.keyboard.press('Control+a');
  await page.getByText('5 von 5 ausgewählt').waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

test('pages copied in one window are pasted in the other, not those that it had copied itself before', async () => {
  const { page, context, errors } = await openProgram();
  // The second window belongs to the same browser context, so both share the browser's storage as
  // two tabs of one user would.
  const other = await context.newPage();
  await other.goto(page.url());
  await openFiles(page, await numbered('Akte.pdf', 5));
  await openFiles(other, await numbered('Ziel.pdf', 1));
  // The first click selects one page alone, and the others are added with Control. Waiting for the
  // notice makes sure that the copy is complete before the other window pastes.
  const copy = async (from: Page, notice: string, ...numbers: number[]) => {
    for (const [index, number] of numbers.entries())
      await tile(from, number).click({ modifiers: index > 0 ? ['Control'] : [] });
    await from.keyboard.press('Control+c');
    await from.getByText(notice).waitFor();
  };
  const paste = async (behind: number, selection: string) => {
    await tile(other, behind).click();
    await other.keyboard.press('Control+v');
    await other.getByText(selection).waitFor();
  };
  await openTool(page, 'Seiten organisieren');
  await copy(page, 'Eine Seite kopiert.', 4);
  await openTool(other, 'Seiten organisieren');
  await paste(1, '1 von 2 ausgewählt');
  await copy(other, 'Eine Seite kopiert.', 1);
  await copy(page, '2 Seiten kopiert.', 3, 5);
  await paste(2, '2 von 4 ausgewählt');
  // Page 4 is pasted behind page 1. The other window then copies its own page 1, but the later
  // copy of 3 and 5 has to win. Had its own copy been used, a second 1 would appear here.
  expect(await numbersIn(await savedBytes(other))).toEqual([1, 4, 3, 5]);
  expect(errors).toEqual([]);
  await context.close();
});

test('files and pages that stay out when others are inserted or replaced are named', async () => {
  const { page, context, errors } = await openProgram();
  await openFiles(page, await numbered('Akte.pdf', 1));
  await openTool(page, 'Seiten organisieren');
  const files = [asFile('Brief.docx', 'x'), await numbered('Plan.pdf', 2)];
  await chooseFiles(page, files, () => choose(page, 'Einfügen', 'Aus Datei'));
  await page.getByText('Brief.docx nicht eingefügt. Nur PDF-Dateien und Bilder').waitFor();
  // One page plus the two of Plan.pdf makes three, so the refused file does not keep the others
  // out.
  await tile(page, 3).waitFor();
  await chooseFiles(page, await numbered('Neu.pdf', 2), () => button(page, 'Seite ersetzen').click());
  await page.getByText('Von „Neu.pdf“ ist nur die erste von 2 Seiten hier.').waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

test('a document is split into a ZIP file and cropped', async () => {
  const { page, context, errors } = await openProgram();
  await openFiles(page, await numbered('Akte.pdf', 10));
  await openTool(page, 'Seiten organisieren');
  await button(page, 'Teilen').click();
  // Ten pages in parts of ten make a single part, which is refused with an alert. The dialog stays
  // open, so the next number can be filled in directly.
  await page.getByLabel('Seiten je Teil').fill('10');
  await button(page, 'Als ZIP speichern').click();
  await page.getByRole('alert').getByText('Daraus entsteht nur ein Teil.').waitFor();
  await page.getByLabel('Seiten je Teil').fill('3');
  const archive = await downloaded(page, () => button(page, 'Als ZIP speichern').click());
  const parts = unzipSync(archive.buffer);
  // Ten pages in threes give four parts, the last with one page. Index 3 is that fourth part.
  expect([archive.name, Object.keys(parts)[3]]).toEqual(['Akte (geteilt).zip', 'Akte (Teil 4).pdf']);
  expect(await Promise.all(Object.values(parts).map(numbersIn))).toEqual([[1, 2, 3], [4, 5, 6], [7, 8, 9], [10]]);

  await button(page, 'Teilen').click();
  await page.getByRole('radio', { name: 'Bereiche' }).click();
  // The semicolon separates parts. Pages 4 and 10 are in neither, which does not stop the download
  // but has to be reported.
  await page.getByLabel('Teile', { exact: true }).fill('1-3; 5-9');
  await downloaded(page, () => button(page, 'Als ZIP speichern').click());
  await page.getByText('In keinem Teil: Seiten 4, 10.').waitFor();

  await button(page, 'Teilen').click();
  await page.getByRole('radio', { name: 'Größe' }).click();
  // The size is entered with a decimal comma. The small document is below the limit, so it is kept
  // whole.
  await page.getByLabel('Größe je Teil in MB').fill('2,5');
  await button(page, 'Als Tabs öffnen').click();
  await page.getByText('Das Dokument ist schon kleiner als 2,5 MB und bleibt ganz.').waitFor();

  await tile(page, 1).click();
  await choose(page, 'Seitenformat', 'Zuschneiden …');
  await page.getByRole('checkbox').uncheck();
  // 25.4 mm are one inch, or 72 points, the value expected as the left edge of the crop box. The 0
  // for the second page shows that only the chosen page is cropped.
  await page.getByLabel('Links (mm)').fill('25,4');
  await button(page, 'Zuschneiden').click();
  // The dot in the title marks the document as changed. Waiting for it keeps the saving from
  // overtaking the crop.
  await expect.poll(() => page.title()).toContain('•');
  const boxes = (await PDFDocument.load(await savedBytes(page))).getPages().map((sheet) => sheet.getCropBox().x);
  expect(boxes.slice(0, 2)).toEqual([72, 0]);
  expect(errors).toEqual([]);
  await context.close();
});

test('pages of a protected document keep its protection in a tab, and leave without it only after a warning', async () => {
  const { page, context, errors } = await openProgram();
  // The plain file is loaded again and encrypted here, so the program has to ask for the password
  // before a tab opens.
  const secret = await PDFDocument.load((await numbered('Akte.pdf', 3)).buffer);
  secret.encrypt({ userPassword: 'geheim' });
  const open = () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click();
  await chooseFiles(page, asFile('Akte.pdf', await secret.save()), open);
  await page.getByRole('dialog').locator('input').fill('geheim');
  await page.keyboard.press('Enter');
  await page.getByRole('tab', { name: 'Akte.pdf' }).waitFor();
  await openTool(page, 'Seiten organisieren');
  await button(page, 'Teilen').click();
  await page.getByText('Die Teile in der ZIP-Datei sind nicht verschlüsselt.').waitFor();
  await button(page, 'Abbrechen').click();
  await choose(page, 'Extrahieren', 'Herunterladen');
  // The download starts only with the button that accepts the loss of protection, so that click is
  // the one wrapped by the wait.
  const plain = await downloaded(page, () => button(page, 'Ohne Schutz herunterladen').click());
  expect(await numbersIn(plain.buffer)).toEqual([1]);

  await choose(page, 'Extrahieren', 'Als neues Dokument öffnen');
  await page.getByText('Das neue Dokument wird beim Speichern verschlüsselt wie Akte.pdf.').waitFor();
  const kept = await savedBytes(page);
  // Loading has to fail without the right password and succeed with the one of Akte.pdf, so the
  // new document has taken over the same protection.
  await expect(PDFDocument.load(kept, { password: '' })).rejects.toThrow(/password/i);
  expect((await PDFDocument.load(kept, { password: 'geheim' })).getPageCount()).toBe(1);

  // The bytes of the new document are plain, those of the first are encrypted: neither tells what is protected.
  await page.getByRole('tab', { name: 'Akte.pdf' }).click();
  await button(page, 'Fertig').click();
  await openTool(page, 'Schützen');
  // From here on Akte.pdf may be merged, while the document extracted from it earlier is still
  // protected.
  await button(page, 'Schutz entfernen').click();
  await openTool(page, 'Zusammenführen');
  const documents = page.getByLabel('Geöffnetes Dokument hinzufügen');
  await documents.focus();
  // The arrow keys walk through the list and Enter settles the choice. It ends on the extracted
  // page, which is refused because of its protection. Akte.pdf itself then goes in with its three
  // pages.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await page.getByText('Akte (Seite 1).pdf lässt sich nicht zusammenführen.').waitFor();
  await documents.selectOption({ label: 'Akte.pdf' });
  await page.getByText('Zusammen 3 Seiten.').waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

/** A JPEG with enough detail to be worth compressing. */
async function photo(page: Page): Promise<Buffer> {
  // The picture is drawn in the browser and handed over as a data URL, because evaluate can return
  // only values that can be serialised, not a canvas.
  const address = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1500, height: 1000 });
    const context = canvas.getContext('2d')!;
    for (let line = 0; line < 1000; line++) {
      context.fillStyle = `hsl(${line * 37} 80% 50%)`;
      // Each bar starts one pixel further right and down than the last and covers all but the top
      // row of it. The result is a diagonal band whose colour changes from row to row.
      context.fillRect(line, line, 500, 3);
    }
    return canvas.toDataURL('image/jpeg');
  });
  return Buffer.from(address.split(',')[1], 'base64');
}

test('a PDF and a photo are merged; other files only go into a portfolio', async () => {
  const { page, context, errors } = await openProgram();
  await page
    .getByRole('button', { name: /^Zusammenführen/ })
    .first()
    .click();
  const dialog = page.getByRole('dialog');
  // Covers each way a file can go: a PDF and a photo that merge, a text file that is listed but
  // blocks merging, and two broken files reported by name.
  const files = [
    await makePdf('a.pdf', 3),
    { name: 'Foto.jpg', mimeType: 'image/jpeg', buffer: await photo(page) },
    { name: 'Notiz.txt', mimeType: 'text/plain', buffer: Buffer.from('x') },
    { name: 'kaputt.png', mimeType: 'image/png', buffer: Buffer.from('x') },
    asFile('kaputt.pdf', 'x'),
  ];
  await chooseFiles(page, files, () => button(page, 'Dateien hinzufügen').click());
  await page.getByText('Das Bild kaputt.png lässt sich nicht lesen.').waitFor();
  await page.getByText('kaputt.pdf lässt sich nicht zusammenführen. Die Datei ist beschädigt').waitFor();
  await dialog.getByText('Notiz.txt ist kein PDF und kein Bild.').waitFor();
  await button(page, 'Notiz.txt entfernen').click();
  await dialog.getByLabel('Seiten von a.pdf').fill('7');
  await dialog.getByText('a.pdf: „7“ liegt außerhalb von 1 bis 3.').waitFor();
  const merge = dialog.getByRole('button', { name: 'Zusammenführen' });
  // Page 7 does not exist in a document of three, so merging stays disabled until the range is
  // corrected.
  await expect.poll(() => merge.isDisabled()).toBe(true);
  // An open range runs to the last page: "2-" gives pages 2 and 3, which with the photo makes
  // three pages.
  await dialog.getByLabel('Seiten von a.pdf').fill('2-');
  await merge.click();
  await page.getByText('2 Dateien mit 3 Seiten zusammengeführt.').waitFor();
  await page.getByRole('tab', { name: /Zusammengeführt/ }).waitFor();
  const outline = readOutline(await PDFDocument.load(await savedBytes(page)));
  // Each source gets an outline entry named without its extension. Targets count from 0, so the
  // photo after two pages is at 2.
  expect(outline).toMatchObject([
    { title: 'a', target: { page: 0 } },
    { title: 'Foto', target: { page: 2 } },
  ]);
  expect(errors).toEqual([]);
  await context.close();
});

test('compressing makes a photo smaller, and undo brings back the very bytes', async () => {
  const { page, context, errors } = await openProgram();
  const doc = await PDFDocument.create();
  // 1500 pixels across 144 points, or two inches, are 750 per inch, far more than the size on the
  // page needs. That leaves room for a large saving.
  doc.addPage().drawImage(await doc.embedJpg(new Uint8Array(await photo(page))), { width: 144, height: 96 });
  const buffer = Buffer.from(await doc.save());
  await openFiles(page, { name: 'Foto.pdf', mimeType: 'application/pdf', buffer });
  await openTool(page, 'Komprimieren');
  await button(page, 'Komprimieren').click();
  await page.getByText('% kleiner, 1 Bild neu berechnet. Rückgängig mit Strg+Z.').waitFor();
  expect((await savedBytes(page)).length).toBeLessThan(buffer.length / 2);
  // A second run finds nothing to gain and must leave no undo step. The single undo below
  // therefore reverts the first run.
  await button(page, 'Komprimieren').click();
  await page.getByText('Keine Ersparnis.').waitFor();
  await page.keyboard.press('Control+z');
  await page.getByText('Rückgängig: Komprimieren').waitFor();
  // Compares byte for byte, so writing an equivalent document anew would not pass.
  expect(buffer.equals(await savedBytes(page))).toBe(true);
  expect(errors).toEqual([]);
  await context.close();
});
