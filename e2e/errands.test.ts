/** Whole errands across several tools. Each ends in a file that another program reads. */

import { PDFDocument } from '@cantoo/pdf-lib';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { runJudge } from '../scripts/judges/judge.ts';
import {
  expectQpdfAccepts,
  fontsNotEmbedded,
  pdfsigVerdicts,
  popplerText,
  unpackedObjects,
} from '../scripts/judges/pdf-judges.ts';
import { docx, wordParagraph, wordText } from '../src/convert/fixture.ts';
import { openCertificate, photoOf, recogniseText } from './errand-steps.ts';
import { asFile, chooseFiles, closeBrowser, downloaded, openFiles, openProgram, openTool, press } from './program.ts';

// Each test carries a document through several tools in a row and hands the result to command-line
// programs such as Poppler, qpdf and Tesseract. The output of one step is the input of the next,
// often by way of a download that is opened again, in one case by a second user in a program of
// their own. Copies saved halfway serve as a baseline, for instance to show that signed bytes are
// unchanged or that a number could be read before it was redacted. Words are found by measuring
// them in the text layer, so that the mouse can hit a single word within a line.
afterAll(closeBrowser);

/**
 * Matches only pages that are marked as loaded, so waiting for it also waits for the page to be
 * drawn.
 */
const firstPage = (page: Page) => page.locator('.pdfViewer > .page[data-loaded]').first();
const words = (page: Page, text: string) => firstPage(page).locator('.textLayer span', { hasText: text }).last();

/**
 * The settings can only be stored once the program's page is open, and the reload makes it start
 * with them. Closing is registered with onTestFinished, so it also happens when the test fails
 * halfway.
 */
async function programOf(authorName: string) {
  const program = await openProgram();
  onTestFinished(() => program.context.close());
  const settings = JSON.stringify({ authorName });
  await program.page.evaluate((stored) => localStorage.setItem('parvela.settings', stored), settings);
  await program.page.reload();
  return program;
}

/** Where a word of the first page is on the screen, once the page shows the latest change. */
async function placeOf(page: Page, word: string) {
  await page.locator('.pv-freeze').waitFor({ state: 'detached' });
  return words(page, word).evaluate((span, text) => {
    // A word with letters that its font lacks lies there in pieces.
    const letters: { node: Node; offset: number }[] = [];
    // Collects each character together with its text node and its offset there. The position of a
    // word in the whole text of the span can then be turned into range ends, even when the word is
    // spread over several nodes.
    const pieces = document.createTreeWalker(span, NodeFilter.SHOW_TEXT);
    for (let node = pieces.nextNode(); node; node = pieces.nextNode())
      for (let offset = 0; offset < node.textContent!.length; offset++) letters.push({ node, offset });
    const start = span.textContent.indexOf(text);
    // If the span holds the whole sentence about January, the month starts at index 23 and has six
    // letters, so the range runs from letter 23 to letter 28. The end of a range is exclusive,
    // hence the 1 added to the last offset.
    const [first, last] = [letters[start], letters[start + text.length - 1]];
    const range = new Range();
    range.setStart(first.node, first.offset);
    range.setEnd(last.node, last.offset + 1);
    const { x, y, width, height } = range.getBoundingClientRect();
    // x is the left edge of the word and y its middle height, so a drag can start from there
    // directly; a click in the middle adds half the width.
    return { x, y: y + height / 2, width };
  }, word);
}

/** Tries again while the page is still being fitted beside a panel. */
async function selectWord(page: Page, word: string): Promise<void> {
  const select = async () => {
    // A drag that begins on selected text would move that text instead of selecting anew, so a
    // retry has to start without a selection.
    await page.evaluate(() => getSelection()!.removeAllRanges());
    const { x, y, width } = await placeOf(page, word);
    // Stays one pixel inside the word at both ends: with a width of 40 the drag runs from x + 1 to
    // x + 39. This keeps the neighbouring spaces out of the selection.
    await drag(page, [x + 1, y], width - 2, 0);
    return page.evaluate(() => `${getSelection()}`);
  };
  // Each poll repeats the whole attempt with a freshly measured place, until exactly the word is
  // selected.
  await expect.poll(select).toBe(word);
}

