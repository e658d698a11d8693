/*
 * Checks that form rules and data imports hold up in the program and in the files it writes. The
 * first test carries one form with a formula and conditional fields through typing, saving,
 * reopening, importing and flattening. The second takes a form made elsewhere, feeds it a broken
 * and a whole data file, and then runs a table through it as separate files and as one PDF. Screen
 * values are read from the inputs, stored ones with pdf-lib and printed ones with Poppler, since
 * the three can differ.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { popplerText } from '../scripts/judges/pdf-judges.ts';
import { foreignForm, formula, makeForm } from '../src/forms/fields/fields-fixture.ts';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  downloaded,
  openFiles,
  openProgram,
  openTool,
  press,
  savedBytes,
} from './program.ts';

afterAll(closeBrowser);

const field = (page: Page, name: string) => page.locator(`.pdfViewer .annotationLayer input[name="${name}"]`);
/**
 * Reads the unsaved mark from the accessible text of the tabs, as a screen reader would get it.
 */
const isMarked = async (page: Page) => /ungespeichert/i.test(await page.getByRole('tablist').first().ariaSnapshot());
const stored = async (bytes: Uint8Array, name: string) =>
  (await PDFDocument.load(bytes)).getForm().getTextField(name).getText();
/**
 * Latin-1 stores an umlaut as one byte that is not valid UTF-8 there, so the import has to
 * recognise the encoding.
 */
const dataFile = (name: string, text: string) => asFile(name, Buffer.from(text, 'latin1'), 'text/plain');

test('rules hold through typing, saving, importing and flattening', async () => {
  // `summe` depends on two numbers, `grund` on the choice in `art`, and `geheim` on the checkbox
  // `haken`.
  const form = await makeForm([
    { name: 'art', kind: 'radio', options: ['Nein'] },
    { name: 'art', kind: 'radio', options: ['Ja'], value: 'Ja' },
    { name: 'grund', rules: { showWhen: { field: 'art', value: 'Ja' } } },
    { name: 'a', kind: 'number' },
    { name: 'b', kind: 'number' },
    { name: 'summe', kind: 'number', rules: formula('a * b') },
    { name: 'haken', kind: 'checkbox', value: 'Yes' },
    { name: 'geheim', value: 'Diagnose', rules: { showWhen: { field: 'haken', value: null } } },
  ]);
  const { page, context, errors } = await openProgram();
  await openFiles(page, asFile('Antrag.pdf', form));
  // The calculated field becomes read-only once the rules are at work. Only then does the next
  // check mean something: applying rules on opening must not mark the file as changed.
  await field(page, 'summe').and(page.locator('[readonly]')).waitFor();
  expect(await isMarked(page)).toBe(false);

  await field(page, 'a').click();
  // Enter must not disturb the way on: Tab then leads to `b`, which gets 1,5, and 3 × 1,5 shows as
  // 4,50.
  for (const key of ['3', 'Enter', 'Tab', '1', ',', '5', 'Tab', 'Tab']) await page.keyboard.press(key);
  await expect.poll(() => field(page, 'summe').inputValue()).toBe('4,50');
  await expect.poll(() => field(page, 'grund').isVisible()).toBe(true);
  await expect.poll(() => isMarked(page)).toBe(true);

  const saved = await savedBytes(page);
  // The file holds the plain number with a point; comma and two decimals belong to the display.
  expect(await stored(saved, 'summe')).toBe('4.5');
  await openFiles(page, asFile('Wieder.pdf', saved));
  // Both open files have fields of the same names, so only visible ones are taken.
  const shown = (name: string) => field(page, name).filter({ visible: true });
  await shown('summe').and(page.locator('[readonly]')).waitFor();
  await expect.poll(() => shown('summe').inputValue()).toBe('4,50');

  await openTool(page, 'Formular erstellen');
  await chooseFiles(page, dataFile('Daten.json', '{"grund":"Umzug"}'), () => press(page, 'Einlesen'));
  await expect.poll(() => shown('grund').inputValue()).toBe('Umzug');
  // An import that names only `grund` must leave the calculated value as it was.
  await expect.poll(() => shown('summe').inputValue()).toBe('4,50');

  // Hiding `geheim` before flattening matters: its value must not end up in the page text, which
  // is checked below.
  await shown('haken').uncheck();
  await shown('geheim').waitFor({ state: 'detached' });
  await press(page, 'Abflachen');
  await press(page.getByRole('dialog'), 'Abflachen');
  await page.getByText('Dieses Dokument hat noch keine Formularfelder.').waitFor();
  const text = await popplerText(await savedBytes(page));
  expect(text).toMatch(/Umzug[\s\S]*4,50/);
  expect(text).not.toContain('Diagnose');
  expect(errors).toEqual([]);
  await context.close();
});

test('a form of another program takes whole data files only, and is filled from a table of German Excel', async () => {
  const { page, context, errors } = await openProgram();
  await openFiles(page, asFile('Antrag.pdf', await foreignForm()));
  await openTool(page, 'Formular erstellen');
  // The padding puts the middle of the file behind the complete entry for `Haken`: the entry ends
  // at character 59 and the cut falls at 67 of 135. A lenient reader would therefore find a value
  // in the half file, yet nothing may be filled.
  const xfdf = `<xfdf><fields><field name="Haken"><value>Ja</value></field>${' '.repeat(60)}</fields></xfdf>`;
  await chooseFiles(page, dataFile('Halb.xfdf', xfdf.slice(0, xfdf.length / 2)), () => press(page, 'Einlesen'));
  await page.getByText('Die Datei enthält keine lesbaren Formulardaten.').first().waitFor();
  expect([await field(page, 'Haken').isChecked(), await isMarked(page)]).toEqual([false, false]);
  await chooseFiles(page, dataFile('Ganz.xfdf', xfdf), () => press(page, 'Einlesen'));
  await expect.poll(() => field(page, 'Haken').isChecked()).toBe(true);

  // `ja` ticks the box, `bald` cannot be understood and is reported for form 2, and the empty cell
  // of the third row is no complaint.
  const table = dataFile('Liste.csv', 'Name;Ort;Haken\r\nMüller;Köln;ja\r\nLang;Gießen;bald\r\nRoth;Ulm;\r\n');
  await chooseFiles(page, table, () => press(page, 'Serienausfüllen'));
  await page.getByLabel('Dateinamen').selectOption({ label: 'Aus Spalte „Name“' });
  const files = unzipSync((await downloaded(page, () => press(page, '3 Formulare erstellen'))).buffer);
  expect(Object.keys(files)).toEqual(['Antrag Müller.pdf', 'Antrag Lang.pdf', 'Antrag Roth.pdf']);
  expect(await popplerText(files['Antrag Lang.pdf'])).toContain('Gießen');
  // Whoever comes back after the run still finds out which letters to look at.
  await page.locator('[data-lasting]', { hasText: 'Haken (Formular 2)' }).waitFor();

  await chooseFiles(page, table, () => press(page, 'Serienausfüllen'));
  await page.getByRole('radio', { name: 'Ein PDF zum Drucken' }).click();
  await press(page, '3 Formulare erstellen');
  await page.getByText('3 ausgefüllte Formulare in einem PDF.').first().waitFor();
  const printed = await savedBytes(page);
  expect(await popplerText(printed)).toMatch(/Köln[\s\S]*Gießen[\s\S]*Ulm/);
  // No fields are left in the joined PDF, so the towns found above are text on its pages.
  expect((await PDFDocument.load(printed)).getForm().getFields()).toEqual([]);
  expect(errors).toEqual([]);
  await context.close();
});
