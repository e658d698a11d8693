/** `npm run desktop`: builds the desktop program and starts it. Arguments after `--` go to the program. */

import { spawn, spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { buildDesktop, DESKTOP_FOLDER } from './desktop-build.mjs';

const require = createRequire(import.meta.url);

function installedElectron() {
  try {
    return require('electron');
  } catch {
    return null;
  }
}

/** Electron's package may have come without the program itself. Its own installer fetches that and checks it. */
function findElectron() {
  const found = installedElectron();
  if (found) return found;
  console.log('Electron fehlt und wird heruntergeladen …');
  const installer = join(dirname(require.resolve('electron/package.json')), 'install.js');
  spawnSync(process.execPath, [installer], { stdio: 'ignore' });
  return installedElectron();
}

const electron = findElectron();
if (!electron) {
  console.error('Das Desktop-Programm kann hier nicht starten, weil sich Electron nicht herunterladen ließ.');
  process.exit(1);
}
await buildDesktop();
const program = spawn(electron, [DESKTOP_FOLDER, ...process.argv.slice(2)], { stdio: 'inherit' });
program.on('exit', (code) => process.exit(code ?? 1));
