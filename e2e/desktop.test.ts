/** The desktop program end to end: host, bridge and interface together. */

import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { strFromU8, unzipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { expectQpdfAccepts, pdfsigVerdicts, popplerText } from '../scripts/judges/pdf-judges.ts';
import { Desktop } from './desktop-platform.ts';
import { openCertificate, photoOf, recogniseText } from './errand-steps.ts';
import { closeBrowser, downloaded, makePdf, openTool, press } from './program.ts';

let desktop: Desktop;
let folder: string;

// A new computer for each test, with an empty data folder and no program running, so neither the
// lock nor a stored window carries over.
beforeEach(() => {
  desktop = new Desktop();
  folder = mkdtempSync(join(tmpdir(), 'parvela-files-'));
});
// Runs after every test here, so a single console error fails a test whose own checks have passed.
afterEach(async () => {
  await desktop.close();
  // The content policy reports what it refuses here.
  expect(desktop.errors).toEqual([]);
});
afterAll(closeBrowser);

/**
 * Returns the full path. Two places may hold files of the same name, which is what the tests on
 * mixing them up rely on.
 */
async function putPdf(place: string, name: string): Promise<string> {
  mkdirSync(join(folder, place), { recursive: true });
  const path = join(folder, place, name);
  writeFileSync(path, (await makePdf(name)).buffer);
  return path;
}

/**
 * Reads from the disk at each call, so it shows what was really saved and not what the page
 * believes.
 */
const authorOf = async (path: string) => (await PDFDocument.load(readFileSync(path))).getAuthor();

/**
 * A canvas in a loaded page means that the document is drawn, not merely that its tab exists.
 */
const pageDrawn = (page: Page) => page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();

/**
 * The button "Speichern" in this panel changes the open document, not the file: the title then
 * carries the mark • for unsaved work. The title is fixed, so the helper suits documents named
 * a.pdf.
 */
async function changeAuthor(page: Page, author: string) {
  // Once used, a tool stands in two lists.
  await page.getByRole('button', { name: 'Eigenschaften' }).first().click();
  await page.getByLabel('Autor').fill(author);
  await page.getByRole('region', { name: 'Eigenschaften' }).getByRole('button', { name: 'Speichern' }).click();
  await expect.poll(() => page.title()).toBe('• a.pdf · Parvela');
}

/**
 * The mark disappears from the title once the file is written, so the disk may be read after this
 * returns.
 */
async function changeAndSave(page: Page, author: string) {
  await changeAuthor(page, author);
  await page.keyboard.press('Control+s');
  await expect.poll(() => page.title()).toBe('a.pdf · Parvela');
}

test('files of two starts in two folders open in one window and are saved back to their own places', async () => {
  const first = await putPdf('x', 'a.pdf');
  const second = await putPdf('y', 'a.pdf');
  // The name is relative, so the host has to resolve it against the folder of this start.
  desktop.start({ args: ['a.pdf'], folder: join(folder, 'x') });
  const page = await desktop.window();
  await pageDrawn(page);
  await changeAndSave(page, 'Ada');
  expect(await authorOf(first)).toBe('Ada');

  // Hands its file to the running program and quits. The relative name now means the one in y, and
  // the switch must not be taken for a file.
  desktop.start({ args: ['--some-switch', 'a.pdf'], folder: join(folder, 'y') });
  await page.getByRole('tab', { name: 'a.pdf' }).nth(1).waitFor();
  expect(desktop.quits).toBe(1);
  expect(desktop.bringForwards).toBeGreaterThan(0);
  await pageDrawn(page);
  await changeAndSave(page, 'Grace');
  // Reading both again shows that the second save went to y and left the file in x alone.
  expect([await authorOf(first), await authorOf(second)]).toEqual(['Ada', 'Grace']);
});

test('a file stays one document, however it is opened and wherever it was saved', async () => {
  const path = await putPdf('x', 'a.pdf');
  // Gives the folder a second name, so that x/a.pdf and laufwerk/a.pdf are two paths to one file.
  symlinkSync(join(folder, 'x'), join(folder, 'laufwerk'));
  desktop.start();
  const page = await desktop.window();
  desktop.chosenFiles = [path];
  await page.getByRole('button', { name: 'Öffnen' }).first().click();
  await pageDrawn(page);
  await changeAuthor(page, 'Ada');
  desktop.start({ args: [join(folder, 'laufwerk/a.pdf')] });
  await page.getByText('a.pdf ist schon geöffnet und hat ungespeicherte Änderungen.').waitFor();
  // Counting does not wait, but the message above has already shown that the second opening is
  // dealt with.
  expect(await page.getByRole('tab', { name: 'a.pdf' }).count()).toBe(1);

  // Saved under the linked path, the file lies in x as well, where it is read next.
  desktop.chosenPlace = join(folder, 'laufwerk/Neu.pdf');
  await page.keyboard.press('Control+Shift+s');
  await expect.poll(() => page.title()).toBe('Neu.pdf · Parvela');
  expect(await authorOf(join(folder, 'x/Neu.pdf'))).toBe('Ada');
  // The first file is the open document under its other path and brings no new tab. The second is
  // a.pdf, which the tab gave up when it was saved as Neu.pdf, so it opens beside it.
  desktop.start({ args: [join(folder, 'x/Neu.pdf'), path] });
  await page.getByRole('tab', { name: 'a.pdf' }).waitFor();
  expect(await page.getByRole('tab').allInnerTexts()).toEqual(['Neu.pdf', 'a.pdf']);
});

test('a recent or recovered document still belongs to its file, as it is by then', async () => {
  const path = await putPdf('x', 'a.pdf');
  desktop.start({ args: [path] });
  const page = await desktop.window();
  await pageDrawn(page);
  // Closes the tab, so that the document remains as a recent one.
  await page.getByRole('tab').press('Delete');
  // A colleague was faster.
  writeFileSync(path, (await makePdf('a.pdf', 3)).buffer);
  await page.getByRole('button', { name: /^a.pdf öffnen/ }).click();
  // Three pages prove that the file was read again from the disk, since the document that was
  // opened first is not the one written just now.
  await page.getByText('von 3').waitFor();
  await pageDrawn(page);
  await changeAuthor(page, 'Ada');
  // Waits until the change has been put aside for recovery. The first event prompts the page to
  // store its work, as when it goes into the background. The second asks whether it would hold up
  // a person who leaves: dispatchEvent returns false if a listener objects, so the expression is
  // true as long as work could be lost.
  await expect
    .poll(async () => {
      await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
      return page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })));
    })
    .toBe(false);
  await page.reload();
  await page.getByText('Deine ungespeicherten Änderungen sind wieder da.').waitFor();
  // Saving without a question for a place shows that the recovered document still knows its path.
  await page.keyboard.press('Control+s');
  await expect.poll(() => page.title()).toBe('a.pdf · Parvela');
  expect(await authorOf(path)).toBe('Ada');
});

