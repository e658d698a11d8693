import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { serveDist } from '../scripts/serve.mjs';
import type { Program } from '../src/workspace/documents/fixtures/window-program.ts';
import { closeBrowser, launchBrowser } from './program.ts';

const LANES = 5;
const KILLS_PER_LANE = 20;

let folder: string;
let served: Awaited<ReturnType<typeof serveDist>>;

/** The program's core without its interface, in a page of its own. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'parvela-core-'));
  const input = 'src/workspace/documents/fixtures/window-program.ts';
  const options = { outDir: folder, emptyOutDir: false, copyPublicDir: false, rolldownOptions: { input } };
  const built = await build({ logLevel: 'error', build: options });
  if (!('output' in built)) throw new Error('The build gave no files.');
  const entry = built.output.find((file) => file.type === 'chunk' && file.isEntry)!;
  const start = 'globalThis.ready = (program) => parent.opened?.(program, globalThis);';
  const page = `<!doctype html><script>${start}</script><script type="module" src="/${entry.fileName}"></script>`;
  await writeFile(join(folder, 'index.html'), page);
  served = await serveDist(0, folder);
}, 60_000);

afterAll(async () => {
  await closeBrowser();
  served?.server.closeAllConnections();
  served?.server.close();
  await rm(folder, { recursive: true, force: true });
});

interface Outcome {
  /** Pages of the document after each start, and how many of them had been kept before the kill. */
  found: number[][];
  committed: number[];
}

/**
 * Runs in the browser. Every edit adds a page to the document, so its pages tell which edits are there. The first page
 * lives until its first edit is kept, which tells how long that takes here; the others die at any time up to that.
 */
async function killAgainAndAgain({ seed, kills }: { seed: number; kills: number }): Promise<Outcome> {
  let state = seed;
  const random = () => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
  const openPage = () =>
    new Promise<{ program: Program; kill: () => void }>((resolve) => {
      const frame = document.createElement('iframe');
      const opened = (program: Program, inner: Window) => {
        // A killed page learns nothing of its end.
        for (const type of ['pagehide', 'visibilitychange']) {
          inner.addEventListener(type, (event) => event.stopImmediatePropagation(), true);
        }
        resolve({ program, kill: () => frame.remove() });
      };
      Object.assign(window, { opened });
      frame.src = '/';
      document.body.append(frame);
    });

  const outcome: Outcome = { found: [], committed: [] };
  let committed = 1;
  let editTime = 0;
  for (let kill = 0; kill <= kills; kill++) {
    const { program, kill: killPage } = await openPage();
    await program.restoreSession();
    const docs = () => program.documentStore.getState().docs;
    // A saved document has no record; then the file has to hold everything.
    if (docs().length === 0) await program.openFile('Akte.pdf');
    outcome.found.push(docs().map(({ proxy }) => proxy.numPages));
    outcome.committed.push(committed);
    const [{ id, proxy }] = docs();
    let firstKept: (time: number) => void = () => {};
    const firstEdit = new Promise<number>((resolve) => {
      firstKept = resolve;
    });
    let alive = true;
    const work = async () => {
      for (let pages = proxy.numPages + 1; alive; pages++) {
        const start = performance.now();
        await program.addPage(id);
        await (random() < 0.4 ? program.saveDocument(id) : program.saveSession());
        if (!alive) return;
        committed = pages;
        firstKept(performance.now() - start);
      }
    };
    void work();
    if (kill === 0) editTime = await firstEdit;
    else await new Promise((resolve) => setTimeout(resolve, random() * Math.min(editTime, 300)));
    alive = false;
    killPage();
  }
  return outcome;
}

test('pages killed a hundred times while they save and autosave lose no committed edit', async () => {
  const lanes = Array.from({ length: LANES }, async (_, lane) => {
    // Each lane has a store of its own.
    const context = await (await launchBrowser()).newContext();
    const page = await context.newPage();
    await page.goto(served.address);
    return page.evaluate(killAgainAndAgain, { seed: lane + 1, kills: KILLS_PER_LANE });
  });
  for (const { found, committed } of await Promise.all(lanes)) {
    const lost = found.filter((documents, i) => documents.length !== 1 || documents[0] < committed[i]);
    expect(lost).toEqual([]);
    expect(committed.at(-1)).toBeGreaterThan(1);
  }
}, 180_000);
