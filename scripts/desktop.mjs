/** `npm run desktop`: builds the desktop program and starts it. Arguments after `--` go to the program. */

import { spawn, spawnSync } from 'node:child_process';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { buildDesktop, DESKTOP_FOLDER } from './desktop-build.mjs';

const require = createRequire(import.meta.url);

/** Electron's package brings only its installer; the program itself is fetched when it is first needed. */
function findElectron() {
  const installer = join(dirname(require.resolve('electron/package.json')), 'install.js');
  const run = spawnSync(process.execPath, [installer], { encoding: 'utf8' });
  try {
    if (run.status === 0) return require('electron');
  } catch {
    // The installer was told to skip the download.
  }
  return null;
}

const electron = findElectron();
if (!electron) {
  console.error('Das Desktop-Programm kann hier nicht starten, weil sich Electron nicht herunterladen ließ.');
  process.exit(1);
}
await buildDesktop();
const program = spawn(electron, [DESKTOP_FOLDER, ...process.argv.slice(2)], { stdio: 'inherit' });
program.on('exit', (code) => process.exit(code ?? 1));
