/** Builds a page that uses the program's own code and opens it in headless Chromium, for the sweep and the bench. */

import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { ensureChromium } from './chromium.mjs';
import { serveDist } from './serve.mjs';

/** `html` is a path from the project's folder. `openPage` may be called several times; each page has its own process. */
export async function openProgramPages(html) {
  const folder = mkdtempSync(join(tmpdir(), 'parvela-page-'));
  // In a process of its own: the memory that building leaves behind would be copied for every judge that is started.
  execFileSync(process.execPath, ['scripts/build-page.mjs', html, folder], { stdio: 'inherit' });
  const { server, address } = await serveDist(0, folder);
  const browser = await chromium.launch({
    executablePath: await ensureChromium(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  return {
    async openPage() {
      const context = await browser.newContext();
      // A busy machine may take its time; nothing here waits for what will never come.
      context.setDefaultTimeout(300_000);
      const page = await context.newPage();
      await page.goto(`${address}/${html}`);
      return page;
    },
    /** Bytes that the browser's processes hold. */
    async memory() {
      const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
      const sizes = execFileSync('ps', ['-o', 'rss=', '-p', processInfo.map(({ id }) => id).join()], {
        encoding: 'utf8',
      });
      return sizes.split('\n').reduce((sum, kilobytes) => sum + Number(kilobytes) * 1024, 0);
    },
    async close() {
      await browser.close();
      server.closeAllConnections();
      server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
