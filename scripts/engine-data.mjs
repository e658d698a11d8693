/** Copies the rendering engine's data files (character maps, standard fonts, colour profiles, image decoders) to `public/engine`. */

import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');

export function copyEngineData() {
  const source = join(ROOT, 'node_modules/pdfjs-dist');
  const target = join(ROOT, 'public/engine');
  const stamp = join(target, 'version.txt');
  const { version } = JSON.parse(readFileSync(join(source, 'package.json'), 'utf8'));
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === version) return;
  mkdirSync(target, { recursive: true });
  for (const folder of ['cmaps', 'standard_fonts', 'iccs', 'wasm']) {
    cpSync(join(source, folder), join(target, folder), { recursive: true });
  }
  writeFileSync(stamp, version);
}