test('closing asks before work is lost that is kept nowhere else', async () => {
  // With keepLocal off, the page stores no copy, so closing would really lose the change.
  const beforePage = `localStorage.setItem('parvela.settings', '{"keepLocal":false}');`;
  desktop.start({ args: [await putPdf('x', 'a.pdf')], beforePage });
  const page = await desktop.window();
  await pageDrawn(page);
  await changeAuthor(page, 'Ada');
  // Returns without waiting for the window to go. The page objects, the host asks, and the answer
  // 0 keeps the window open.
  await page.close({ runBeforeUnload: true });
  await expect.poll(() => desktop.questions.length).toBe(1);
  expect(desktop.questions[0]).toMatchObject({
    buttons: ['Zurück zum Dokument', 'Ohne Speichern schließen'],
    cancelId: 0,
  });
  await expect.poll(() => page.title()).toBe('• a.pdf · Parvela');
  // Stands for the second button, "Ohne Speichern schließen".
  desktop.answer = 1;
  await page.close({ runBeforeUnload: true });
  await expect.poll(() => page.isClosed()).toBe(true);
  expect(desktop.quits).toBe(1);
});

test('the first frame has the stored colours, and the settings know the program', async () => {
  // The observer looks at the page when the first paint is reported. A theme that was applied
  // later would leave other colours in firstFrame.
  desktop.start({
    os: 'win32',
    beforePage: `
      localStorage.setItem('parvela.theme', 'dark');
      localStorage.setItem('parvela.settings', '{"accent":"green"}');
      const look = () => [getComputedStyle(document.body).backgroundColor, document.documentElement.dataset.accent];
      new PerformanceObserver((list, observer) => { window.firstFrame = look(); observer.disconnect(); })
        .observe({ type: 'paint', buffered: true });`,
  });
  const page = await desktop.window();
  // firstFrame is undefined until something has been painted, hence the polling.
  await expect.poll(() => page.evaluate('window.firstFrame')).toEqual(['rgb(12, 18, 32)', 'green']);

  await page.getByRole('button', { name: 'Mehr', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Einstellungen' }).click();
  await page.getByRole('tab', { name: 'Programm' }).click();
  await page.getByText('Updates · Fassung 1.2.3').waitFor();
  await page.getByText('diese Fassung sucht nicht selbst').waitFor();
  await page.getByRole('button', { name: 'Standard-Apps öffnen' }).click();
  await expect.poll(() => desktop.openedOutside).toEqual(['ms-settings:defaultapps?registeredAppUser=Parvela']);
});

test('links leave the program, pages can’t; permissions are those of a PDF program', async () => {
  desktop.start();
  const page = await desktop.window();
  const start = page.getByRole('button', { name: 'Öffnen' }).first();
  await start.waitFor();
  // Noted before the attempts to leave, to show afterwards that the window is still at the same
  // address.
  const address = page.url();
  await page.evaluate(() => window.open('https://example.org/help'));
  await expect.poll(() => desktop.openedOutside).toEqual(['https://example.org/help']);
  // The host refuses this navigation and hands the address to the system. The request is aborted,
  // so the interface stays where it was, which the visible button confirms.
  await page.evaluate(() => location.assign('https://example.org/away'));
  await expect.poll(() => desktop.openedOutside).toContain('https://example.org/away');
  expect(page.url()).toBe(address);
  await start.waitFor();

  // The name is passed as an argument because the inner function runs in the page and cannot see
  // variables of the test.
  const state = (name: string) =>
    page.evaluate(
      (of) => navigator.permissions.query({ name: of as PermissionName }).then((status) => status.state),
      name,
    );
  expect(await state('clipboard-read')).toBe('granted');
  expect(await state('geolocation')).toBe('denied');
  expect(await state('notifications')).toBe('denied');
});

test('the menu’s "open" asks for files; an organisation’s templates are offered', async () => {
  mkdirSync(join(folder, 'vorlagen'));
  writeFileSync(
    join(folder, 'vorlagen/vorlagen.json'),
    '{"vorlagen":[{"titel":"Urlaubsantrag","datei":"urlaub.pdf"}]}',
  );
  // The host runs in the test's own process and shares its environment. The variable is therefore
  // set before the start and removed again, so that later tests start without templates.
  process.env.PARVELA_ORG_DIR = folder;
  desktop.start();
  const page = await desktop.window();
  delete process.env.PARVELA_ORG_DIR;
  await page.getByText('Urlaubsantrag').waitFor();

  // There is no native menu to click on, so the entry is found in the template the host has set,
  // and its click function is called directly.
  const entries = desktop.menu.flatMap(({ submenu }) => submenu as Electron.MenuItemConstructorOptions[]);
  const open = entries.find(({ label }) => label === 'Öffnen …')!;
  // Has to be set before the click, because the dialog answers with whatever stands here at that
  // moment.
  desktop.chosenFiles = [await putPdf('x', 'Gewählt.pdf')];
  (open.click as () => void)();
  await page.getByRole('tab', { name: 'Gewählt.pdf' }).waitFor();
});

test('without a window, a file from the system brings one', async () => {
  const file = await putPdf('mac', 'Finder.pdf');
  // On macOS a program lives on without windows, so closing the last one must not quit it.
  desktop.start({ os: 'darwin' });
  const first = await desktop.window();
  await first.getByRole('button', { name: 'Öffnen' }).first().waitFor();
  await first.close();
  desktop.openFromSystem(file);
  // window() goes on returning the closed page until the host has created another, so this waits
  // for a different one.
  await expect.poll(() => desktop.window()).not.toBe(first);
  await pageDrawn(await desktop.window());
  expect(desktop.quits).toBe(0);
});

test('an exported file that the disk refuses is named', async () => {
  desktop.start();
  await (await desktop.window()).getByRole('button', { name: 'Öffnen' }).first().waitFor();
  desktop.refuseDownload('Brief.docx');
  // The listener has run to its end by now, so the message can be read without waiting.
  expect(desktop.questions.map(({ message }) => message)).toEqual(['„Brief.docx“ ist nicht gespeichert.']);
});

test('a trial start reports that the program works, and remembers the window', async () => {
  desktop.start({ args: ['--test-boot'] });
  await expect.poll(() => desktop.exits).toEqual([0]);
  const state = JSON.parse(readFileSync(join(desktop.dataFolder, 'window-state.json'), 'utf8'));
  expect(state).toEqual({ x: 0, y: 0, width: 1440, height: 900, maximized: false });
});

test('under the content policy a scan is recognised, exported and signed, and saved back', async () => {
  const scan = await PDFDocument.create();
  // The page consists of a picture alone, so any text found later must come from the recognition.
  const photo = await scan.embedJpg(new Uint8Array((await photoOf('Brief.jpg', 'Ihre Hausverwaltung')).buffer));
  scan.addPage([560, 720]).drawImage(photo, { width: 560, height: 720 });
  const path = join(folder, 'Scan.pdf');
  writeFileSync(path, await scan.save());
  // Without the pickers, the export has to hand out its file as a download, which the test can
  // catch.
  desktop.start({ args: [path], beforePage: 'delete window.showOpenFilePicker; delete window.showSaveFilePicker;' });
  const page = await desktop.window();
  await pageDrawn(page);

  await recogniseText(page);
  const exporting = await openTool(page, 'Exportieren');
  await exporting.getByRole('radio', { name: /^Word/ }).click();
  const word = await downloaded(page, () => press(exporting, 'Exportieren'));
  // A Word file is a zip archive, and its text lies in this one part.
  expect(strFromU8(unzipSync(word.buffer)['word/document.xml'])).toContain('Hausverwaltung');

  await openCertificate(page);
  await page.getByRole('radio', { name: /^Unsichtbar/ }).click();
  await press(page, 'Signieren');
  await page.locator('[role=status][data-state]').getByText('Signiert von Jörg Müßig').waitFor();
  // Saving comes after signing and must write the signed bytes unchanged, since a signature covers
  // the bytes of the file.
  await page.keyboard.press('Control+s');
  await expect.poll(() => page.title()).toBe('Scan.pdf · Parvela');

  // Programs from outside judge the file on the disk: the signature holds, the recognised text can
  // be extracted, and the structure is accepted.
  const saved = readFileSync(path);
  expect(await pdfsigVerdicts(saved)).toEqual(['Signature is Valid.']);
  expect(await popplerText(saved)).toContain('Ihre Hausverwaltung');
  await expectQpdfAccepts(saved);
});
