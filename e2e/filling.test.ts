/*
 * Fills forms in the running program and reads the results back from the fields on the page. The
 * first test takes one XFA form through a chain in which each step builds on the one before:
 * calculate, convert to an ordinary form, import data, make a series, fill in personal data. The
 * second builds a page with a declared tab order and checks it both in the order of the inputs and
 * with the real Tab key. Each test opens its own program and ends by expecting no errors.
 */
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { afterAll, expect, test } from 'vitest';
import { makeXfaForm, XFA_DATA, XFA_END, XFA_START, XFA_TEMPLATE } from '../src/pdf/xfa/xfa-fixture.ts';
import { asFile, chooseFiles, closeBrowser, downloaded, openFiles, openProgram } from './program.ts';

afterAll(closeBrowser);

test('an XFA form calculates, converts with its entries, takes data and is filled from a table', async () => {
  // Ends with the closing tag that the replacement below takes away, so the two fields land inside
  // the first subform and the template stays well-formed.
  const sum =
    '<field name="menge" w="50mm" h="10mm"><ui><textEdit/></ui></field><field name="summe" w="50mm" h="10mm"><ui><textEdit/></ui><calculate><script>menge * 2</script></calculate></field></subform>';
  const form = await makeXfaForm(XFA_START + XFA_TEMPLATE.replace('</subform>', sum) + XFA_DATA + XFA_END);
  const { page, context, errors } = await openProgram();
  const click = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const file = (name: string, text: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from(text) });
  await openFiles(page, asFile('Antrag.pdf', form));
  await page.getByRole('button', { name: 'Formular erstellen' }).first().click();
  // Types and reads in one step because the poll repeats both: an entry made before the form is
  // ready to calculate is simply made again, until 21 gives 42.
  const typeAndRead = async () => {
    await page.locator('.pdfViewer [xfaName=menge] input').fill('21');
    return page.locator('.pdfViewer [xfaName=summe] input').inputValue();
  };
  await expect.poll(typeAndRead).toBe('42');

  await click('In PDF-Formular umwandeln');
  // After the conversion the fields go by their full path instead of `xfaName`, and the calculated
  // 42 must have come along.
  await expect.poll(() => page.locator('.pdfViewer input[name="antrag.person.summe"]').inputValue()).toBe('42');
  // One key names a field and the other does not, hence one filled and one unknown.
  await chooseFiles(page, file('Daten.json', '{"antrag.person.ort":"Ulm","x":1}'), () => click('Einlesen'));
  await page.getByText('1 Felder ausgefüllt, 1 unbekannt.').first().waitFor();

  // The header row does not count: two rows of data make two forms.
  await chooseFiles(page, file('Liste.csv', 'Name;Ort\nMüller;Bonn\nLang;Kiel'), () => click('Serienausfüllen'));
  const series = await downloaded(page, () => click('2 Formulare erstellen'));
  expect(series.name).toBe('Antrag Serie.zip');

  await page.getByRole('button', { name: 'Zurück zu den Werkzeugen' }).last().click();
  await page.getByRole('button', { name: 'Ausfüllen & Unterschreiben' }).first().click();
  await click('Mit meinen Daten ausfüllen');
  await page.getByRole('dialog').getByLabel('Nachname').fill('Lang');
  await page.getByRole('dialog').getByRole('button', { name: 'Speichern' }).click();
  // Saving the dialog only keeps the data; this click puts it into the form.
  await click('Ausfüllen');
  await expect.poll(() => page.locator('.pdfViewer input[name="antrag.person.name"]').inputValue()).toBe('Lang');
  expect(errors).toEqual([]);
  await context.close();
});

test('the Tab key follows the columns where the page asks for it', async () => {
  const doc = await PDFDocument.create();
  const sheet = doc.addPage([400, 300]);
  // Created row by row, so the order of creation differs from the order by columns expected below.
  const places = { links1: [40, 200], rechts1: [220, 200], links2: [40, 100], rechts2: [220, 100] };
  for (const [name, [x, y]] of Object.entries(places)) {
    doc.getForm().createTextField(name).addToPage(sheet, { x, y, width: 120, height: 20 });
  }
  // `Tabs` with the value `C` is how a PDF page asks for column order.
  sheet.node.set(PDFName.of('Tabs'), PDFName.of('C'));
  const { page, context, errors } = await openProgram();
  await openFiles(page, asFile('Spalten.pdf', await doc.save()));
  const names = () =>
    page.locator('.annotationLayer input').evaluateAll((all) => all.map((one) => one.getAttribute('name')));
  await expect.poll(names).toEqual(['links1', 'links2', 'rechts1', 'rechts2']);
  await page.locator('input[name=links1]').click();
  await page.keyboard.type('a');
  await page.keyboard.press('Tab');
  await page.keyboard.type('b');
  // Typing after Tab shows where the focus really went: down to `links2`, not across to `rechts1`.
  await expect.poll(() => page.locator('input[name=links2]').inputValue()).toBe('b');
  expect(errors).toEqual([]);
  await context.close();
});
