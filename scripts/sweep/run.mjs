/** `npm run sweep -- FOLDER`: takes every file of a folder through the program and lists what broke. */

import { readdirSync, statSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join, relative, resolve } from 'node:path';
import { openProgramPages } from '../program-page.mjs';

const FILE_LIMIT = 300_000;

const folder = resolve(process.argv[2] ?? '../shared/samples');
const paths = readdirSync(folder, { recursive: true })
  .map((name) => join(folder, String(name)))
  .filter((path) => statSync(path).isFile())
  // The biggest first, so that the last pages don't wait for one of them.
  .sort((a, b) => statSync(b).size - statSync(a).size);

const program = await openProgramPages('scripts/sweep/page.html');
const results = new Map();

async function openPage() {
  const page = await program.openPage();
  await page.route('**/sweep-file/*', (route) =>
    route.fulfill({ path: paths[Number(route.request().url().split('/').pop())] }),
  );
  await page.waitForFunction(() => 'sweepFile' in window);
  return page;
}

async function runFile(page, index) {
  const run = page.evaluate(([name, url]) => window.sweepFile(name, url), [paths[index], `/sweep-file/${index}`]);
  let timer;
  const late = new Promise((done) => {
    timer = setTimeout(() => done({ outcome: 'broken', step: 'in time', reason: 'no answer' }), FILE_LIMIT);
  });
  const crashed = (error) => ({ outcome: 'broken', step: 'at all', reason: error.message.split('\n')[0] });
  const result = await Promise.race([run.catch(crashed), late]);
  clearTimeout(timer);
  return result;
}

const queue = [...paths.keys()];

async function work() {
  let page = await openPage();
  for (let index = queue.shift(); index !== undefined; index = queue.shift()) {
    const result = await runFile(page, index);
    results.set(index, result);
    if (result.step === 'in time' || result.step === 'at all') {
      await page.context().close();
      page = await openPage();
    }
  }
}

const pages = Math.max(1, Math.min(Number(process.env.PARVELA_JOBS) || availableParallelism(), 8, paths.length));
await Promise.all(Array.from({ length: pages }, work));
await program.close();

const sorted = [...results].map(([index, result]) => ({ name: relative(folder, paths[index]), ...result }));
sorted.sort((a, b) => a.name.localeCompare(b.name));
const withOutcome = (outcome) => sorted.filter((result) => result.outcome === outcome);

const skipped = withOutcome('skipped');
if (skipped.length) console.log(`Not looked at, no step knows their kind: ${skipped.length} files\n`);
const unreadable = withOutcome('unreadable');
if (unreadable.length) console.log('The rendering engine itself can’t open:');
for (const { name, reason } of unreadable) console.log(`  ${name}: ${reason}`);
if (unreadable.length) console.log('');
const broken = withOutcome('broken');
for (const { name, step, reason } of broken) console.log(`BROKEN ${name}, ${step}: ${reason}`);
console.log(`${withOutcome('ok').length} ok, ${broken.length} broken`);
process.exitCode = broken.length ? 1 : 0;
