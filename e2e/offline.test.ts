/** The program without a net, and the change to a new version. Both need a server of their own, to stop it or to change its files. */

import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { firstScreenScript } from '../scripts/first-screen.mjs';
import { serveDist } from '../scripts/serve.mjs';
import { closeBrowser, makePdf, openFiles, openProgram } from './program.ts';

const folder = mkdtempSync(join(tmpdir(), 'parvela-offline-'));
let served: Awaited<ReturnType<typeof serveDist>>;

function stopServer() {
  served.server.closeAllConnections();
  served.server.close();
}

beforeAll(async () => {
  cpSync('dist', folder, { recursive: true });
  served = await serveDist(0, folder);
});

afterAll(async () => {
  await closeBrowser();
  stopServer();
  rmSync(folder, { recursive: true, force: true });
});

test('the first screen needs less than 170 kB of compressed script', () => {
  const size = firstScreenScript(folder);
  expect(size).toBeGreaterThan(10_000);
  expect(size).toBeLessThan(170_000);
});

test('a new version waits until the person takes it; after the first visit all works without a server', async () => {
  const { page } = await openProgram({ serviceWorkers: 'allow' }, served.address);
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.reload();
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);

  const worker = join(folder, 'sw.js');
  writeFileSync(worker, readFileSync(worker, 'utf8').replace('"version":"', '"version":"new-'));
  await page.evaluate(async () => (await navigator.serviceWorker.getRegistration())?.update());
  await page.getByText('Eine neue Version von Parvela ist da.').waitFor();
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Neu laden' }).click();
  await reloaded;
  expect(await page.evaluate(() => caches.keys())).toContainEqual(expect.stringContaining('parvela-new-'));

  stopServer();
  await page.reload();
  await openFiles(page, await makePdf('Ohne Netz.pdf'));
  expect(await page.title()).toBe('Ohne Netz.pdf · Parvela');
});
