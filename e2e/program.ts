/** Opens the running program in Chromium for a walk. One browser serves all walks of a file. */

import { PDFDocument } from '@cantoo/pdf-lib';
import { type Browser, type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { inject } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';

let browser: Promise<Browser> | null = null;

export async function launchBrowser(): Promise<Browser> {
  browser ??= findChromium().then((executablePath) => chromium.launch({ executablePath: executablePath ?? undefined }));
  return browser;
}

export async function closeBrowser(): Promise<void> {
  await (await browser)?.close();
  browser = null;
}

/** A file on the disk, or one made in the walk. */
export type WalkFile = string | { name: string; mimeType: string; buffer: Buffer };

export interface Program {
  context: BrowserContext;
  page: Page;
  /** Messages of the console that are errors, and failures nobody caught. A walk expects this to stay empty. */
  errors: string[];
}

/** Without the platform's own pickers, which a walk can't reach, the program asks with inputs and downloads. */
export async function withoutPickers(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    for (const picker of ['showOpenFilePicker', 'showSaveFilePicker', 'showDirectoryPicker']) {
      Reflect.deleteProperty(window, picker);
    }
  });
}

/** A fresh browser profile with the program's start page, or another address. */
export async function openProgram(options: BrowserContextOptions = {}, path = '/'): Promise<Program> {
  const context = await (await launchBrowser()).newContext({
    locale: 'de-DE',
    viewport: { width: 1440, height: 900 },
    // It would fetch the whole program anew for every walk.
    serviceWorkers: 'block',
    ...options,
  });
  await withoutPickers(context);
  const page = await context.newPage();
  const errors: string[] = [];
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text());
  });
  page.on('pageerror', (error) => errors.push(String(error)));
  await page.goto(new URL(path, inject('address')).href);
  return { context, page, errors };
}

/** A PDF whose pages carry their document's name and their number. */
export async function makePdf(name: string, pages = 1): Promise<WalkFile> {
  const doc = await PDFDocument.create();
  for (let page = 1; page <= pages; page++)
    doc.addPage([595, 842]).drawText(`${name}, Seite ${page}`, { x: 60, y: 760 });
  return { name, mimeType: 'application/pdf', buffer: Buffer.from(await doc.save()) };
}

/** Answers the next file question with these files, after `ask` has led to it. */
export async function chooseFiles(
  page: Page,
  files: WalkFile | WalkFile[],
  ask: () => Promise<unknown>,
): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), ask()]);
  await chooser.setFiles(files as string[]);
}

/** Opens files from the top bar and waits until the last one's first page is drawn. */
export async function openFiles(page: Page, ...files: WalkFile[]): Promise<void> {
  const tabs = page.getByRole('tab');
  const expected = (await tabs.count()) + files.length;
  await chooseFiles(page, files, () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click());
  await tabs.nth(expected - 1).waitFor();
  await page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();
}
