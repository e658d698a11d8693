/*
 * Collects returned forms in the program's dialog and checks the table that it saves as CSV and as
 * an Excel file. The forms are made here, among them PDFs, JSON and files that can't be read. One
 * long walk adds files, removes an answer, adds a folder and closes the dialog, and each step
 * counts on the answers left by the one before.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, expect, test } from 'vitest';
import { asFile, chooseFiles, closeBrowser, downloaded, makePdf, openProgram, type WalkFile } from './program.ts';

afterAll(closeBrowser);

async function filledForm(name: string, amount: string, ticked: boolean): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  const page = doc.addPage();
  const form = doc.getForm();
  const field = form.createTextField('Betrag');
  field.addToPage(page);
  field.setText(amount);
  const box = form.createCheckBox('Einverstanden');
  box.addToPage(page, { y: 100 });
  if (ticked) box.check();
  return asFile(name, await doc.save());
}

test('returned forms become one table, whatever else lies beside them', async () => {
  const { page, context, errors } = await openProgram();
  await page.getByRole('button', { name: 'Antworten sammeln' }).click();
  const dialog = page.getByRole('dialog', { name: 'Antworten sammeln' });
  const save = (name: string) => downloaded(page, () => dialog.getByRole('button', { name }).click());

  const file = (name: string, text: string): WalkFile => ({ name, mimeType: '', buffer: Buffer.from(text) });
  // Three of the ten files hold answers, with the fields Betrag, Einverstanden and Notiz between
  // them. The empty PDF and the six broken files make the seven that are skipped.
  const files = [
    await filledForm('eins.pdf', '1.234,50 EUR', true),
    await filledForm('zwei.pdf', '=1+1', false),
    file('drei.json', '{"Betrag":"5 %","Notiz":"neu"}'),
    await makePdf('leer.pdf'),
    ...Array.from({ length: 6 }, (_, index) => file(`kaputt${index}.xml`, '<a>')),
  ];
  await chooseFiles(page, files, () => dialog.getByRole('button', { name: 'Dateien hinzufügen' }).click());

  await dialog.getByText('3 Antworten mit 3 Feldern').waitFor();
  // Five of the seven are named outright, which leaves "2 weitere" to be unfolded.
  await expect
    .poll(() => dialog.getByRole('alert').innerText())
    .toMatch(
      /^7 Dateien übersprungen\s+leer\.pdf hat keine Formularfelder\.\s+kaputt0\.xml enthält keine lesbaren [\s\S]*\sund 2 weitere$/,
    );
  await dialog.getByText('und 2 weitere').click();
  await dialog.getByText('kaputt5.xml enthält keine lesbaren Formulardaten.').waitFor();

  const csv = await save('Als CSV');
  expect(csv.name).toBe('Antworten.csv');
  // The byte order mark, semicolons and CRLF are part of what is expected. An unticked box gives
  // "nein", but a field that the form lacks stays empty. The apostrophe keeps a spreadsheet from
  // running `=1+1` as a formula.
  expect(csv.buffer.toString()).toBe(
    [
      '\ufeffDatei;Betrag;Einverstanden;Notiz',
      'eins.pdf;1.234,50 EUR;ja;',
      "zwei.pdf;'=1+1;nein;",
      'drei.json;5 %;;neu',
      '',
    ].join('\r\n'),
  );

  // A removed answer takes the fields along that only it had.
  await dialog.getByRole('button', { name: 'drei.json entfernen' }).click();
  await dialog.getByText('2 Antworten mit 2 Feldern').waitFor();
  const excel = await save('Als Excel speichern');
  await page.getByText('2 Antworten als Tabelle gespeichert.').waitFor();
  const sheet = strFromU8(unzipSync(excel.buffer)['xl/worksheets/sheet1.xml']);
  // Here the amount becomes a real number, 1.234,50 EUR turning into 1234.5, while `=1+1` is
  // stored as text and needs no apostrophe.
  expect(sheet).toContain('<c r="B2" s="3"><v>1234.5</v></c>');
  expect(sheet).toContain('<c r="B3" t="inlineStr"><is><t xml:space="preserve">=1+1</t></is></c>');
  expect(sheet).not.toContain('Notiz');

  // The folder has to exist on the disk, since a directory can't be handed over from memory. Its
  // JSON file has a capital extension on purpose.
  const folder = await mkdtemp(join(tmpdir(), 'antworten-'));
  try {
    await writeFile(join(folder, 'notiz.txt'), 'x');
    await writeFile(join(folder, 'vier.JSON'), '{"Betrag":"7"}');
    await chooseFiles(page, folder, () => dialog.getByRole('button', { name: 'Ordner wählen' }).click());
    await dialog.getByRole('rowheader', { name: 'vier.JSON' }).waitFor();
  } finally {
    await rm(folder, { recursive: true });
  }

  // The list is only asked about while the table lacks some of it.
  await page.keyboard.press('Escape');
  // The answer from the folder came after the last save, so Escape leads to a question. Once the
  // CSV is saved, the same key closes the dialog.
  await page.getByRole('button', { name: 'Weiter bearbeiten' }).click();
  await save('Als CSV');
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
  await context.close();
});
