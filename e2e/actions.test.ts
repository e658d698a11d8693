/** Actions on many files and the watched folder in the running program. */

import { PDFDocument } from '@cantoo/pdf-lib';
import { unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { docx, wordParagraph, wordText } from '../src/convert/fixture.ts';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  downloaded,
  type MadeFile,
  makePdf,
  openFiles,
  openProgram,
  openSheet,
  openTool,
  press,
} from './program.ts';

afterAll(closeBrowser);

/**
 * Opens the dialog for actions and picks the one that marks drafts, a known start for the tests.
 * The button finder matches names exactly, because many labels here begin alike, such as "Aktion"
 * and "Aktionen".
 */
async function openDraftAction(page: Page) {
  await page
    .getByRole('button', { name: /^Aktionen/ })
    .first()
    .click();
  const dialog = page.getByRole('dialog', { name: 'Aktionen' });
  await dialog.getByLabel('Aktion', { exact: true }).selectOption('Als Entwurf kennzeichnen');
  return { dialog, button: (name: string) => dialog.getByRole('button', { name, exact: true }) };
}

/** Puts files into a folder "Ein" of the private file system. The picker answers with it, and for writing with "Aus". */
function fillFolder(page: Page, ...files: MadeFile[]) {
  // The function runs in the page and sees nothing of the test's variables. File contents
  // therefore cross as base64 text and become bytes again there.
  return page.evaluate(
    async (entries) => {
      const root = await navigator.storage.getDirectory();
      const folder = (name: string) => root.getDirectoryHandle(name, { create: true });
      // Replaces the browser's own folder dialog, which a test can't operate. Reading gets "Ein",
      // any other mode "Aus".
      Object.assign(window, {
        showDirectoryPicker: ({ mode }: { mode: string }) => folder(mode === 'read' ? 'Ein' : 'Aus'),
      });
      for (const { name, base64 } of entries) {
        const writer = await (await (await folder('Ein')).getFileHandle(name, { create: true })).createWritable();
        await writer.write(Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0)));
        // What was written appears in the file only on closing.
        await writer.close();
      }
    },
    files.map(({ name, buffer }) => ({ name, base64: buffer.toString('base64') })),
  );
}

/**
 * Makes a PDF whose words exist just as a picture, so that they can be found only by text
 * recognition. The clip of 800 by 200 and the page of 200 by 50 share the ratio 4 to 1, so nothing
 * is distorted.
 */
async function makeScan(name: string): Promise<MadeFile> {
  const sheet = await openSheet('<p style="font-size:48px">Ihre Rechnung liegt bei</p>');
  const doc = await PDFDocument.create();
  const picture = await doc.embedPng(await sheet.screenshot({ clip: { x: 0, y: 0, width: 800, height: 200 } }));
  await sheet.close();
  doc.addPage([200, 50]).drawImage(picture, { width: 200, height: 50 });
  return asFile(name, await doc.save());
}

/**
 * Names the running workers that matter here. A match is a list of one, such as ["ocr"], which
 * flatMap unpacks; other workers give an empty list and drop out.
 */
const workersOf = (page: Page) => page.workers().flatMap((worker) => /tick-worker|ocr/.exec(worker.url()) ?? []);

