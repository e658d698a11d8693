/** Opens the running program in Chromium for a walk. One browser serves all walks of a file. */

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

export interface Program {
  context: BrowserContext;
  page: Page;
  /** Messages of the console that are errors, and failures nobody caught. A walk expects this to stay empty. */
  errors: string[];
}

/** A fresh browser profile with the program's start page. */
export async function openProgram(options: BrowserContextOptions = {}, path = '/'): Promise<Program> {
  const context = await (await launchBrowser()).newContext({
    locale: 'de-DE',
    viewport: { width: 1440, height: 900 },
    ...options,
  });
  const page = await context.newPage();
  const errors: string[] = [];
  page.on('console', (message) => {
    if (message.type() === 'error') errors.push(message.text());
  });
  page.on('pageerror', (error) => errors.push(String(error)));
  await page.goto(new URL(path, inject('address')).href);
  return { context, page, errors };
}
