/*
 * Builds forms by hand in the program and follows them into the saved file. The tests start from
 * PDFs without fields: one draws number fields and links them by a formula, one draws options of a
 * group, and one lets the program find the fields in a printed form, then fills, prints and
 * flattens it. Field positions are measured on the first page, and a dialog has to be finished
 * before the next field is drawn. Results are checked in the inputs and, where a file is saved, in
 * its text or its stored values.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { popplerText } from '../scripts/judges/pdf-judges.ts';
import {
  asFile,
  button,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  printed,
  savedBytes,
  type WalkFile,
  withoutPaper,
} from './program.ts';

afterAll(closeBrowser);

const field = (page: Page, name: string) => page.locator(`.pdfViewer .annotationLayer input[name="${name}"]`);

/**
 * Fits only files without form fields, because it waits for the message that there are none. The
 * caller closes the context.
 */
async function openFormsTool(file: WalkFile) {
  const program = await openProgram();
  await openFiles(program.page, file);
  await program.page.getByRole('button', { name: 'Formular erstellen' }).first().click();
  await program.page.getByText('Dieses Dokument hat noch keine Formularfelder.').waitFor();
  return program;
}

test('drawn fields calculate as one types, in both views, and the file keeps value and look', async () => {
  const { page, context, errors } = await openFormsTool(await makePdf('Rechnung.pdf'));
  const dialog = page.getByRole('dialog');
  await button(page, 'Zahl').click();
  for (const [row, label] of ['Menge', 'Preis', 'Summe'].entries()) {
    // An open dialog would catch the mouse, so the last one must be gone before the next field is
    // drawn.
    await dialog.waitFor({ state: 'detached' });
    // Measured anew in each round, as the page may have moved. Each field is 200 × 30 pixels and
    // starts 50 below the last: 200, 250, 300.
    const { x, y } = (await page.locator('.pdfViewer .page').first().boundingBox())!;
    await page.mouse.move(x + 80, y + 200 + 50 * row);
    await page.mouse.down();
    await page.mouse.move(x + 280, y + 230 + 50 * row, { steps: 3 });
    await page.mouse.up();
    await dialog.getByLabel('Beschriftung').fill(label);
    await dialog.getByLabel('Beschriftung').press('Enter');
    // The field name comes from the label in lower case, so `Menge` is found as `menge`.
    await field(page, label.toLowerCase()).waitFor();
  }
  // The tool stays active after each field, which lets the loop draw three in a row; Escape puts
  // it down.
  await page.keyboard.press('Escape');
  await expect.poll(() => button(page, 'Zahl').getAttribute('aria-pressed')).toBe('false');

  await button(page, 'Regeln für Summe').click();
  await dialog.getByRole('radio', { name: 'Formel' }).click();
  // A formula without content cannot be saved.
  await expect.poll(() => dialog.getByRole('button', { name: 'Speichern' }).isDisabled()).toBe(true);
  // Only the two names are inserted; the `*` between them, seen below, is put in by the dialog.
  for (const name of ['menge', 'preis']) await button(page, `${name} einfügen`).click();
  await dialog.getByRole('button', { name: 'Speichern' }).click();
  await page.getByText('= menge * preis').waitFor();

  await button(page, 'Menge ändern').click();
  // A name already in use is refused and the dialog stays open. With a free name, the formula that
  // mentions the field has to follow.
  await dialog.getByLabel('Name').fill('preis');
  await button(page, 'Übernehmen').click();
  await dialog.getByText('Ein Feld namens „preis“ gibt es schon.').waitFor();
  await dialog.getByLabel('Name').fill('anzahl');
  await button(page, 'Übernehmen').click();
  await page.getByText('= anzahl * preis').waitFor();

  await button(page, 'Seitenanzeige').click();
  await page.getByRole('menuitemcheckbox', { name: 'Geteiltes Fenster' }).click();
  // Each half of the split window has its own input for the same field.
  await expect.poll(() => field(page, 'summe').and(page.locator('[readonly]')).count()).toBe(2);
  // One factor is typed in the first view and the other in the second, and both views must show
  // 1,5 × 823 = 1.234,50.
  await field(page, 'anzahl').first().fill('1,5');
  await field(page, 'preis').last().fill('823');
  for (const total of await field(page, 'summe').all()) await expect.poll(() => total.inputValue()).toBe('1.234,50');

  const saved = (await downloaded(page)).buffer;
  // The stored value is the bare number, while the look drawn for it, read with Poppler, carries
  // the German format.
  expect((await PDFDocument.load(saved)).getForm().getTextField('summe').getText()).toBe('1234.5');
  expect(await popplerText(saved)).toContain('1.234,50');
  expect(errors).toEqual([]);
  await context.close();
});

