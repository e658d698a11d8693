/** `npm run bench`: how long people wait, beside the same work with the bare libraries. */

import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { firstScreenScript } from '../first-screen.mjs';
import { openProgramPages } from '../program-page.mjs';

const FEWEST_RUNS = 5;
const LONG_RUNS = 3;
const MOST_RUNS = 25;
/** The middle value stands still when three more runs move it by less than this. */
const STILL = 0.02;
const TIME_LIMIT = 30_000;

/**
 * Sorts a copy, so the caller's list keeps the order of its runs. Of 4, 1, 3 it gives 3, of 4, 1,
 * 3, 2 it gives 2.5, and of an empty list NaN.
 */
function middle(values) {
  const sorted = [...values].sort((a, b) => a - b);
  const half = sorted.length >> 1;
  return sorted.length % 2 ? sorted[half] : (sorted[half - 1] + sorted[half]) / 2;
}

function standsStill(values) {
  // Eight runs at least, so that five are left when the last three are taken away.
  if (values.length < FEWEST_RUNS + 3) return false;
  const now = middle(values);
  // Compares with the middle as it was one, two and three runs ago. At 100 ms, each of these has
  // to lie less than 2 ms away.
  return [1, 2, 3].every((back) => Math.abs(middle(values.slice(0, -back)) - now) < STILL * now);
}

/** Both sides take turns, so that whatever else the machine does slows both alike. */
async function measure(program, index) {
  const sides = { here: [], bare: [] };
  const pages = {};
  let isLong = false;
  for (const side of Object.keys(sides)) {
    pages[side] = await program.openPage();
    await pages[side].waitForFunction(() => 'prepareSide' in window);
    // What evaluate gets runs in the page and sees nothing of this scope, so the values travel as
    // arguments.
    await pages[side].evaluate(([number, name]) => window.prepareSide(number, name), [index, side]);
    isLong = await pages[side].evaluate((number) => window.isLong(number), index);
    // The first run also pays for compiling the code.
    if (!isLong) await pages[side].evaluate(() => window.runSide());
  }
  const end = Date.now() + TIME_LIMIT;
  const most = isLong ? LONG_RUNS : MOST_RUNS;
  // Short measurements take five runs even past the time limit, then go on until the limit, 25
  // runs or two steady middles. Long ones stop after three, whatever the time, since three is
  // below the five that the limit waits for.
  while (sides.here.length < most && (sides.here.length < FEWEST_RUNS || Date.now() < end)) {
    for (const side of Object.keys(sides)) sides[side].push(await pages[side].evaluate(() => window.runSide()));
    if (standsStill(sides.here) && standsStill(sides.bare)) break;
  }
  for (const page of Object.values(pages)) await page.context().close();
  return { here: middle(sides.here), bare: middle(sides.bare) };
}

/** The same against another program, which gets the files from the disk. Undefined where it is missing. */
async function measurePeer(program, index, [command, ...words]) {
  // The error is set when the command can't be started at all; a command that starts and then
  // fails leaves it unset.
  if (spawnSync(command, ['--version']).error) return undefined;
  const folder = mkdtempSync(join(tmpdir(), 'parvela-bench-'));
  const page = await program.openPage();
  await page.waitForFunction(() => 'preparePeer' in window);
  // The page hands over its files as base64 text, which is decoded while writing.
  const files = (await page.evaluate((number) => window.preparePeer(number), index)).map((file, number) => {
    const path = join(folder, `${number}.pdf`);
    writeFileSync(path, file, 'base64');
    return path;
  });
  // IN has to be a word of its own and becomes one argument for each file, while OUT is also
  // replaced inside a longer word. With two files, IN OUT turns into the paths of 0.pdf, 1.pdf and
  // out.pdf.
  const args = words.flatMap((word) => (word === 'IN' ? files : word.replace('OUT', join(folder, 'out.pdf'))));
  const runPeer = () => {
    const start = performance.now();
    // Waits until the process has ended, so its start counts as well.
    const { status, stderr } = spawnSync(command, args, { encoding: 'utf8' });
    if (status !== 0) throw new Error(`${command}: ${stderr}`);
    return performance.now() - start;
  };
  const [here, bare] = [[], []];
  // Not counted, as this run also pays for compiling.
  await page.evaluate(() => window.runSide());
  while (here.length < FEWEST_RUNS) {
    here.push(await page.evaluate(() => window.runSide()));
    bare.push(runPeer());
  }
  await page.context().close();
  rmSync(folder, { recursive: true });
  return { here: middle(here), bare: middle(bare) };
}

