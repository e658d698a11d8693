/**
 * `npm run sweep -- FOLDER`: takes every file of a folder through the program and lists what broke.
 * `--step WORDS` and `--file WORDS` keep those whose name holds them, `--quick` gives heavy steps only their share of
 * the files, `--all` also lists what was refused or left aside, with the reason.
 */

import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { answerJudgeRequest, missingJudges } from '../judges/programs.mjs';
import { openProgramPages } from '../program-page.mjs';
import { summarise } from './summary.mjs';

const STEP_TIMEOUT = 180_000;

const { values: options, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    step: { type: 'string', default: '' },
    file: { type: 'string', default: '' },
    quick: { type: 'boolean' },
    all: { type: 'boolean' },
  },
});
const folder = resolve(positionals[0] ?? '../shared/samples');
const sizeOf = (path) => statSync(join(folder, path)).size;
const paths = readdirSync(folder, { recursive: true })
  .map((name) => String(name).replaceAll('\\', '/'))
  .filter((path) => path.includes(options.file) && statSync(join(folder, path)).isFile())
  // The biggest first, so that the last pages don't wait for one of them.
  .sort((a, b) => sizeOf(b) - sizeOf(a));

/** Rows by the names in the first line; lines that begin with # are comments. */
function readTable(path) {
  if (!existsSync(path)) return [];
  const lines = readFileSync(path, 'utf8').split(/\r?\n/);
  const [head, ...rows] = lines.filter((line) => line && !line.startsWith('#')).map((line) => line.split('\t'));
  return rows.map((cells) => Object.fromEntries(head.map((column, index) => [column, cells[index] ?? ''])));
}

const expectedOf = (path) =>
  readTable(join(folder, dirname(path), 'expectations.tsv')).find(({ file }) => file === basename(path));

/** By its name alone, so that a file stays in or out whatever else the folder holds. */
function isInShare(path, { name, share = 1 }) {
  return (
    createHash('sha1')
      .update(`${name}/${basename(path)}`)
      .digest()
      .readUInt16BE() <
    share * 2 ** 16
  );
}

const program = await openProgramPages('scripts/sweep/page.html');

async function openPage() {
  const page = await program.openPage();
  await page.route('**/sweep-file?*', (route) => {
    const path = join(folder, decodeURIComponent(new URL(route.request().url()).search.slice(1)));
    return route.fulfill(existsSync(path) ? { path } : { status: 404 });
  });
  await page.exposeFunction('askJudge', answerJudgeRequest);
  await page.waitForFunction(() => 'startSweep' in window);
  const steps = await page.evaluate((missing) => window.startSweep(missing), missingJudges());
  return { page, steps: steps.filter(({ name }) => name.includes(options.step)) };
}

/** `lost` says that the page hangs or has crashed. */
async function runStep(page, step, path) {
  const run = page.evaluate((args) => window.sweepFile(...args), [step.name, path, expectedOf(path)]);
  const lost = (detail) => ({ outcome: 'broken', detail, lost: true });
  let timer;
  const late = new Promise((done) => {
    timer = setTimeout(() => done(lost('no answer in time')), STEP_TIMEOUT);
  });
  const result = await Promise.race([run.catch((error) => lost(error.message.split('\n')[0])), late]);
  clearTimeout(timer);
  return result;
}

const queue = [...paths];
const results = [];

async function work() {
  let { page, steps } = await openPage();
  for (let path = queue.shift(); path !== undefined; path = queue.shift()) {
    for (const step of steps.filter(({ endings }) => endings.includes(extname(path).slice(1).toLowerCase()))) {
      const start = performance.now();
      const result =
        options.quick && !isInShare(path, step) ? { outcome: 'not tried' } : await runStep(page, step, path);
      results.push({ path, step: step.name, milliseconds: performance.now() - start, ...result });
      if (!result.lost) continue;
      await page.context().close();
      ({ page } = await openPage());
    }
  }
}

const pages = Math.max(1, Math.min(Number(process.env.PARVELA_JOBS) || availableParallelism(), 8, paths.length));
await Promise.all(Array.from({ length: pages }, work));
await program.close();

const exceptions = readTable(new URL('known-exceptions.tsv', import.meta.url));
const { lines, failed } = summarise(results, exceptions, options.all);
console.log(lines.join('\n'));
process.exitCode = failed ? 1 : 0;
