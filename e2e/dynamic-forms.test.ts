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

// Two dynamic XFA forms are built as strings of fields with their scripts, opened in the running
// program and operated the way a user would. The first goes from checking entries through zooming,
// switching tabs, Word export and conversion to a PDF form, then back by undo; the second adds and
// removes rows and reopens the saved file. Within a test the steps build on each other: entries
// made early are what the later checks look for. Both tests end by demanding that the program
// reported no errors.
afterAll(closeBrowser);

/**
 * The script goes into the XML as it stands, so a less-than sign or an ampersand in it has to be
 * escaped by whoever passes it. The contentType marks it as JavaScript; the calculate scripts
 * below carry none and so count as FormCalc, the XFA default.
 */
const on = (activity: string, script: string) =>
  `<event activity="${activity}"><script contentType="application/x-javascript">${script}</script></event>`;

const caption = (text: string) => `<caption reserve="20mm"><value><text>${text}</text></value></caption>`;

/**
 * The order matters to the test. The field tage has to be the first select of the viewer, because
 * days() finds it by that alone. The field endlos loops forever on initialize and calculates from
 * itself, so the other fields can only work if such a script does not hold up the form. The field
 * hinten stands after grund, which the check on the last converted field relies on.
 */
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
  // For the group anrede this picks the first control, the choice Herr, so isChecked() tells
  // whether Herr is chosen.
  const input = (name: string) => page.locator(`.pdfViewer [xfaName=${name}] :is(input, select, button)`).first();
  const field = (name: string) => page.locator(`.pdfViewer [name="antrag.person.${name}"]`).first();
  // Neither xfaName nor a field name is used here, so the same lookup works on the XFA form and on
  // the converted one.
  const days = () => page.locator('.pdfViewer select').first().locator(':checked').allTextContents();
  // Expects what the entries further down lead to: 21 doubled is 42, 2.000 is read as two thousand
  // and doubled to 4000, and 24.12.26 is shown with its full year. The first two checks poll
  // because the page may still be redrawing; the others then read at once.
  const expectEntries = async () => {
    await expect.poll(() => input('summe').inputValue()).toBe('42');
    await expect.poll(() => input('anrede').isChecked()).toBe(true);
    expect(await days()).toEqual(['Mo', 'Mi']);
    expect([await input('doppelt').inputValue(), await input('datum').inputValue()]).toEqual(['4000', '24.12.2026']);
  };
  await openFiles(page, asFile('Antrag.pdf', await makeXfaForm(xfaWith(ORDER, '<anrede>Frau</anrede>'))));
  await input('name').waitFor();
  await input('intern').waitFor({ state: 'hidden' });

  // Empty fails the nullTest, 100 fails the script because the limit itself is excluded, and 21
  // passes. The valid value has to come last, since the later checks count on 21 staying in the
  // field.
  for (const [text, message] of [
    ['', 'Dieses Feld muss ausgefüllt sein.'],
    ['100', 'Zu viel.'],
    ['21', ''],
  ]) {
    await input('menge').fill(text);
    await input('menge').blur();
    // For 21 this waits for a title that is present but empty; a missing attribute would read as
    // null and fail.
    await expect.poll(() => input('menge').getAttribute('title')).toBe(message);
    if (message) await page.getByText(message).first().waitFor();
  }
  await input('netto').fill('2.000');
  await input('datum').fill('24.12.26');
  await input('anrede').check();
  await expect.poll(() => input('gruss').inputValue()).toBe('Hallo Herr');
  await input('tage').selectOption(['Mo', 'Mi']);
  await input('eilig').check();
  // The field klicks starts empty, so 1 means that the click script ran exactly once.
  await expect.poll(() => input('klicks').inputValue()).toBe('1');
  // The script of this button makes the subform zusatz visible, and only then can grund be filled,
  // because Playwright waits for a visible input.
  await input('mehr').click();
  await page.getByText('Bitte ausfüllen.').first().waitFor();
  await input('grund').fill('Umzug');

  await press(page, 'Verkleinern');
  await expectEntries();
  // Coming back from another tab draws the page anew.
  const before = await input('menge').elementHandle();
  await openFiles(page, await makePdf('Brief.pdf'));
  await page.getByRole('tab', { name: /^Antrag/ }).click();
  // Waits until the old input has left the document. Otherwise the next checks could pass on
  // elements from before the tab was switched, and prove nothing about the new drawing.
  await expect.poll(() => before!.evaluate((element) => element.isConnected)).toBe(false);
  await expectEntries();
  // isVisible() does not wait, so this has to follow expectEntries(), which does.
  expect([await input('grund').isVisible(), await input('intern').isVisible()]).toEqual([true, false]);

  const exporting = await openTool(page, 'Exportieren');
  await exporting.getByText('Word', { exact: true }).click();
  await exporting.getByRole('textbox').fill('1');
  const word = await downloaded(page, () => press(exporting, 'Exportieren'));
  const text = strFromU8(unzipSync(word.buffer)['word/document.xml']);
  // With the g flag match() returns each hit in order, so this demands Grund exactly once and
  // neither of the other two words. The caption of the field that a script has hidden must not
  // reach the export.
  expect(text.match(/warten|Grund|Intern/g)).toEqual(['Grund']);

  await press(await openTool(page, 'Formular erstellen'), 'In PDF-Formular umwandeln');
  await expect.poll(() => field('zusatz.grund').inputValue()).toBe('Umzug');
  await expect.poll(() => field('anrede').isChecked()).toBe(true);
  expect(await days()).toEqual(['Mo', 'Mi']);
  await expect.poll(() => field('intern').count()).toBe(0);
  const converted = await PDFDocument.load(await savedBytes(page));
  // In the form both intern and hinten come after grund. That grund is the last field shows that
  // both hidden ones were left out, also the one on a page that was never scrolled to.
  expect(converted.getForm().getFields().at(-1)!.getName()).toBe('antrag.person.zusatz.grund');

  // What undo brings back went through the form's own data.
  await press(page, /^Rückgängig/);
  // The inputs are looked up by xfaName again, so this passes only once the XFA form is back in
  // place of the converted one.
  await expectEntries();
  expect(errors).toEqual([]);
  await context.close();
});