async function drag(page: Page, [x, y]: [number, number], width: number, height: number): Promise<void> {
  await page.mouse.move(x, y);
  await page.mouse.down();
  // The steps send moves in between, so that the page sees a drag and not a single jump.
  await page.mouse.move(x + width, y + height, { steps: 4 });
  await page.mouse.up();
}

test('a Word file is edited, reviewed and signed in a new field, and stays valid with a comment', async () => {
  const { page, errors } = await programOf('Ben');
  const sentences = ['Der Vertrag beginnt im Januar dieses Jahres.', '', 'Die Miete ist im Voraus zu zahlen.'];
  const body = sentences.map((sentence) => wordParagraph(wordText(sentence))).join('');
  await openFiles(page, asFile('Vertrag.docx', docx({ body })));

  await page.locator('.pv-direct').waitFor();
  const month = await placeOf(page, 'Januar');
  // The span may hold a whole line, and a double-click on its locator would hit the middle of that
  // line. The measured place hits the month itself.
  await page.mouse.dblclick(month.x + month.width / 2, month.y);
  await page.locator('[contenteditable]:focus').waitFor();
  await page.keyboard.type('März');
  await page.keyboard.press('Control+Enter');
  await words(page, 'März').waitFor();

  const comments = await openTool(page, 'Kommentieren');
  await press(comments, 'Prüfung starten …');
  await page.getByLabel('Teilnehmende').fill('Anna');
  await press(page, 'Starten');
  const copy = await downloaded(page, () => press(comments, 'Prüfexemplar verschicken'));

  // The reviewer works in a second program with its own name in the settings. The two exchange
  // nothing but the downloaded files.
  const anna = await programOf('Anna');
  await openFiles(anna.page, copy);
  const annasTools = await openTool(anna.page, 'Kommentieren');
  await annasTools.getByText('Prüfung von Ben').waitFor();
  await selectWord(anna.page, 'Miete');
  await annasTools.getByRole('button', { name: 'Ersetzen' }).click();
  await anna.page.getByRole('dialog').getByRole('textbox').fill('Pacht');
  await anna.page.keyboard.press('Enter');
  // Waits until the title marks the document as changed, so that the copy sent back contains the
  // suggestion.
  await expect.poll(() => anna.page.title()).toContain('•');
  const returned = await downloaded(anna.page, () =>
    annasTools.getByRole('button', { name: 'Zurückschicken' }).click(),
  );

  await chooseFiles(page, returned, () => press(comments, 'Rückläufer einlesen …'));
  await page.getByText('von Anna übernommen.').waitFor();
  await press(page.getByRole('navigation', { name: 'Seitenleiste' }), 'Kommentare');
  const list = page.getByRole('region', { name: 'Kommentare', exact: true });
  await list.getByRole('button', { name: 'Übernehmen' }).click();
  // The suggestion only becomes page text when it is accepted, and this word is what the signature
  // field is placed by.
  await words(page, 'Pacht').waitFor();

  await press(await openTool(page, 'Formular erstellen'), 'Signatur');
  const { x, y } = await placeOf(page, 'Pacht');
  await page.getByText('Felder auf der Seite aufziehen').waitFor();
  // The field is drawn from 80 to 150 pixels below the word. The note later goes 280 below it,
  // clear of the field.
  await drag(page, [x, y + 80], 220, 70);
  await page.getByRole('dialog').getByLabel('Beschriftung').fill('Pächter');
  await press(page, 'Anlegen');
  await page.getByRole('heading', { name: 'Felder (1)' }).waitFor();

  await openCertificate(page);
  await page.getByRole('radio', { name: /^In das Signaturfeld/ }).click();
  await press(page, 'Signieren');
  const status = () => page.locator('[role=status][data-state]').textContent();
  await expect.poll(status).toContain('Signiert von Jörg Müßig · Dokument seit der Signatur unverändert');
  // The state right after signing. What is saved later is compared with these bytes.
  const signed = (await downloaded(page)).buffer;

  await (await openTool(page, 'Kommentieren')).getByRole('radio', { name: 'Notiz', exact: true }).click();
  await page.mouse.click(x + 100, y + 280);
  await page.getByRole('dialog', { name: 'Notiz' }).getByLabel('Text').fill('Abgelegt');
  await page.keyboard.press('Control+Enter');
  await list.getByText('Notiz · Ben').waitFor();
  const saved = (await downloaded(page)).buffer;
  await expect.poll(status).toContain('Signiert von Jörg Müßig · Nach der letzten Signatur wurde etwas angehängt');

  expect([...errors, ...anna.errors]).toEqual([]);
  // The signature covers bytes of the file as it was signed. The comment may therefore only be
  // appended: the saved file has to begin with the signed one, byte for byte.
  expect(saved.subarray(0, signed.length).equals(signed)).toBe(true);
  expect(await pdfsigVerdicts(saved)).toEqual(['Signature is Valid.']);
  expect(await popplerText(saved)).toMatch(/beginnt im März dieses Jahres\.\s+Die Pacht ist im Voraus zu zahlen\./);
  // A note is an annotation of the subtype Text in PDF. The objects are unpacked first, because a
  // search in compressed ones would find nothing.
  expect(await unpackedObjects(saved)).toContain('/Subtype /Text');
  await expectQpdfAccepts(saved);
});

