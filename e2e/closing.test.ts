/** A browser with a lasting profile that is really closed, and really killed. */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterEach, beforeEach, expect, inject, test } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';
import { asFile, openFiles, openTool, press, type WalkFile, withoutPickers } from './program.ts';

/**
 * Made anew for each test, but shared by the browsers started within one test, so what the first
 * stored is there for the next.
 */
let profile: string;
/**
 * Holds the browser started last. `start` replaces it, so a test has to close or kill the one
 * before first.
 */
let context: BrowserContext;

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'parvela-profile-'));
});
afterEach(async () => {
  await context.close();
  // Removing the folder can fail for a moment while the system still holds files in it, so Node
  // may try again up to five times.
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Calling this a second time in a test is the restart: same profile, new browser, new page.
 */
async function start(): Promise<Page> {
  const executablePath = (await findChromium()) ?? undefined;
  context = await chromium.launchPersistentContext(profile, { executablePath, serviceWorkers: 'block' });
  context.setDefaultTimeout(120_000);
  await withoutPickers(context);
  const page = await context.newPage();
  await page.goto(inject('address'));
  return page;
}

/**
 * Ends the browser without a shutdown: its process numbers come over the DevTools protocol, and
 * SIGKILL leaves no process time to run unload handlers or finish a write.
 */
async function kill(): Promise<void> {
  const session = await context.browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  // Waiting begins before the first kill, since the event could otherwise be over before anybody
  // listens.
  const gone = context.waitForEvent('close');
  for (const { id } of processInfo) {
    try {
      process.kill(id, 'SIGKILL');
    } catch {
      // Went with the one before.
    }
  }
  // Chromium doesn't share a profile between two running browsers, so the next `start` has to wait
  // for this one's end.
  await gone;
}

async function form(ballast: number): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  doc.getForm().createTextField('Name').addToPage(doc.addPage(), { x: 60, y: 700, width: 300, height: 24 });
  // The ballast hangs on the page as a resource that nothing draws. It is stored uncompressed, so
  // 9,000,000 bytes really make the file that much larger.
  doc.getPage(0).node.newXObject('Ballast', doc.context.register(doc.context.stream(new Uint8Array(ballast))));
  return asFile('Antrag.pdf', await doc.save());
}

const nameField = (page: Page) => page.locator('.annotationLayer input[name="Name"]');
/**
 * Gives a function rather than a value, because `expect.poll` calls it again until the restored
 * text is there.
 */
const nameIn = (page: Page) => () => nameField(page).inputValue();

test('closing while typed text is not yet kept asks, and starts the writing', async () => {
  const page = await start();
  await openFiles(page, await form(0));
  // Without idle moments nothing is written by itself.
  await page.evaluate(() => Object.assign(window, { requestIdleCallback: () => 0 }));
  await nameField(page).pressSequentially('Anna Mustermann');
  let questions = 0;
  // With a listener of its own, the test has to answer each dialog itself. Dismissing the question
  // means staying on the page.
  page.on('dialog', (dialog) => {
    questions++;
    void dialog.dismiss();
  });
  await expect
    .poll(
      async () => {
        // With `runBeforeUnload` the call doesn't wait for the page to be gone. Hence the poll: a
        // dismissed question leaves the page open, and a second later closing is tried again,
        // until the text is kept and the page goes.
        if (!page.isClosed()) await page.close({ runBeforeUnload: true });
        return page.isClosed();
      },
      { interval: 1000 },
    )
    .toBe(true);
  // Without this, a page that closed at once and silently would pass this far.
  expect(questions).toBeGreaterThan(0);
  await context.close();
  await expect.poll(nameIn(await start())).toBe('Anna Mustermann');
});

test('closing asks about a text box that is still being written', async () => {
  const page = await start();
  await openFiles(page, await form(0));
  await openTool(page, 'Kommentieren');
  await page.getByRole('radio', { name: 'Textfeld', exact: true }).click();
  await page
    .locator('.annotationEditorLayer.freetextEditing')
    .first()
    .click({ position: { x: 90, y: 300 } });
  // The text box is never finished: neither Escape nor a click elsewhere follows, so its text is
  // still in the editor when the page is told to close.
  await page.keyboard.type('Bitte bis Freitag prüfen', { delay: 10 });
  const question = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  await (await question).dismiss();
  await page.getByRole('tab', { name: /ungespeichert/ }).waitFor();
});

test('a killed browser brings back what is typed into a dialog, and what that has just confirmed', async () => {
  let page = await start();
  await openFiles(page, await form(0));
  await openTool(page, 'Formular erstellen');
  await press(page, 'Zahl');
  const { x, y } = (await page.locator('.pdfViewer .page').first().boundingBox())!;
  await page.mouse.move(x + 80, y + 300);
  await page.mouse.down();
  await page.mouse.move(x + 280, y + 330, { steps: 3 });
  await page.mouse.up();
  // A function, because `page` is replaced after the kill and the locator has to belong to the new
  // one.
  const label = () => page.getByRole('dialog').getByLabel('Beschriftung');
  await label().fill('Menge');
  // Runs inside the browser, so it can use nothing from this file's scope.
  const isDraftKept = () =>
    new Promise<boolean>((done) => {
      indexedDB.open('parvela').onsuccess = ({ target }) => {
        const values = (target as IDBOpenDBRequest).result.transaction('values').objectStore('values');
        // A semicolon follows the colon in ASCII, so the range reaches from the first `draft:` key
        // past the last `session:` key. Results come in key order, the draft first; with one entry
        // alone `record` is undefined and the answer is false.
        values.getAll(IDBKeyRange.bound('draft:', 'session;')).onsuccess = (event) => {
          const [draft, record] = (event.target as IDBRequest).result;
          done(!!record && JSON.stringify(draft.texts).includes('Menge'));
        };
      };
    });
  await expect.poll(() => page.evaluate(isDraftKept)).toBe(true);
  await kill();
  page = await start();
  await label().waitFor();
  await expect.poll(() => label().inputValue()).toBe('Menge');
  // A slow device would need seconds for the field.
  await page.evaluate(() => {
    // Wraps the store's `put` to learn when a record with a non-empty `closed` list is committed.
    // The flag waits for the transaction's `complete` event, since a write that was merely
    // requested could still be lost in the kill.
    const { put } = IDBObjectStore.prototype;
    Object.assign(window, { isDraftKept: false });
    IDBObjectStore.prototype.put = function (value, key) {
      if (value.closed?.length) {
        this.transaction.addEventListener('complete', () => Object.assign(window, { isDraftKept: true }));
      }
      return put.call(this, value, key);
    };
  });
  await page.keyboard.press('Enter');
  // Looks every 5 ms, so the kill follows closely on the commit and leaves little time for later
  // writes.
  await page.waitForFunction(() => (window as unknown as { isDraftKept: boolean }).isDraftKept, null, { polling: 5 });
  await kill();
  await (await start()).locator('.annotationLayer input[name="menge"]').waitFor();
});

test.each([0, 9_000_000])('a killed browser brings back what was typed (%d bytes more)', async (ballast) => {
  const page = await start();
  await openFiles(page, await form(ballast));
  await nameField(page).pressSequentially('Anna Mustermann', { delay: 30 });
  // Asking would start the writing, so the walk looks into the device's store itself.
  const isKept = () =>
    new Promise<boolean>((done) => {
      indexedDB.open('parvela').onsuccess = ({ target }) => {
        const values = (target as IDBOpenDBRequest).result.transaction('values').objectStore('values');
        // Of a large document the first state lies whole beside the record, and the record has what came later.
        values.getAll(IDBKeyRange.bound('session:', 'whole;')).onsuccess = async (event) => {
          // In key order `session:` comes before `whole:`. A small document has no second entry,
          // and the empty default lets the same search serve both cases.
          const [record, whole = ''] = (event.target as IDBRequest).result;
          done(!!record && (await new Blob([record.bytes, whole]).text()).includes('Anna Mustermann'));
        };
      };
    });
  await expect.poll(() => page.evaluate(isKept)).toBe(true);
  await kill();
  await expect.poll(nameIn(await start())).toBe('Anna Mustermann');
});