// Builds an action, sends it through a file and back, then runs it over a folder where a Word file
// and a PDF would both become Bericht.pdf.
test('an own action travels as a file, and runs over a folder with two files of one name', async () => {
  const { page, context, errors } = await openProgram();
  const word = asFile('Bericht.docx', docx({ body: wordParagraph(wordText('Guten Tag')) }));
  // The text file is named in the message as refused, while the "~$" file, like those Word leaves
  // beside an open document, is passed over without a word.
  const others = [asFile('Notiz.txt', ''), asFile('~$richt.docx', '')];
  await fillFolder(page, word, await makePdf('Bericht.pdf', 2), asFile('Kaputt.pdf', 'Text'), ...others);
  const { dialog, button } = await openDraftAction(page);
  const choose = async (menu: string, name: string) => {
    await button(menu).click();
    await page.getByRole('menuitem', { name }).click();
  };
  await choose('Schritt hinzufügen', 'Komprimieren');
  // Moving the step up makes it the second. The check after loading looks for it there, so it
  // proves that the order survives the file.
  await button('Komprimieren nach oben').click();
  await button('Als Aktion speichern').click();
  await dialog.getByLabel('Name der Aktion').fill('Scans archivieren');
  await page.keyboard.press('Enter');
  const action = await downloaded(page, () => choose('Aktion als Datei', 'Als Datei speichern'));
  // Deleted first, so that what is loaded can come only from the file.
  await button('Aktion „Scans archivieren (eigene)“ löschen').click();
  await chooseFiles(page, action, () => choose('Aktion als Datei', 'Aus Datei laden'));
  await page.getByText('Aktion „Scans archivieren (eigene)“ geladen.').first().waitFor();
  await expect.poll(() => dialog.getByRole('listitem').nth(1).textContent()).toContain('Komprimieren');

  await button('Ordner wählen').click();
  await page.getByText('1 Datei anderer Art nicht übernommen: Notiz.txt.').first().waitFor();
  // Three files: the Word file, the PDF and the broken one, which fails without stopping the other
  // two.
  await button('Auf 3 Dateien anwenden').click();
  await page.getByText('2 von 3 Dateien bearbeitet. Fehlgeschlagen: Kaputt.pdf.').first().waitFor();
  await dialog.getByRole('img', { name: 'fehlgeschlagen' }).waitFor();
  const archive = await downloaded(page, () => button('2 Dateien herunterladen (ZIP)').click());
  const results = Object.entries(unzipSync(archive.buffer)).map(async ([name, bytes]) => {
    return `${name}: ${(await PDFDocument.load(bytes)).getPageCount()}`;
  });
  // The page counts tell the two apart: 2 is the PDF that was there, 1 the converted Word file,
  // which had to take another name.
  expect(await Promise.all(results)).toEqual(['Bericht.pdf: 2', 'Bericht 2.pdf: 1']);
  await button('Öffnen').click();
  // A second tab shows that both results were opened.
  await page.getByRole('tab').nth(1).waitFor();
  await page.locator('.textLayer').getByText('Seite 1 von 2').waitFor();
  await page.locator('.textLayer').getByText('ENTWURF').first().waitFor();
  expect(errors).toEqual([]);
  await context.close();
});

// Two pages of one context share their localStorage, but each has its own state in memory. A
// window that wrote back just the list it knew would wipe out what the other had saved.
test('actions that two windows save are both kept, and deleting one leaves those of the other window', async () => {
  const { page, context } = await openProgram();
  const other = await context.newPage();
  await other.goto(page.url());
  const dialogs = [await openDraftAction(page), await openDraftAction(other)];
  const names = ['Briefe', 'Belege', 'Akten'];
  for (const [index, name] of names.entries()) {
    // The windows take turns: Briefe in the first, Belege in the second, Akten in the first again.
    const { dialog, button } = dialogs[index % 2];
    await button('Als Aktion speichern').click();
    await dialog.getByLabel('Name der Aktion').fill(name);
    await dialog.getByLabel('Name der Aktion').press('Enter');
    await button(`Aktion „${name}“ löschen`).waitFor();
  }
  // The second window deletes, after the first has saved Akten. Akten must remain.
  await dialogs[1].button('Aktion „Belege“ löschen').click();
  const stored = () =>
    page.evaluate(() => JSON.parse(localStorage['parvela.actions']).map((action: { name: string }) => action.name));
  await expect.poll(stored).toEqual(['Briefe', 'Akten']);
  await context.close();
});

