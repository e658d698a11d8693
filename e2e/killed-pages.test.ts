import { afterAll, beforeAll, expect, test } from 'vitest';
import { openProgramPages } from '../scripts/program-page.mjs';
import type { Program } from '../src/workspace/documents/fixtures/window-program.ts';

const LANES = 5;
const KILLS_PER_LANE = 20;

let core: Awaited<ReturnType<typeof openProgramPages>>;
beforeAll(async () => {
  core = await openProgramPages('e2e/core.html');
}, 60_000);
afterAll(() => core?.close());

interface Outcome {
  /** Pages of the document after each start, how many of them had been kept before the kill, and with the last edit. */
  found: number[][];
  committed: number[];
  attempted: number[];
}

/**
 * Runs in the browser. Every edit adds a page to the document, so its pages tell which edits are there. The first page
 * lives until its first edit is kept, which tells how long that takes here; the others die at any time up to that.
 */
async function killAgainAndAgain({ seed, kills, ballast }: Record<string, number>): Promise<Outcome> {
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
      frame.src = location.href;
      document.body.append(frame);
    });

  const outcome: Outcome = { found: [], committed: [], attempted: [] };
  let committed = 1;
  let attempted = 1;
  let editTime = 0;
  for (let kill = 0; kill <= kills; kill++) {
    const { program, kill: killPage } = await openPage();
    await program.restoreSession();
    const docs = () => program.documentStore.getState().docs;
    // A saved document has no record; then the file has to hold everything.
    if (docs().length === 0) await program.openFile('Akte.pdf', ballast);
    // What was being written comes back after the document.
    for (const { id } of docs()) await program.restoredWritten(id);
    outcome.found.push(docs().map(({ proxy }) => proxy.numPages));
    outcome.committed.push(committed);
    outcome.attempted.push(attempted);
    const [{ id, proxy }] = docs();
    let firstKept: (time: number) => void = () => {};
    const firstEdit = new Promise<number>((resolve) => {
      firstKept = resolve;
    });
    let alive = true;
    const work = async () => {
      for (let pages = proxy.numPages + 1; alive; pages++) {
        const start = performance.now();
        attempted = pages;
        // Some are kept while they are being written, others only with the document.
        await (random() < 0.5 ? program.takeOverPage(id) : program.addPage(id));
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

test('pages killed a hundred times while they save and autosave lose no committed edit and bring none twice', async () => {
  const lanes = Array.from({ length: LANES }, async (_, lane) => {
    // Each has a store of its own.
    const page = await core.openPage();
    return page.evaluate(killAgainAndAgain, {
      seed: lane + 1,
      kills: KILLS_PER_LANE,
      // The device keeps a large file in another way.
      ballast: lane === 0 ? 9_000_000 : 0,
    });
  });
  for (const { found, committed, attempted } of await Promise.all(lanes)) {
    const lost = found.filter((documents, i) => documents.length !== 1 || documents[0] < committed[i]);
    expect(lost).toEqual([]);
    const doubled = found.filter(([pages], i) => pages > attempted[i]);
    expect(doubled).toEqual([]);
    expect(committed.at(-1)).toBeGreaterThan(1);
  }
}, 900_000);