test('photos are scanned and recognised, and reach the archive without the IBAN in text or picture', async () => {
  // The number stands between two lines that have to survive, so the checks can tell a precise
  // redaction from a page that was simply wiped.
  const photos = [
    await photoOf('Vorn.jpg', 'Bitte zahlen Sie auf das Konto', 'DE89 3704 0044 0532 0130 00', 'bis zum Monatsende.'),
    await photoOf('Hinten.jpg', 'Mit freundlichen Grüßen', 'Ihre Hausverwaltung'),
  ];
  const { page, errors } = await programOf('Ben');
  await page
    .getByRole('button', { name: /^Scannen/ })
    .first()
    .click();
  await chooseFiles(page, photos, () => press(page, 'Fotos wählen'));
  await press(page, 'PDF mit 2 Seiten erstellen');
  await firstPage(page).waitFor();

  await recogniseText(page);
  // Kept from before the redaction. Both ways of reading have to find the number here, otherwise
  // its absence at the end would prove nothing.
  const scanned = (await downloaded(page)).buffer;

  const redaction = await openTool(page, 'Schwärzen');
  await press(redaction, 'Suchen');
  await press(redaction, '1 markieren');
  await redaction.getByText('auf 1 Seite').first().waitFor();
  await press(redaction, 'Schwärzungen anwenden');
  await press(page, 'Endgültig schwärzen');
  // The redacted document opens in a tab of its own, and the steps that follow have to act on that
  // one.
  await page.getByRole('tab', { name: /\(geschwärzt\)/, selected: true }).waitFor();
  await press(redaction, 'Dokument bereinigen');
  await press(page, 'Bereinigen');
  // Either outcome counts, as the redacted file may have nothing left to remove.
  await page.getByText(/^Entfernt: |nichts zu entfernen/i).waitFor();

  const exporting = await openTool(page, 'Exportieren');
  await exporting.getByRole('radio', { name: /^PDF\/A/ }).click();
  const archived = (await downloaded(page, () => press(exporting, 'Exportieren'))).buffer;

  expect(errors).toEqual([]);
  await expectQpdfAccepts(archived);
  expect(await fontsNotEmbedded(archived)).toEqual([]);
  // In XMP the part number can be written as an element or as an attribute, and the pattern
  // accepts both.
  expect((await runJudge('pdfinfo', ['-meta', 'a.pdf'], { 'a.pdf': archived })).stdout).toMatch(/pdfaid:part(>|=")2/);
  expect(await popplerText(archived, 2)).toContain('Hausverwaltung');
  // The pictures are taken out of the file, so that a box that merely lies over them hides nothing.
  const readPicture = async (bytes: Uint8Array) => {
    // Takes the pictures of page 1 only. The files this call produces go straight on to Tesseract,
    // which reads the first of them.
    const { files } = await runJudge('pdfimages', ['-png', '-l', '1', 'a.pdf', 'a'], { 'a.pdf': bytes });
    return (await runJudge('tesseract', ['a-000.png', '-', '-l', 'deu'], files)).stdout;
  };
  for (const read of [popplerText, readPicture]) {
    expect(await read(scanned)).toContain('3704');
    const text = await read(archived);
    // The s flag lets the dot cross line breaks, so the words before and after the number have to
    // be there in their order. The text layer and the picture are both held to this.
    expect(text).toMatch(/Konto.*Monatsende/s);
    expect(text).not.toMatch(/DE89|3704|0044|0532|0130/);
  }
});

test('a flat form gets fields and a sum; its copies from a table are merged, compressed and locked', async () => {
  const flat = await PDFDocument.create();
  const lines = ['Name', 'Miete', 'Heizung', 'Summe'].map((label) => `${label}: ______________`);
  flat.addPage([595, 842]).drawText(lines.join('\n'), { x: 60, y: 760, size: 12 });
  const { page, errors } = await programOf('Ben');
  await openFiles(page, asFile('Abrechnung.pdf', await flat.save()));

  const forms = await openTool(page, 'Formular erstellen');
  const dialog = page.getByRole('dialog');
  await press(forms, 'Felder automatisch erkennen');
  await press(dialog, '4 anlegen');
  await press(forms, 'Regeln für Summe');
  await dialog.getByRole('radio', { name: 'Aus Feldern' }).click();
  for (const name of [/^Miete/, /^Heizung/]) await dialog.getByRole('checkbox', { name }).check();
  await press(dialog, 'Speichern');
  // The field turns read-only once the sum rule has taken hold, so the copies are not made before
  // that.
  await firstPage(page).locator('input[name="summe"][readonly]').waitFor();

  // The column names match the labels of the fields. There is no column for the sum, so each copy
  // has to work it out: 700 and 85 give 785, 520 and 43 give 563.
  const table = asFile('Mieter.csv', Buffer.from('Name;Miete;Heizung\nAyşe Yılmaz;700;85\nJörg Müßig;520;43'));
  await chooseFiles(page, table, () => forms.getByRole('button', { name: 'Serienausfüllen' }).click());
  const series = await downloaded(page, () => press(dialog, '2 Formulare erstellen'));
  // The copies arrive in one zip file and are passed to the merge in the order of its entries,
  // which decides the order of the pages checked at the end.
  const copies = Object.entries(unzipSync(series.buffer)).map(([name, bytes]) => asFile(name, bytes));

  await openTool(page, 'Zusammenführen');
  await chooseFiles(page, copies, () => press(dialog, 'Dateien hinzufügen'));
  await press(dialog, 'Zusammenführen');
  // The merged document comes in a new tab. Waiting for that tab first keeps firstPage() from
  // finding the page of the old document.
  await page.getByRole('tab', { name: /Zusammengeführt/, selected: true }).waitFor();
  await firstPage(page).waitFor();
  await press(await openTool(page, 'Komprimieren'), 'Komprimieren');
  // Files this small may not shrink at all, so the message that nothing was saved is accepted too.
  await page.getByText(/% kleiner|Keine Ersparnis/).waitFor();

  const protection = await openTool(page, 'Schützen');
  for (const label of ['Kennwort', 'Kennwort wiederholen'])
    await protection.getByLabel(label, { exact: true }).fill('Strassenbahn');
  await page.keyboard.press('Enter');
  await protection.getByText('Öffnen nur mit Kennwort.').waitFor();
  const locked = (await downloaded(page)).buffer;

  expect(errors).toEqual([]);
  // First without the password, where opening has to fail; then qpdf and pdftotext are given it
  // and have to succeed.
  await expect(popplerText(locked)).rejects.toThrow('password');
  await expectQpdfAccepts(locked, { password: 'Strassenbahn' });
  const { stdout } = await runJudge('pdftotext', ['-upw', 'Strassenbahn', 'a.pdf', '-'], { 'a.pdf': locked });
  // pdftotext ends each page with a form feed, so the split gives one text per page.
  const [first, second] = stdout.split('\f');
  // The copies come from the same form and share their field names. Each page must still show its
  // own values and its own sum after merging.
  expect(first).toMatch(/Ayşe Yılmaz.*700.*85.*785/s);
  expect(second).toMatch(/Jörg Müßig.*520.*43.*563/s);
});