test('composed steps are thrown away only after a question, also by choosing another action', async () => {
  const { page, context } = await openProgram();
  const { dialog, button } = await openDraftAction(page);
  // The question is accepted in either role, as an alert or as a named dialog.
  const question = page.getByRole('alertdialog').or(page.getByRole('dialog', { name: 'Schritte verwerfen?' }));
  const answer = async (name: string) => {
    await question.getByRole('button', { name }).click();
    // Until the question is gone, the next Escape would go to it and not to the dialog behind.
    await question.waitFor({ state: 'hidden' });
  };
  for (const step of ['Komprimieren', 'PDF/A-2b']) {
    await button('Schritt hinzufügen').click();
    await page.getByRole('menuitem', { name: step }).click();
  }
  await page.keyboard.press('Escape');
  await answer('Weiter bearbeiten');
  await dialog.getByLabel('Aktion', { exact: true }).selectOption('Scans archivieren');
  await answer('Weiter bearbeiten');
  // Two steps were added to the two of the action. Both attempts to leave, by Escape and by
  // choosing another action, must have kept the four.
  await expect.poll(() => dialog.getByRole('listitem').count()).toBe(4);
  await page.keyboard.press('Escape');
  await answer('Verwerfen');
  await dialog.waitFor({ state: 'hidden' });
  await context.close();
});

// What counts as the same file is decided by its content, not by name and length.
test('the same file counts once, another of its name and length for itself', async () => {
  const { page, context } = await openProgram();
  const { dialog } = await openDraftAction(page);
  const word = asFile('Bericht.docx', docx({ body: wordParagraph(wordText('Guten Tag')) }));
  // Two files of 6 bytes with one name, which differ in the last byte alone.
  const [january, february] = ['1', '2'].map((month) => asFile('Rechnung.pdf', `%PDF-${month}`));
  // Files to choose and the total expected after it: the second round repeats the first and adds
  // nothing, the third brings one new file.
  const rounds: [MadeFile[], count: number][] = [
    [[january, word], 2],
    [[january, word], 2],
    [[february], 3],
  ];
  for (const [files, count] of rounds) {
    await chooseFiles(page, files, () => press(dialog, 'Dateien wählen'));
    // In the second round the heading already shows the right number before anything happens. The
    // button being enabled again tells that the files have been taken in.
    await expect.poll(() => dialog.getByRole('button', { name: 'Ordner wählen' }).isEnabled()).toBe(true);
    await dialog.getByRole('heading', { name: `Dateien (${count})` }).waitFor();
  }
  await context.close();
});

test('what a conversion leaves out stands at its file, and many refused files are named together', async () => {
  const { page, context } = await openProgram();
  const { dialog } = await openDraftAction(page);
  // An altChunk points to content kept outside the main text. The conversion can't bring it along
  // and must report it as one missing chapter.
  const book = asFile('Buch.docx', docx({ body: `${wordParagraph(wordText('Vorwort'))}<w:altChunk/>` }));
  // A single letter is no Word file, so all five are refused and must share one message.
  const broken = [1, 2, 3, 4, 5].map((number) => asFile(`${number}.docx`, 'x'));
  await chooseFiles(page, [book, ...broken], () => press(dialog, 'Dateien wählen'));
  await page.getByText('5 Dateien nicht übernommen: 1.docx, 2.docx, 3.docx, 4.docx, 5.docx.').first().waitFor();
  // The same locator is used before and after the run, since the hint at the file must outlive the
  // change of its state.
  const missing = dialog.getByText('Nicht alles aus Buch.docx steht im PDF. Es fehlt: 1 Kapitel');
  await missing.waitFor();
  await press(dialog, 'Anwenden');
  await dialog.getByRole('img', { name: 'bearbeitet' }).waitFor();
  await missing.waitFor();
  await context.close();
});

