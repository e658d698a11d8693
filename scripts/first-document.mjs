/**
 * What a visitor waits for before the first page of a document: it is packed as small as possible, and the start page names
 * the part that comes after the first screen, so that `load-early.ts` can fetch it while that screen is being built.
 */

import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress } from 'node:zlib';

const FILES = [
  ['assets', /^(start|documents)-.*\.(js|css)$/],
  ['engine', /^worker-.*\.mjs$/],
];

const pack = promisify(brotliCompress);

/** Servers that know such files send `x.js.br` for `x.js`; for all others the plain ones are there. */
async function packFiles(folder) {
  const files = FILES.flatMap(([place, names]) =>
    readdirSync(join(folder, place))
      .filter((name) => names.test(name))
      .map((name) => join(folder, place, name)),
  );
  await Promise.all(files.map(async (file) => writeFileSync(`${file}.br`, await pack(readFileSync(file)))));
}

function laterFiles(bundle) {
  const chunk = Object.values(bundle).find(({ type, name }) => type === 'chunk' && name === 'documents');
  if (!chunk) return [];
  const link = (file, attributes) => ({
    tag: 'link',
    attrs: { ...attributes, href: `/${file}`, crossorigin: true },
    injectTo: 'head',
  });
  return [
    link(chunk.fileName, { 'data-later': 'modulepreload' }),
    ...[...chunk.viteMetadata.importedCss].map((file) => link(file, { 'data-later': 'preload', as: 'style' })),
  ];
}

export function firstDocument() {
  let folder = '';
  return {
    name: 'first-document',
    // The desktop program reads its files from the disk.
    apply: (_, { command, mode }) => command === 'build' && mode !== 'desktop',
    configResolved(config) {
      folder = resolve(config.root, config.build.outDir);
    },
    transformIndexHtml: { order: 'post', handler: (_, { bundle }) => laterFiles(bundle) },
    async closeBundle() {
      // Pages for tests and measuring are loaded from this machine.
      if (existsSync(join(folder, 'index.html'))) await packFiles(folder);
    },
  };
}
