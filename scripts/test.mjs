/** `npm test`: finds or installs Chromium, builds the program and runs every test. Further arguments go to Vitest. */

import { spawnSync } from 'node:child_process';
import { ensureChromium } from './chromium.mjs';

process.env.PARVELA_CHROMIUM = await ensureChromium();
const run = (command, args) => spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' });

const build = run('npx', ['vite', 'build', '--logLevel', 'warn']);
if (build.status !== 0) process.exit(build.status ?? 1);
const tests = run('npx', ['vitest', 'run', ...process.argv.slice(2)]);
process.exit(tests.status ?? 1);
