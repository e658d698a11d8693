/** Finds the Chromium that tests and measurements drive: a setting, the PATH, Playwright's own; else installs one. */

import { execFileSync, spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'chrome.exe'];

function isExecutable(path) {
  try {
    // accessSync throws when the file is missing or may not be run.
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

async function ownBuild() {
  const { chromium } = await import('playwright-core');
  // The path is where Playwright's browser would lie, even if it was never installed.
  const path = chromium.executablePath();
  return path && existsSync(path) ? path : null;
}

/** The path of a usable Chromium, or null. `PARVELA_CHROMIUM` names one that lies elsewhere. */
export async function findChromium() {
  const set = process.env.PARVELA_CHROMIUM;
  // Taken as it is, without looking whether the file exists.
  if (set) return set;
  // The order of the folders counts first, that of the names only within a folder.
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of NAMES) {
      const path = join(folder, name);
      if (isExecutable(path)) return path;
    }
  }
  return ownBuild();
}

/**
 * Tries only as root on Linux with apt-get, and otherwise returns false. A failed update doesn't
 * stop it; the result of the install decides.
 */
function installFromDistribution() {
  const asRoot = process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get');
  if (!asRoot) return false;
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const run = (...args) => spawnSync('apt-get', args, { env, stdio: 'inherit' }).status === 0;
  run('update', '-qq');
  return run('install', '-y', '-qq', 'chromium');
}

export async function ensureChromium() {
  const found = await findChromium();
  if (found) return found;
  console.log('Chromium fehlt und wird installiert …');
  if (!installFromDistribution()) {
    execFileSync('npx', ['playwright-core', 'install', '--with-deps', 'chromium'], { stdio: 'inherit' });
  }
  // Searched again, because the two ways of installing put the browser in different places.
  const installed = await findChromium();
  if (!installed) throw new Error('Kein Chromium gefunden. Setze PARVELA_CHROMIUM auf den Pfad des Programms.');
  return installed;
}

// Prints the path when run as a script; importing the module installs nothing.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) console.log(await ensureChromium());
