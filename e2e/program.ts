/** Opens the running program in Chromium for a walk. One browser serves all walks of a file. */

import { readFile } from 'node:fs/promises';
import { PDFDocument } from '@cantoo/pdf-lib';
import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  chromium,
  type Locator,
  type Page,
} from 'playwright-core';
import { inject } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';

let browser: Promise<Browser> | null = null;

export async function launchBrowser(): Promise<Browser> {
  browser ??= findChromium().then((executablePath) =>
    chromium.launch({ executablePath: executablePath ?? undefined, timeout: 120_000 }),
  );
  return browser;
}

export async function closeBrowser(): Promise<void> {
  await (await browser)?.close();
  browser = null;
}

export interface MadeFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

/** A file on the disk, or one made in the walk. */
export type WalkFile = string | MadeFile;

export function asFile(
  name: string,
  content: Uint8Array | string,
  mimeType = name.endsWith('.pdf') ? 'application/pdf' : '',
): MadeFile {
  return { name, mimeType, buffer: Buffer.from(content) };
}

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
  // A slow machine may need longer than the usual half a minute for one step, such as a signature.
  context.setDefaultTimeout(120_000);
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
export async function makePdf(name: string, pages = 1): Promise<MadeFile> {
  const doc = await PDFDocument.create();
  for (let page = 1; page <= pages; page++)
    doc.addPage([595, 842]).drawText(`${name}, Seite ${page}`, { x: 60, y: 760 });
  return asFile(name, await doc.save(), 'application/pdf');
}

/** A page to be photographed, in a typeface of the program's own, so that every machine draws the same letters. */
export async function openSheet(content: string, viewport = { width: 800, height: 600 }): Promise<Page> {
  const font = await readFile(
    new URL('../data/fonts/liberation/LiberationSans-Regular.ttf', import.meta.url),
    'base64',
  );
  const page = await (await launchBrowser()).newPage({ viewport });
  const face = `@font-face{font-family:Sheet;src:url(data:font/ttf;base64,${font})}body{font-family:Sheet}`;
  await page.setContent(`<style>${face}</style>${content}`);
  await page.evaluate(() => document.fonts.ready);
  return page;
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
  const last = tabs.nth(expected - 1);
  // Of several files the first is shown until all are there.
  await (files.length > 1 ? last.and(page.getByRole('tab', { selected: true })) : last).waitFor();
  await page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();
}

export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true });

export const press = (within: Page | Locator, name: string | RegExp) => button(within, name).click();

/** Chooses a tool from the list beside the document, leaving the open one first. Gives its panel, if it has one. */
export async function openTool(page: Page, name: string): Promise<Locator> {
  const list = page.getByRole('region', { name: 'Werkzeuge', exact: true });
  const back = button(page, 'Zurück zu den Werkzeugen');
  await list.or(back).first().waitFor();
  if (!(await list.isVisible())) await back.click();
  // Once used, a tool stands in two lists.
  await button(list, new RegExp(`^${name}`))
    .first()
    .click();
  return page.getByRole('region', { name, exact: true });
}

/** The file that `ask` leads to; without it, the document as it is saved. */
export async function downloaded(
  page: Page,
  ask: () => Promise<unknown> = () => page.keyboard.press('Control+s'),
): Promise<MadeFile> {
  const [download] = await Promise.all([page.waitForEvent('download'), ask()]);
  return asFile(download.suggestedFilename(), await readFile(await download.path()));
}

export const savedBytes = async (page: Page) => new Uint8Array((await downloaded(page)).buffer);

/** A browser without windows can't print the file itself. */
export const withoutPaper = (page: Page) =>
  page.evaluate(() => {
    const { set } = Object.getOwnPropertyDescriptor(HTMLIFrameElement.prototype, 'src')!;
    Object.defineProperty(HTMLIFrameElement.prototype, 'src', {
      set() {
        this.addEventListener('load', () => this.setAttribute('data-printed', ''));
        set!.call(this, 'about:blank');
      },
    });
  });

/** While the frame is printing, it has the keys, as the dialog has them that people see. */
export const printed = (page: Page) => page.locator('iframe[data-printed]').first().waitFor({ state: 'attached' });
