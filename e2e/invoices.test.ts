/*
 * Opens e-invoices in the built program, once as bare XML and twice inside a PDF, and checks what
 * the reader is told about them. The invoices come from the fixtures of `src/einvoice`; the PDFs
 * around them are made on the spot with pdf-lib. The tests follow the data through the program: it
 * is shown as a readable invoice, comes back byte for byte, and is the subject of a warning when
 * an export would drop it or an edit changes only the page. Each test opens the program anew, and
 * the browser is closed after the last.
 */
import { readFileSync } from 'node:fs';
import { PDFDocument } from '@cantoo/pdf-lib';
import { afterAll, expect, test } from 'vitest';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  downloaded,
  openFiles,
  openProgram,
  openTool,
  press,
  type WalkFile,
} from './program.ts';

afterAll(closeBrowser);

/**
 * Resolved against this module, so the folder the tests are started from doesn't matter.
 */
const fixture = (name: string) => readFileSync(new URL(`../src/einvoice/fixtures/${name}`, import.meta.url));
const xmlFile = (name: string, buffer: Buffer): WalkFile => ({ name, mimeType: 'text/xml', buffer });

test('an XML invoice opens readable and checked, its PDF is one press away', async () => {
  const { page, errors } = await openProgram();
  const open = (file: WalkFile) =>
    chooseFiles(page, file, () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click());
  // Cut off after 3000 bytes, the XML ends with elements still open and can't be parsed.
  await open(xmlFile('Kaputt.xml', fixture('invoice.ubl.xml').subarray(0, 3000)));
  await page.getByText('Kaputt.xml: Die Datei ist kein gültiges XML.').waitFor();

  await open(xmlFile('Mai.xml', fixture('invoice.ubl.xml')));
  await page.getByRole('heading', { name: 'Rechnung 2026-118' }).waitFor();
  await page.getByText(/^Gültig/).waitFor();
  // The failed file has left no tab, and the XML shows up under the name of a PDF. A tab may hold
  // more text than its name, hence `stringContaining`.
  await expect.poll(() => page.getByRole('tab').allInnerTexts()).toEqual([expect.stringContaining('Mai.pdf')]);
  await page.getByRole('button', { name: 'PDF anzeigen' }).click();
  // Waits for a page that is really drawn, not just for its empty frame.
  await page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();

  // The pages are only its picture.
  const panel = await openTool(page, 'Exportieren');
  await panel.getByRole('radio', { name: 'PDF/A', exact: true }).click();
  await panel.getByText('Die Kopie ist keine E-Rechnung mehr').waitFor();
  expect(errors).toEqual([]);
});

test('a PDF with an invoice inside says so, and gives the XML back unchanged', async () => {
  const { page, errors } = await openProgram();
  const doc = await PDFDocument.create();
  doc.addPage();
  const xml = fixture('invoice.cii.xml');
  await doc.attach(xml, 'factur-x.xml');
  const pdf = asFile('Rechnung.pdf', await doc.save());
  await chooseFiles(page, pdf, () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click());
  await page.getByText('Dieses PDF enthält eine E-Rechnung.').waitFor();
  await page.getByRole('button', { name: 'Rechnung anzeigen' }).click();
  // The press is handed over as a function, so that waiting for the download can begin before it.
  const saved = await downloaded(page, () => press(page, 'XML speichern'));
  expect(saved.name).toBe('factur-x.xml');
  // Compares bytes, not text: even another line end or encoding mark would count as a change.
  expect(saved.buffer.equals(xml)).toBe(true);

  // An archive without attachments would cost it its data.
  await press(page, 'PDF anzeigen');
  const panel = await openTool(page, 'Exportieren');
  await panel.getByRole('radio', { name: 'PDF/A', exact: true }).click();
  const warning = panel.getByText('Die Kopie ist keine E-Rechnung mehr');
  await warning.waitFor();
  // The variant with attachments keeps the XML in the copy, so the warning has to go without
  // another step.
  await panel.getByText('PDF/A-3b mit Anlagen').click();
  await warning.waitFor({ state: 'detached' });
  expect(errors).toEqual([]);
});

test('text changed on the page of an e-invoice leaves its data alone, and the program says so once', async () => {
  const { page, errors } = await openProgram();
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([595, 842]);
  // The two lines stand 100 points apart, so each is edited as a line of its own.
  sheet.drawText('Gesamt 119,00', { x: 60, y: 700, size: 12 });
  sheet.drawText('Vielen Dank', { x: 60, y: 600, size: 12 });
  const xml = fixture('invoice.cii.xml');
  await doc.attach(xml, 'factur-x.xml');
  await openFiles(page, asFile('Rechnung.pdf', await doc.save()));
  await page.locator('.pv-direct').waitFor();
  const note = page.getByText('Die Daten der E-Rechnung bleiben, wie sie waren.');
  const addTo = async (text: string, addition: string) => {
    // `last()` picks one when several spans match, where Playwright would otherwise refuse to act.
    await page.locator('.textLayer span', { hasText: text }).last().dblclick();
    await page.getByRole('textbox', { name: 'Zeile bearbeiten' }).waitFor();
    // A double click leaves the caret or a selection somewhere in the line; End makes sure that
    // the addition goes behind the text.
    await page.keyboard.press('End');
    await page.keyboard.type(addition);
    await page.keyboard.press('Enter');
    // Waits for the whole new line, such as "Gesamt 119,00 EUR", so the edit is on the page before
    // the note is looked for.
    await page
      .locator('.textLayer span', { hasText: text + addition })
      .last()
      .waitFor();
  };
  await addTo('Gesamt 119,00', ' EUR');
  await note.waitFor();
  // The first note has to be closed by hand, or it would be counted after the second edit.
  await page.getByRole('status').filter({ has: note }).getByRole('button', { name: 'Schließen' }).click();
  await addTo('Vielen Dank', '!');
  await expect.poll(() => note.count()).toBe(0);
  expect(errors).toEqual([]);
});
