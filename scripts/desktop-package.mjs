/**
 * `npm run package`: builds installers into `release`, for every system this machine can build them for. Arguments
 * after `--` go to the installer's builder instead, for example `-- --linux deb`.
 */

import { spawnSync } from 'node:child_process';
import { buildDesktop } from './desktop-build.mjs';

const hasWine = () => spawnSync('wine', ['--version']).status === 0;

/** Only a Mac can sign and pack programs for macOS; the installer for Windows needs Windows, a Mac or Wine. */
function possibleSystems() {
  if (process.platform === 'darwin') return ['--mac', '--win', '--linux'];
  if (process.platform === 'win32') return ['--win'];
  return hasWine() ? ['--linux', '--win'] : ['--linux'];
}

const given = process.argv.slice(2);
const systems = given.length > 0 ? given : possibleSystems();
await buildDesktop();
const { status } = spawnSync(
  'npx',
  ['electron-builder', '--config', 'electron-builder.mjs', '--publish', 'never', ...systems],
  {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  },
);
if (status !== 0) {
  console.error('Die Installationsdateien ließen sich nicht bauen; der Grund steht darüber.');
  process.exit(1);
}
for (const [option, name, where] of [
  ['--win', 'Windows', 'unter Windows, auf einem Mac oder mit Wine'],
  ['--mac', 'macOS', 'auf einem Mac'],
]) {
  if (given.length === 0 && !systems.includes(option)) console.log(`Für ${name} entstehen sie nur ${where}.`);
}
