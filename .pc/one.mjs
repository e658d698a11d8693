/*
 * Tries the edit step on the sample PDFs named on the command line, each in a browser page of its
 * own. The page's window.sweepFile does the work; its result and time are printed, and the
 * pictures it left in window.__shots are saved under /tmp/pc.
 */
import { writeFileSync, mkdirSync } from 'node:fs';
import { openProgramPages } from '../scripts/program-page.mjs';
const names = process.argv.slice(2);
const program = await openProgramPages('.pc/page.html');
mkdirSync('/tmp/pc', { recursive: true });
for (const name of names) {
  const page = await program.openPage();
  page.on('console', (m) => console.log('  log', m.text().slice(0, 500)));
  // Must stand before sweepFile is called, which fetches this address.
  await page.route('**/sweep-file/*', (route) => route.fulfill({ path: `/work/shared/samples/pdf/${name}` }));
  await page.waitForFunction(() => 'sweepFile' in window);
  const t = Date.now();
  // A file that hangs yields "LATE" after 30 seconds, and the loop goes on.
  const result = await Promise.race([
    page.evaluate(([n, u]) => window.sweepFile(n, u), [name, '/sweep-file/0']).catch((e) => e.message),
    new Promise((done) => setTimeout(() => done('LATE'), 30000)),
  ]);
  console.log(name, JSON.stringify(result), Date.now() - t, 'ms');
  const shots = await Promise.race([page.evaluate(() => window.__shots ?? {}), new Promise((d) => setTimeout(() => d({}), 2000))]);
  // What follows the comma of a data URL is the picture in base64.
  for (const [key, url] of Object.entries(shots)) writeFileSync(`/tmp/pc/${name}-${key}.png`, Buffer.from(url.split(',')[1], 'base64'));
  await Promise.race([page.context().close(), new Promise((d) => setTimeout(d, 2000))]);
}
await Promise.race([program.close(), new Promise((d) => setTimeout(d, 3000))]);
// Timers that lost their race would otherwise keep the process running.
process.exit(0);
