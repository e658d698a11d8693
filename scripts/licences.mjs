/** Writes `lizenzen.txt` into the build: the licence texts of the libraries, fonts and data that ship with the program. */

import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const LICENCE_FILE = /(^|[\\/])(licen[cs]e|copying|notice)[^\\/]*$/i;

/** Installed for development, but part of what ships: the styles' base, and the desktop program's updater. */
const BUNDLED = ['tailwindcss', 'electron-updater'];

const manifestOf = (folder) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** The folders of the named packages and of all they need. */
function packageFolders(names, parent = ROOT, found = new Set()) {
  for (const name of names) {
    const folder = [parent, ROOT].map((base) => join(base, 'node_modules', name)).find(existsSync);
    if (!folder || found.has(folder)) continue;
    found.add(folder);
    packageFolders(Object.keys(manifestOf(folder).dependencies ?? {}), folder, found);
  }
  return found;
}

/** Also those in subfolders: the rendering engine's fonts, maps and decoders have their own. */
function licenceTexts(folder) {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => LICENCE_FILE.test(name) && !/node_modules|\.(js|map|ts)$/.test(name))
    .sort()
    .map((name) => `[${name}]\n${readFileSync(join(folder, name), 'utf8').trim()}`);
}

export function licenceText() {
  const folders = packageFolders([...Object.keys(manifestOf(ROOT).dependencies), ...BUNDLED]);
  const packages = [...folders].sort().map((folder) => {
    const { name, version, license } = manifestOf(folder);
    return [`${name} ${version} (${license})`, ...licenceTexts(folder)];
  });
  const data = ['Schriften und Daten', ...licenceTexts(join(ROOT, 'data'))];
  return [data, ...packages].map((parts) => parts.join('\n\n')).join(`\n\n${'='.repeat(80)}\n\n`);
}

export function licences() {
  return {
    name: 'licences',
    apply: 'build',
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: 'lizenzen.txt', source: `\uFEFF${licenceText()}\n` });
    },
  };
}
