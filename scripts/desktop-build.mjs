/** Builds the desktop program into `dist-desktop`: the interface, the host, the bridge script and a package file. */

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');
export const DESKTOP_FOLDER = join(ROOT, 'dist-desktop');

/** One CommonJS file without any import but the runtime's: a sandboxed page process can load nothing else. */
export async function buildHostScript(source, folder, name, define = {}) {
  await build({
    configFile: false,
    root: ROOT,
    publicDir: false,
    logLevel: 'warn',
    define,
    ssr: { noExternal: true },
    build: {
      ssr: join(ROOT, source),
      outDir: folder,
      emptyOutDir: false,
      target: 'es2023',
      minify: false,
      rolldownOptions: {
        external: ['electron', 'original-fs'],
        output: { format: 'cjs', entryFileNames: name, codeSplitting: false },
      },
    },
  });
}

/** The address updates come from is fixed here; a setting on the user's machine can't change it. */
function feedSetting() {
  const feed = process.env.PARVELA_UPDATE_URL?.trim() ?? '';
  if (feed && !feed.startsWith('https://')) throw new Error('PARVELA_UPDATE_URL muss mit https:// beginnen.');
  return { 'process.env.PARVELA_UPDATE_URL': JSON.stringify(feed) };
}

export async function buildDesktop() {
  await build({
    root: ROOT,
    mode: 'desktop',
    logLevel: 'warn',
    build: { outDir: join(DESKTOP_FOLDER, 'app'), emptyOutDir: true },
  });
  const host = join(DESKTOP_FOLDER, 'host');
  await buildHostScript('src/main/electron.ts', host, 'main.js', feedSetting());
  await buildHostScript('src/preload/preload.ts', host, 'preload.js');
  const { version, description } = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8'));
  const manifest = {
    name: 'parvela',
    productName: 'Parvela',
    version,
    description,
    author: 'Halvern',
    // A Debian package must name one.
    homepage: process.env.PARVELA_HOMEPAGE?.trim() || 'https://parvela.example',
    main: 'host/main.js',
    // Ties the window to its entry in the menus of Linux desktops.
    desktopName: 'parvela.desktop',
  };
  mkdirSync(DESKTOP_FOLDER, { recursive: true });
  writeFileSync(join(DESKTOP_FOLDER, 'package.json'), `${JSON.stringify(manifest, null, 2)}\n`);
}