/** Between the keys of a brisk typist. */
const KEY_PAUSE = 120;

/** Counts every task of the window: the key's events, style, layout, paint, and whatever is saved meanwhile. */
async function keyPresser(page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const clocks = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    // The browser gives seconds that add up from the start, hence the factor and, below, the
    // difference of two readings.
    return ['TaskDuration', 'ThreadTime'].map((clock) => metrics.find(({ name }) => name === clock).value * 1000);
  };
  return async (key) => {
    const before = await clocks();
    await page.keyboard.press(key);
    // The pause belongs to the measurement: work that the key sets off later still falls between
    // the two readings.
    await new Promise((done) => setTimeout(done, KEY_PAUSE));
    const [busy, processor] = (await clocks()).map((time, index) => time - before[index]);
    return { busy, processor };
  };
}

const program = await openProgramPages('scripts/bench/page.html');
const listing = await program.openPage();
await listing.waitForFunction(() => 'measurementNames' in window);
const names = await listing.evaluate(() => window.measurementNames);
const peers = await listing.evaluate(() => window.peers);
const figures = await listing.evaluate(() => window.figureNames);
await listing.context().close();

/**
 * The first argument picks the measurements whose names contain it, in capitals or not.
 */
const wanted = process.argv[2]?.toLowerCase() ?? '';
const width = Math.max(...[...names, ...peers.map(({ name }) => name)].map((name) => name.length));
const row = (...cells) => console.log(cells[0].padEnd(width), ...cells.slice(1).map((cell) => cell.padStart(12)));
/**
 * Above 1 the program is slower than its counterpart: 300 ms beside 200 ms shows 1.50 x.
 */
const showTimes = (name, here, bare) =>
  row(name, `${here.toFixed(0)} ms`, `${bare.toFixed(0)} ms`, `${(here / bare).toFixed(2)} x`);
row('', 'here', 'bare', 'ratio');
// The index is the place in the full list, which the page looks up, so skipped names must still
// count.
for (const [index, name] of names.entries()) {
  if (!name.toLowerCase().includes(wanted)) continue;
  const { here, bare } = await measure(program, index);
  showTimes(name, here, bare);
}
for (const [index, { name, command }] of peers.entries()) {
  if (!name.toLowerCase().includes(wanted)) continue;
  const times = await measurePeer(program, index, command);
  if (times) showTimes(name, times.here, times.bare);
  else row(name, `skipped: ${command[0]} is missing`);
}
for (const [index, name] of figures.entries()) {
  if (!name.toLowerCase().includes(wanted)) continue;
  const page = await program.openPage();
  // Both functions run here in Node but are called from the page, so they have to be there before
  // takeFigure starts.
  await page.exposeFunction('browserMemory', program.memory);
  await page.exposeFunction('pressKey', await keyPresser(page));
  await page.waitForFunction(() => 'takeFigure' in window);
  console.log(`\n${name}: ${await page.evaluate((number) => window.takeFigure(number), index)}`);
  await page.context().close();
}
await program.close();

// A run narrowed by an argument leaves out this build.
if (!wanted) {
  await build({ logLevel: 'warn' });
  console.log(`\nThe first screen loads ${Math.round(firstScreenScript('dist') / 1000)} kB of compressed script.`);
}