// The first document is finished and the second hangs in text recognition, so cancelling meets a
// run that is half done.
test('a run over the open documents stays until it is cancelled, and keeps the files that were finished', async () => {
  const { page, context, errors } = await openProgram();
  await openFiles(page, await makePdf('Ein Brief mit genug Text.pdf'));
  await openFiles(page, await makeScan('Scan.pdf'));
  // The scan's first step waits for its languages, which never come.
  await page.route('**/*.traineddata.gz', () => {});
  await openTool(page, 'Aktionen');
  const dialog = page.getByRole('dialog', { name: 'Aktionen' });
  // Takes the PDF/A step out, chooses the open documents and starts the run.
  for (const name of ['PDF/A-2b entfernen', 'Geöffnete Dokumente', 'Auf 2 Dateien anwenden']) await press(dialog, name);
  await dialog.getByText('Datei 2 von 2: Scan.pdf: Texterkennung').waitFor();
  // Escape must neither close the dialog nor end the run: the button to cancel is pressed in it
  // right after.
  await page.keyboard.press('Escape');
  await press(dialog, 'Abbrechen');
  await page.getByText('1 von 2 Dateien bearbeitet.').first().waitFor();
  // With one result, the file itself is downloaded under its own name, not an archive.
  expect((await downloaded(page, () => press(dialog, 'Herunterladen'))).name).toBe('Ein Brief mit genug Text.pdf');
  // Cancelling has to end the recognition worker, too, although it is still waiting for its
  // languages.
  await expect.poll(() => workersOf(page)).toEqual([]);
  expect(errors).toEqual([]);
  await context.close();
});

// Starts a watch, takes from the window what a hidden one lacks, and only then drops a scan into
// the folder. The result must come about without the window's timers and frames.
test('a watch archives scans in a hidden window, and leaves no worker behind', async () => {
  const { page, context, errors } = await openProgram();
  const scan = await makeScan('Post.pdf');
  // Without files this just installs the picker; the folders are made when it is asked for them.
  await fillFolder(page);
  const { dialog, button } = await openDraftAction(page);
  await dialog.getByLabel('Aktion', { exact: true }).selectOption('Scans archivieren');
  for (const name of ['Eingangsordner', 'Ausgangsordner', 'Überwachung starten']) await button(name).click();
  await page.getByText('„Ein“ wird überwacht.').first().waitFor();
  // The watch must go on with its dialog closed.
  await button('Schließen').last().click();

  // A hidden window gets no frames and no idle time, and its timers run once a minute.
  const show = await page.evaluateHandle(() => {
    const never = () => 0;
    const { setTimeout, setInterval, requestAnimationFrame, requestIdleCallback } = window;
    const timers = { setTimeout, setInterval, requestAnimationFrame, requestIdleCallback };
    // The replacements accept a callback and never call it. Workers have timers of their own,
    // which this doesn't touch.
    for (const name of Object.keys(timers)) Reflect.set(window, name, never);
    HTMLCanvasElement.prototype.toBlob = never;
    Object.defineProperty(document, 'hidden', { value: true });
    // Void keeps the call from returning the window itself, which couldn't be sent back to the
    // test. Just the four timer functions are restored.
    return () => void Object.assign(window, timers);
  });
  await fillFolder(page, scan);
  const result = () =>
    page.evaluate(async () => {
      const output = await (await navigator.storage.getDirectory()).getDirectoryHandle('Aus');
      // While the file doesn't exist the request fails, and String turns the error into text, so
      // polling goes on. Once it is there its content is read, where "pdfaid" is the mark of PDF/A
      // in the metadata.
      return output.getFileHandle('Post.pdf').then(async (file) => (await file.getFile()).text(), String);
    });
  // The polling waits in the test's own process, so the page's dead timers don't hold it up.
  await expect.poll(result).toContain('pdfaid');
  // Restored before the clicks that follow, because the interface needs its frames and timers
  // again.
  await show.evaluate((restore) => restore());

  await page.getByRole('button', { name: 'Überwacht „Ein“' }).click();
  await dialog.getByRole('img', { name: 'bearbeitet' }).waitFor();
  // While the watch is on, both workers stay for the next file. Ending it must stop both.
  expect(workersOf(page)).toEqual(['tick-worker', 'ocr']);
  await button('Überwachung beenden').click();
  await expect.poll(() => workersOf(page)).toEqual([]);
  expect(errors).toEqual([]);
  await context.close();
});
