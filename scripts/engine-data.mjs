/**
 * Copies what the rendering engine reads while it runs to `public/engine`: character maps, standard fonts, colour
 * profiles, image decoders, annotation icons, and the German texts of its controls.
 */

import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');

const FOLDERS = ['cmaps', 'standard_fonts', 'iccs', 'wasm', 'web/images'];

export function copyEngineData() {
  const source = join(ROOT, 'node_modules/pdfjs-dist');
  const target = join(ROOT, 'public/engine');
  const stamp = join(target, 'version.txt');
  const { version } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'));
  mkdirSync(join(target, 'l10n'), { recursive: true });
  cpSync(join(ROOT, 'data/l10n'), join(target, 'l10n'), { recursive: true });
  writeFileSync(join(target, 'l10n/index.json'), JSON.stringify({ de: 'de/viewer.ftl' }));

  const state = `${version} ${FOLDERS.join(' ')}`;
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  for (const folder of FOLDERS) {
    cpSync(join(source, folder), join(target, basename(folder)), { recursive: true });
  }
  writeFileSync(stamp, state);
}
