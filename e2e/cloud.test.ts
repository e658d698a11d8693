/** From a server into two windows and back, through the program's own dialogs. */

import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closeBrowser, makePdf, openProgram } from './program.ts';
import { hasApache, LOGIN, needsApache, startWebDav, type WebDavServer } from './webdav-server.ts';

let server: WebDavServer;
beforeAll(async () => {
  // Without Apache `server` stays undefined. The tests are skipped then, but `afterAll` still
  // runs, which is why it asks with `?.`.
  if (hasApache) server = await startWebDav();
});
afterAll(() => Promise.all([closeBrowser(), server?.close()]));

async function pdfBytes(text: string): Promise<Buffer> {
  return (await makePdf(text)).buffer;
}

/**
 * Reads the file from the disk, not through the program, so it shows what really arrived.
 */
const authorOf = async (path: string) => (await PDFDocument.load(readFileSync(path))).getAuthor();

async function openDialog(page: Page) {
  await page.getByRole('button', { name: 'Aus Nextcloud öffnen' }).click();
}

async function connect(page: Page, password = LOGIN.password) {
  await page.getByLabel('Adresse').fill(server.address);
  await page.getByLabel('Benutzername').fill(LOGIN.user);
  await page.getByLabel('App-Passwort').fill(password);
  await page.keyboard.press('Enter');
}

async function changeAuthor(page: Page, author: string) {
  const panel = page.getByRole('region', { name: 'Eigenschaften' });
  if (!(await panel.count())) await page.getByRole('button', { name: 'Eigenschaften' }).first().click();
  await panel.getByLabel('Autor').fill(author);
  await panel.getByRole('button', { name: 'Speichern' }).click();
  // A title that begins with a dot stands for unsaved changes. `save` waits for the dot to go, so
  // it has to be seen here first; otherwise `save` could find the old title and return before
  // anything was written.
  await expect.poll(() => page.title()).toMatch(/^• /);
}

async function save(page: Page) {
  await page.keyboard.press('Control+s');
  await expect.poll(() => page.title()).not.toMatch(/^• /);
}

test.skipIf(!hasApache)(
  `two windows save a file that changed on the server: copies beside it${needsApache}`,
  async () => {
    const folder = server.makeFolder('Verträge 100%');
    const file = join(folder, 'Vertrag.pdf');
    writeFileSync(file, await pdfBytes('Vertrag'));
    // A file that is no PDF. The list below has to show a single button, the one for the contract.
    writeFileSync(join(folder, 'Programm.exe'), 'MZ');

    const windows = await Promise.all([openProgram(), openProgram()]);
    const pages = windows.map(({ page }) => page);
    for (const page of pages) {
      await openDialog(page);
      await connect(page);
      // Blank, umlaut and percent sign in the name all need encoding in an address, so a mistake
      // there would already stop the walk here.
      await page.getByRole('button', { name: 'Verträge 100%' }).click();
      const list = page.getByRole('list', { name: 'Inhalt des Ordners' });
      await list.getByText('Vertrag.pdf').waitFor();
      await expect.poll(() => list.getByRole('button').count()).toBe(1);
      await list.getByRole('button').click();
      await page.getByRole('tab', { name: 'Vertrag.pdf' }).waitFor();
    }

    const changedByOthers = await pdfBytes('Neue Fassung');
    // Written after both windows have opened the file, so each now holds an outdated version and
    // must not save over this one.
    writeFileSync(file, changedByOthers);
    await Promise.all(pages.map((page, index) => changeAuthor(page, `Fenster ${index}`)));
    await Promise.all(pages.map(save));

    // Compared byte for byte: neither window may have touched the version of the others.
    expect(readFileSync(file).equals(changedByOthers)).toBe(true);
    const names = await Promise.all(pages.map((page) => page.getByRole('tab').first().textContent()));
    const copies = readdirSync(folder).filter((name) => name.includes('(Kopie '));
    // After saving, each tab bears the name of the copy it wrote. Both sides are sorted because
    // either window may have been first.
    expect([...names].sort()).toEqual(copies.sort());
    expect(copies.length).toBe(2);
    // Matches name and author by window, which would catch two windows that had swapped their
    // copies or written into the same one.
    for (const [index, name] of names.entries()) expect(await authorOf(join(folder, name!))).toBe(`Fenster ${index}`);

    await changeAuthor(pages[0], 'Noch einmal');
    await save(pages[0]);
    expect(await authorOf(join(folder, names[0]!))).toBe('Noch einmal');
    // The original and two copies. A fourth file would mean that the second save had made a copy
    // of the copy.
    expect(readdirSync(folder).filter((name) => name.endsWith('.pdf')).length).toBe(3);
    // The browser itself logs refused requests with this text, and refusals belong to this walk.
    // Other errors still count.
    expect(windows.flatMap(({ errors }) => errors.filter((text) => !text.includes('Failed to load resource')))).toEqual(
      [],
    );
  },
);

