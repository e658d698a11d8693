/**
 * Puts the official e-invoice schemas into `public/schemas`, where the program reads them. They are not ours to publish
 * in the repository. `PARVELA_SCHEMAS` names a folder that has them with their index; without it a build fetches them
 * from their publishers and takes only files with the known checksums. Without schemas the program still works and says
 * of each invoice that its schema could not be checked.
 */

import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { unzipSync } from 'fflate';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');
const TARGET = join(ROOT, 'public/schemas');
const INDEX = 'schemas.json';

/** For each set its main schema, and the SHA-256 of every file. */
const SETS = JSON.parse(readFileSync(join(ROOT, 'scripts/schema-checksums.json'), 'utf8'));

/** Archives with the schemas somewhere inside: UBL, CII with UBL, all Factur-X profiles with ZUGFeRD 1. */
const ARCHIVES = [
  'https://docs.oasis-open.org/ubl/os-UBL-2.1/UBL-2.1.zip',
  'https://github.com/itplr-kosit/validator-configuration-xrechnung/releases/download/release-2024-06-20/validator-configuration-xrechnung_3.0.2_2024-06-20.zip',
  'https://codeload.github.com/pretix/python-drafthorse/zip/refs/heads/master',
];

const PATIENCE = 30_000;

function write(target, path, data) {
  const file = join(target, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, data);
}

/** False when the folder has no schemas. */
export function copySchemas(folder, target = TARGET) {
  const index = join(folder, INDEX);
  if (!existsSync(index)) return false;
  for (const [key, { files }] of Object.entries(JSON.parse(readFileSync(index, 'utf8')))) {
    for (const file of files) write(target, `${key}/${file}`, readFileSync(join(folder, key, file)));
  }
  write(target, INDEX, readFileSync(index));
  return true;
}

async function schemasIn(archive) {
  const response = await fetch(archive, { signal: AbortSignal.timeout(PATIENCE) });
  if (!response.ok) throw new Error(`${archive}: ${response.status}`);
  const files = unzipSync(new Uint8Array(await response.arrayBuffer()), { filter: ({ name }) => /\.xsd$/i.test(name) });
  return Object.values(files);
}

/** Finds the files by their content, wherever they lie. Gives the names of the complete sets. */
export async function fetchSchemas(archives = ARCHIVES, target = TARGET) {
  const found = new Map();
  for (const result of await Promise.allSettled(archives.map(schemasIn))) {
    if (result.status === 'rejected') console.warn(`Schemas: ${result.reason.message}`);
    for (const data of result.value ?? []) found.set(createHash('sha256').update(data).digest('hex'), data);
  }
  const complete = Object.entries(SETS).filter(([, { files }]) => Object.values(files).every((sum) => found.has(sum)));
  if (complete.length === 0) return [];
  const index = {};
  for (const [key, { main, files }] of complete) {
    for (const [file, sum] of Object.entries(files)) write(target, `${key}/${file}`, found.get(sum));
    index[key] = { main, files: Object.keys(files) };
  }
  write(target, INDEX, JSON.stringify(index));
  return Object.keys(index);
}

/** Before Vite looks into `public`. Only a build goes to the net, and only for what isn't there yet. */
export function invoiceSchemas() {
  return {
    name: 'invoice-schemas',
    async config(_, { command }) {
      const folder = process.env.PARVELA_SCHEMAS;
      if (folder && copySchemas(resolve(ROOT, folder))) return;
      if (command !== 'build' || existsSync(join(TARGET, INDEX))) return;
      const fetched = await fetchSchemas();
      const missing = Object.keys(SETS).filter((key) => !fetched.includes(key));
      if (missing.length > 0) console.warn(`Schemas: e-invoices can't be checked against ${missing.join(', ')}.`);
    },
  };
}
