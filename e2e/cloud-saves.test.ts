/** Two windows save the same files to a real server over a bad line. Whatever was reported as saved is there afterwards. */

import { readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openProgramPages } from '../scripts/program-page.mjs';
import type { Save, savingWindow } from '../src/workspace/cloud/fixtures/saving-window.ts';
import { hasApache, LOGIN, needsApache, startWebDav, type WebDavServer } from './webdav-server.ts';

declare const window: { savingWindow: typeof savingWindow };

const FILES = 12;
const SAVES = 3;

let server: WebDavServer;
let core: Awaited<ReturnType<typeof openProgramPages>>;
beforeAll(async () => {
  if (hasApache) [server, core] = await Promise.all([startWebDav(7), openProgramPages('e2e/cloud-saves.html')]);
}, 60_000);
afterAll(() => Promise.all([server?.close(), core?.close()]));

/** All of the same length, and often at the same moment. */
const contentsOf = (file: number, window: number) =>
  Array.from({ length: SAVES }, (_, turn) => ({
    text: `${file} ${'AB'[window]}${turn}   `,
    after: ((file * 7 + window * 3 + turn * 5) % 4) * 15,
  }));

/** Gives how many saves were reported as done, and whose work is gone. */
async function saveFromAllWindows(windows: Page[], file: number): Promise<{ saved: number; lost: string[] }> {
  const path = `/Akte ${file} 100%.pdf`;
  const onDisk = join(server.folder, path);
  writeFileSync(onDisk, `${file} before`);
  // Apache trusts no version that is younger than a second.
  utimesSync(onDisk, 1e9, 1e9);
  const connection = { url: server.address, ...LOGIN };
  await Promise.all(
    windows.map((page) =>
      page.evaluate(([login, name]) => window.savingWindow.open(login, name), [connection, path] as const),
    ),
  );
  const changedByOthers = file % 3 === 0 ? `${file} others` : null;
  if (changedByOthers) writeFileSync(onDisk, changedByOthers);
  const outcomes: Save[][] = await Promise.all(
    windows.map((page, index) =>
      page.evaluate(([name, texts]) => window.savingWindow.save(name, texts), [path, contentsOf(file, index)] as const),
    ),
  );

  const names = readdirSync(server.folder).filter((name) => name.startsWith(`Akte ${file} `));
  const found = new Map(names.map((name) => [`/${name}`, readFileSync(join(server.folder, name), 'utf8')]));
  const lost = changedByOthers && found.get(path) !== changedByOthers ? [changedByOthers] : [];
  for (const saves of outcomes) {
    const last = saves.findLastIndex(({ saved }) => saved);
    if (last < 0) continue;
    // A later save may have arrived although its answer didn't; it replaced only its own window's work.
    const own = saves.slice(last).map(({ content }) => content);
    if (!own.includes(found.get(saves[last].path) ?? '')) lost.push(own[0]);
  }
  return { saved: outcomes.flat().filter(({ saved }) => saved).length, lost };
}

test.skipIf(!hasApache)(
  `two windows and a bad line overwrite nobody’s work${needsApache}`,
  { timeout: 240_000 },
  async () => {
    const windows = await Promise.all([core.openPage(), core.openPage()]);
    server.badLine = 0.15;
    const results = await Promise.all(Array.from({ length: FILES }, (_, file) => saveFromAllWindows(windows, file)));
    expect(results.flatMap(({ lost }) => lost)).toEqual([]);
    // The line was bad, not dead.
    expect(results.reduce((sum, { saved }) => sum + saved, 0)).toBeGreaterThan(FILES * SAVES);
    expect(server.log.filter((entry) => entry.endsWith('cut')).length).toBeGreaterThan(FILES);
  },
);