test.skipIf(!hasApache)(
  `a server that falls silent holds nobody up, and its document stays its own after a reload${needsApache}`,
  async () => {
    const file = join(server.makeFolder('Still'), 'Brief.pdf');
    writeFileSync(file, await pdfBytes('Brief'));
    const { page } = await openProgram();
    await openDialog(page);
    await connect(page);
    await page.getByRole('button', { name: 'Still' }).click();
    await page.getByRole('list', { name: 'Inhalt des Ordners' }).getByText('Brief.pdf').click();
    const tab = page.getByRole('tab', { name: 'Brief.pdf' });
    await tab.waitFor();
    await changeAuthor(page, 'Ada');

    server.silent = true;
    await page.keyboard.press('Control+s');
    // Waits until the save is under way, so that the download and the next change really happen
    // while it hangs.
    await page.getByText('Brief.pdf wird auf dem Server gespeichert').waitFor();
    const download = page.waitForEvent('download');
    await page.getByRole('toolbar').getByRole('button', { name: 'Speichern' }).click();
    await page.getByRole('menuitem', { name: 'Herunterladen' }).click();
    expect(await authorOf(await (await download).path())).toBe('Ada');
    // Changed once more during the hanging save, so at the end the server has to hold Grace, not
    // the Ada of the first attempt.
    await changeAuthor(page, 'Grace');

    const question = page.getByRole('dialog', { name: 'Änderungen an „Brief.pdf“ speichern?' });
    await page.getByTitle('Brief.pdf schließen').click();
    await question.getByRole('button', { name: 'Speichern' }).click();
    await question.waitFor({ state: 'detached' });
    // Choosing to save made the question go away, but the tab is still there, as nothing has
    // arrived. Closing it again therefore has to ask again, and Escape keeps the document.
    await page.getByTitle('Brief.pdf schließen').click();
    await question.waitFor();
    await page.keyboard.press('Escape');

    server.silent = false;
    await page.waitForTimeout(1500);
    await page.reload();
    await tab.waitFor();
    // No login and no choice of folder comes between the reload and this save: the restored
    // document must still know its place on the server.
    await save(page);
    expect(await authorOf(file)).toBe('Grace');

    // Once the file is written, silence changes nothing about it.
    await page.route(`${new URL(server.address).origin}/**`, (route) =>
      route.request().method() === 'UNLOCK' ? undefined : route.continue(),
    );
    // From here on requests to unlock the file are neither answered nor passed on, while others go
    // through. The save has to count as done all the same.
    await changeAuthor(page, 'Hedy');
    await save(page);
    expect(await authorOf(file)).toBe('Hedy');
  },
);

test.skipIf(!hasApache)(`the login is kept sealed until the person signs out${needsApache}`, async () => {
  const { page } = await openProgram();
  await openDialog(page);
  // The form has to survive the refusal, because the next call fills it in again with the right
  // password.
  await connect(page, 'falsch');
  await page.getByRole('alert').getByText('Benutzername oder Passwort stimmen nicht.').waitFor();
  await connect(page);
  await page.getByText(`Angemeldet als ${LOGIN.user}.`).waitFor();

  await page.reload();
  await openDialog(page);
  await page.getByText(`Angemeldet als ${LOGIN.user}.`).waitFor();
  // Reads the program's database directly, since the page shows only that somebody is signed in,
  // not how the login is stored.
  const stored = await page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('parvela');
      request.onsuccess = () => resolve(request.result);
    });
    const get = (key: string) =>
      new Promise<Record<string, unknown> | undefined>((resolve) => {
        const request = database.transaction('values').objectStore('values').get(key);
        request.onsuccess = () => resolve(request.result);
      });
    // IndexedDB can hold a `CryptoKey` as an object. If it isn't extractable, scripts can use it
    // but can't export its bytes.
    const key = (await get('schluessel')) as unknown as CryptoKey;
    return { cloud: JSON.stringify(await get('cloud')), extractable: key.extractable };
  });
  expect(stored.cloud).toContain(LOGIN.user);
  expect(stored.cloud).not.toContain(LOGIN.password);
  expect(stored.extractable).toBe(false);

  await page.getByRole('button', { name: 'Abmelden' }).click();
  await page.getByLabel('App-Passwort').waitFor();
  // The form alone could come from the state of the page. After a reload it shows that the stored
  // login is gone as well.
  await page.reload();
  await openDialog(page);
  await page.getByLabel('App-Passwort').waitFor();
});
