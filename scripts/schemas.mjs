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

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');
const TARGET = join(ROOT, 'public/schemas');
const INDEX = 'schemas.json';

/** For each set its main schema, and the SHA-256 of every file. */
const SETS = JSON.parse(readFileSync(join(ROOT, 'scripts/schema-checksums.json'), 'utf8'));

const VALIDATOR =
  'https://raw.githubusercontent.com/ZUGFeRD/mustangproject/096db40a9806b0b5202028509dff3563efe7fc8c/validator/src/main/resources/schema';
const NORM =
  'https://raw.githubusercontent.com/ConnectingEurope/eInvoicing-EN16931/b6c9e06a59812fb1a83585da40923b3678a649ad';

/** The folder that holds each set's files, at a commit that never changes. */
const SOURCES = {
  'cii-d16b': `${NORM}/cii/schema/D16B SCRDM (Subset)/uncoupled clm/CII/uncefact/data/standard`,
  'ubl-2.1': `${VALIDATOR}/UBL_21`,
  'facturx-minimum': `${VALIDATOR}/ZF_250/MINIMUM`,
  'facturx-basicwl': `${VALIDATOR}/ZF_250/BASIC-WL`,
  'facturx-basic': `${VALIDATOR}/ZF_250/BASIC`,
  'facturx-en16931': `${VALIDATOR}/ZF_250/EN16931`,
  'facturx-extended': `${VALIDATOR}/ZF_250/EXTENDED`,
  'zugferd-1': `${VALIDATOR}/ZF_10`,
};

const TIMEOUT = 30_000;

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

const checksum = (data) => createHash('sha256').update(data).digest('hex');

/** A file that an earlier build fetched isn't fetched again. False when it can't be had as it is known. */
async function provide(address, target, path, sum) {
  const kept = join(target, path);
  if (existsSync(kept) && checksum(readFileSync(kept)) === sum) return true;
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT) });
    const data = new Uint8Array(await response.arrayBuffer());
    if (checksum(data) !== sum) return false;
    write(target, path, data);
    return true;
  } catch {
    return false;
  }
}

/** Gives the names of the complete sets. */
export async function fetchSchemas(sources = SOURCES, target = TARGET) {
  const sets = Object.entries(SETS).map(async ([key, { main, files }]) => {
    const provided = Object.entries(files).map(([file, sum]) =>
      provide(`${sources[key]}/${file}`, target, `${key}/${file}`, sum),
    );
    return (await Promise.all(provided)).every(Boolean) ? [[key, { main, files: Object.keys(files) }]] : [];
  });
  const index = Object.fromEntries((await Promise.all(sets)).flat());
  if (Object.keys(index).length > 0) write(target, INDEX, JSON.stringify(index));
  return Object.keys(index);
}

/** Before Vite looks into `public`. Only a build goes to the net, and only for what isn't there yet. */
export function invoiceSchemas() {
  return {
    name: 'invoice-schemas',
    async config(_, { command }) {
      const folder = process.env.PARVELA_SCHEMAS;
      if (folder && copySchemas(resolve(ROOT, folder))) return;
      if (command !== 'build') return;
      const fetched = await fetchSchemas();
      const missing = Object.keys(SETS).filter((key) => !fetched.includes(key));
      if (missing.length > 0)
        console.warn(`No schemas could be fetched for ${missing.join(', ')}: e-invoices aren't checked against them.`);
    },
  };
}
