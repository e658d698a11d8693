/** What a visitor has to load before the first screen stands. */

import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';

/** Scripts that a file loads before it runs. */
function staticImports(code) {
  return [...code.matchAll(/(?:\bfrom|\bimport)\s*["']\.\/([^"']+\.js)["']/g)].map(([, name]) => name);
}

/** Bytes of compressed script that a built program's start page waits for. */
export function firstScreenScript(folder) {
  // Nothing waits for what is only to come later (`first-document.mjs`).
  const page = readFileSync(join(folder, 'index.html'), 'utf8').replace(/<link data-later[^>]*>/g, '');
  const waiting = [...page.matchAll(/(?:src|href)="\/assets\/([^"]+\.js)"/g)].map(([, name]) => name);
  const loaded = new Map();
  for (let name = waiting.pop(); name; name = waiting.pop()) {
    if (loaded.has(name)) continue;
    const code = readFileSync(join(folder, 'assets', name), 'utf8');
    loaded.set(name, gzipSync(code).length);
    waiting.push(...staticImports(code));
  }
  return [...loaded.values()].reduce((sum, size) => sum + size, 0);
}