/**
 * The subform zeile is the row that repeats, one to three times. Each row numbers itself from its
 * index, which counts from 0, and its button weg removes the row it stands in. The subform
 * begleitung may occur zero times and has to be added by a button before wer can be filled.
 */
const EXPENSES = [
  '<subform name="posten" layout="tb"><subform name="zeile" layout="tb"><occur min="1" max="3"/>',
  xfaField('nummer', '<calculate><script>$.parent.index + 1</script></calculate>'),
  xfaField('art', '<value><text>Taxi</text></value>'),
  xfaField('betrag', '', '<numericEdit/>'),
  xfaField('weg', on('click', '_zeile.removeInstance(this.parent.index);'), '<button/>'),
  '</subform></subform>',
  xfaField('summe', '<calculate><script>Sum(posten.zeile[*].betrag)</script></calculate>'),
  xfaField('neu', on('click', 'posten._zeile.addInstance(1);\nxfa.form.recalculate(1);'), '<button/>'),
  `<subform name="begleitung" layout="tb"><occur min="0" max="1"/>${xfaField('wer')}</subform>`,
  xfaField('dazu', on('click', 'begleitung.instanceManager.addInstance(true);'), '<button/>'),
  xfaField('intern', on('initialize', 'this.presence = "hidden"')),
  xfaField('senden', on('click', 'event.target.submitForm("x");'), '<button/>'),
].join('');

test('the buttons of a form add rows and take them out, with entries and sums', async () => {
  const { page, context, errors } = await openProgram();
  const inputs = (name: string) => page.locator(`.pdfViewer [xfaName=${name}] input`);
  const button = (name: string) => page.locator(`.pdfViewer [xfaName=${name}] button`).first();
  // Reads all matching inputs at one moment without waiting, and gives an empty list if there are
  // none. That is why the callers mostly poll it.
  const values = (name: string) => inputs(name).evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));
  // The expected row numbers follow from the amounts: three amounts ask for 1, 2 and 3. Comparing
  // whole lists also catches a row too many or too few.
  const expectRows = async (amounts: string[], sum: string) => {
    await expect.poll(() => values('betrag')).toEqual(amounts);
    await expect.poll(() => values('summe')).toEqual([sum]);
    await expect.poll(() => values('nummer')).toEqual(amounts.map((_, index) => String(index + 1)));
  };
  await openFiles(page, asFile('Reise.pdf', await makeXfaForm(xfaWith(EXPENSES))));
  // No nth() is needed as long as the form has a single row; with more matches Playwright would
  // refuse to fill.
  await inputs('betrag').fill('12');
  await inputs('intern').waitFor({ state: 'hidden' });
  await button('neu').click();
  await expectRows(['12', ''], '12');
  expect(await values('art')).toEqual(['Taxi', 'Taxi']);
  await inputs('betrag').nth(1).fill('30');
  // Two rows exist here. The first click adds the third, which is the maximum, and the second
  // click has to bring up the message instead of a fourth row.
  await button('neu').dblclick();
  await page.getByText('Mehr davon sieht das Formular nicht vor.').waitFor();
  await expectRows(['12', '30', ''], '42');
  // Removes the first row, the one with 12. The rows that remain move up and are numbered 1 and 2,
  // and the sum falls from 42 to 30.
  await button('weg').click();
  await expectRows(['30', ''], '30');
  await press(page, /^Rückgängig/);
  await expectRows(['12', '30', ''], '42');

  await button('dazu').click();
  await inputs('wer').fill('Ayşe');
  await button('senden').click();
  await page.getByText('Diese Schaltfläche funktioniert in Parvela nicht.').waitFor();
  const saved = await savedBytes(page);
  // Reopening the saved bytes shows that added rows, the added subform and the sums are in the
  // file and not just on the screen.
  await openFiles(page, asFile('Wieder.pdf', saved));
  await expect.poll(() => values('wer')).toEqual(['Ayşe']);
  await expectRows(['12', '30', ''], '42');
  expect(errors).toEqual([]);
  await context.close();
});