test('an option that its group has already is refused while the dialog still holds what was typed', async () => {
  const { page, context, errors } = await openFormsTool(await makePdf('Anmeldung.pdf'));
  const dialog = page.getByRole('dialog');
  await button(page, 'Option').click();
  for (const [row, value] of ['Judo', 'Turnen'].entries()) {
    const { x, y } = (await page.locator('.pdfViewer .page').first().boundingBox())!;
    await page.mouse.move(x + 80, y + 200 + 50 * row);
    await page.mouse.down();
    await page.mouse.move(x + 100, y + 220 + 50 * row, { steps: 3 });
    await page.mouse.up();
    await dialog.getByLabel('Gruppe').fill('kurs');
    // The second round enters `Judo` again on purpose. After the refusal only the option's value
    // is replaced, and the group typed before must still be there.
    await dialog.getByLabel('Wert dieser Option').fill('Judo');
    await dialog.getByLabel('Wert dieser Option').press('Enter');
    if (value !== 'Judo') {
      await dialog.getByText('Die Gruppe hat schon eine Option „Judo“.').waitFor();
      expect(await dialog.getByLabel('Gruppe').inputValue()).toBe('kurs');
      await dialog.getByLabel('Wert dieser Option').fill(value);
      await button(page, 'Anlegen').click();
    }
    // Both options share the name `kurs`, so the count is 1 after the first round and 2 after the
    // second.
    await expect.poll(() => field(page, 'kurs').count()).toBe(row + 1);
  }
  expect(errors).toEqual([]);
  await context.close();
});

test('a flat form gets its fields, is filled in and flattened', async () => {
  const doc = await PDFDocument.create();
  doc.addPage([595, 842]).drawText('Name: __________\nOrt: __________\nLand: __________', { x: 60, y: 760, size: 12 });
  const file = asFile('Antrag.pdf', await doc.save());
  const { page, context, errors } = await openFormsTool(file);

  await button(page, 'Felder automatisch erkennen').click();
  // Three blanks are found; leaving out `Land` makes two fields, and deleting `Ort` afterwards
  // leaves one.
  await page.getByRole('dialog', { name: '3 Felder gefunden' }).getByLabel('Seite 1 Land').uncheck();
  await button(page, '2 anlegen').click();
  await button(page, 'Ort löschen').click();
  await page.getByRole('heading', { name: 'Felder (1)' }).waitFor();
  await field(page, 'ort').waitFor({ state: 'detached' });
  await withoutPaper(page);
  const cutNotice = page.getByText('Nur zum Teil zu sehen, weil der Wert zu lang für sein Feld ist: name.');
  // Too long for its field, so printing has to warn. The `Ł` is also missing from the usual
  // encoding of the standard PDF fonts, so the name tests the choice of font too.
  await field(page, 'name').fill('Łukasz Müller, wohnhaft bei seiner Schwester in der Hauptstraße 17');
  await page.keyboard.press('Control+p');
  await cutNotice.waitFor();
  await printed(page);
  await field(page, 'name').fill('Łukasz Müller');
  await page.keyboard.press('Control+p');
  // Printing again with a value that fits takes the warning away. The wait in the flattening step
  // below therefore sees a new warning, not this old one.
  await cutNotice.waitFor({ state: 'detached' });
  await field(page, 'name').fill('Łukasz Müller, wohnhaft bei seiner Schwester in der Hauptstraße 17');
  await button(page, 'Abflachen').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Abflachen' }).click();
  await page.getByText('Dieses Dokument hat noch keine Formularfelder.').waitFor();
  await cutNotice.waitFor();

  expect(await popplerText(await savedBytes(page))).toContain('Łukasz Müller');
  expect(errors).toEqual([]);
  await context.close();
});
