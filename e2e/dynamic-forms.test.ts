/** A dynamic XFA form with scripts in the running program. */

import { PDFDocument } from '@cantoo/pdf-lib';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, expect, test } from 'vitest';
import { makeXfaForm, xfaField, xfaGroup, xfaItems, xfaWith } from '../src/pdf/xfa/xfa-fixture.ts';
import {
  asFile,
  closeBrowser,
  downloaded,
  makePdf,
  openFiles,
  openProgram,
  openTool,
  press,
  savedBytes,
} from './program.ts';

afterAll(closeBrowser);

const on = (activity: string, script: string) =>
  `<event activity="${activity}"><script contentType="application/x-javascript">${script}</script></event>`;

const caption = (text: string) => `<caption reserve="20mm"><value><text>${text}</text></value></caption>`;

const ORDER = [
  xfaField(
    'menge',
    '<validate nullTest="error"><script>$ &lt; 100</script><message><text name="scriptTest">Zu viel.</text></message></validate>',
  ),
  xfaField('summe', '<calculate><script>menge * 2</script></calculate>'),
  xfaField('netto', '', '<numericEdit/>'),
  xfaField('doppelt', '<calculate><script>netto * 2</script></calculate>', '<numericEdit/>'),
  xfaField('datum', '', '<dateTimeEdit/>'),
  xfaField('endlos', `<calculate><script>$ + 1</script></calculate>${on('initialize', 'while (true) {}')}`),
  xfaGroup('anrede', ['Herr', 'Frau'], on('change', 'gruss.rawValue = "Hallo " + this.rawValue')),
  xfaField('gruss'),
  xfaField('tage', xfaItems(['Mo', 'Di', 'Mi']), '<choiceList open="multiSelect"/>'),
  xfaField('eilig', on('click', 'klicks.rawValue = klicks.rawValue + 1'), '<checkButton/>'),
  xfaField('klicks'),
  xfaField('mehr', on('click', 'zusatz.presence = "visible"; app.alert("Bitte ausfüllen.")'), '<button/>'),
  `<subform name="zusatz" layout="tb" presence="invisible">${xfaField('grund', caption('Grund'))}</subform>`,
  xfaField('intern', caption('Intern') + on('initialize', 'this.presence = "hidden"')),
  // On a page that the walk never scrolls to.
  '<draw w="60mm" h="200mm"><value><text>Hinweis</text></value></draw>'.repeat(5),
  xfaField('hinten', on('initialize', 'this.presence = "hidden"')),
].join('');

test('a form checks and reacts, and keeps its state through zooming, exporting and converting', async () => {
  const { page, context, errors } = await openProgram();
  const input = (name: string) => page.locator(`.pdfViewer [xfaName=${name}] :is(input, select, button)`).first();
  const field = (name: string) => page.locator(`.pdfViewer [name="antrag.person.${name}"]`).first();
  const days = () => page.locator('.pdfViewer select').first().locator(':checked').allTextContents();
  const expectEntries = async () => {
    await expect.poll(() => input('summe').inputValue()).toBe('42');
    expect(await input('anrede').isChecked()).toBe(true);
    expect(await days()).toEqual(['Mo', 'Mi']);
    expect([await input('doppelt').inputValue(), await input('datum').inputValue()]).toEqual(['4000', '24.12.2026']);
  };
  await openFiles(page, asFile('Antrag.pdf', await makeXfaForm(xfaWith(ORDER, '<anrede>Frau</anrede>'))));
  await input('name').waitFor();
  await input('intern').waitFor({ state: 'hidden' });

  for (const [text, message] of [
    ['', 'Dieses Feld muss ausgefüllt sein.'],
    ['100', 'Zu viel.'],
    ['21', ''],
  ]) {
    await input('menge').fill(text);
    await input('menge').blur();
    expect(await input('menge').getAttribute('title')).toBe(message);
    if (message) await page.getByText(message).first().waitFor();
  }
  await input('netto').fill('2.000');
  await input('datum').fill('24.12.26');
  await input('anrede').check();
  expect(await input('gruss').inputValue()).toBe('Hallo Herr');
  await input('tage').selectOption(['Mo', 'Mi']);
  await input('eilig').check();
  expect(await input('klicks').inputValue()).toBe('1');
  await input('mehr').click();
  await page.getByText('Bitte ausfüllen.').first().waitFor();
  await input('grund').fill('Umzug');

  await press(page, 'Verkleinern');
  await expectEntries();
  // Coming back from another tab draws the page anew.
  const before = await input('menge').elementHandle();
  await openFiles(page, await makePdf('Brief.pdf'));
  await page.getByRole('tab', { name: /^Antrag/ }).click();
  await expect.poll(() => before!.evaluate((element) => element.isConnected)).toBe(false);
  await expectEntries();
  expect([await input('grund').isVisible(), await input('intern').isVisible()]).toEqual([true, false]);

  const exporting = await openTool(page, 'Exportieren');
  await exporting.getByText('Word', { exact: true }).click();
  await exporting.getByRole('textbox').fill('1');
  const word = await downloaded(page, () => press(exporting, 'Exportieren'));
  const text = strFromU8(unzipSync(word.buffer)['word/document.xml']);
  expect(text.match(/warten|Grund|Intern/g)).toEqual(['Grund']);

  await press(await openTool(page, 'Formular erstellen'), 'In PDF-Formular umwandeln');
  expect(await field('zusatz.grund').inputValue()).toBe('Umzug');
  expect(await field('anrede').isChecked()).toBe(true);
  expect(await days()).toEqual(['Mo', 'Mi']);
  expect(await field('intern').count()).toBe(0);
  const converted = await PDFDocument.load(await savedBytes(page));
  expect(converted.getForm().getFields().at(-1)!.getName()).toBe('antrag.person.zusatz.grund');

  // What undo brings back went through the form's own data.
  await press(page, /^Rückgängig/);
  await expectEntries();
  expect(errors).toEqual([]);
  await context.close();
});
