/** Writes the service worker into the finished build, with the list of files that it keeps for use without a net. */

import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join, relative, resolve, sep } from 'node:path';
import { transformWithOxc } from 'vite';

/** Kept from the first visit on. Files elsewhere, and very large ones, are kept once they were used. */
const INSTALLED = /^\/(assets|brand|engine|icons|l10n|schemas)\/|^\/[^/]+$/;
const MAX_INSTALLED_BYTES = 3 * 1024 * 1024;

function listFiles(folder) {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
}

const digest = (data) => createHash('sha256').update(data).digest('hex').slice(0, 10);

/** Names under `assets` change with their content; all other files need a revision of their own. */
const revisionOf = (path, file) => (path.startsWith('/assets/') ? '' : digest(readFileSync(file)));

export function offlineWorker() {
  let folder = '';
  let source = '';
  return {
    name: 'offline-worker',
    apply: 'build',
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir);
      source = resolve(config.root, 'src/sw.ts');
    },
    async closeBundle() {
      const installed = {};
      const used = {};
      for (const file of listFiles(folder).sort()) {
        const path = `/${relative(folder, file).split(sep).join('/')}`;
        if (path === '/sw.js' || /\.(map|br)$/.test(path)) continue;
        const kept = INSTALLED.test(path) && statSync(file).size <= MAX_INSTALLED_BYTES;
        (kept ? installed : used)[path] = revisionOf(path, file);
      }
      const files = { version: digest(JSON.stringify([installed, used])), installed, used };
      const { code } = await transformWithOxc(readFileSync(source, 'utf8'), source, {});
      writeFileSync(join(folder, 'sw.js'), `const OFFLINE_FILES = ${JSON.stringify(files)};\n${code}`);
    },
  };
}
