/** Ships the trusted list that `PARVELA_TRUST_LIST` names. Without one, people load a list in the settings. */

import { readFileSync } from 'node:fs';
import { gunzipSync, gzipSync } from 'node:zlib';

const PATH = 'trust/vertrauensliste.json.gz';

/** Packed. A file that is no list stops the build rather than every person who tries to load it. */
function readList(file) {
  const bytes = readFileSync(file);
  const isPacked = bytes[0] === 0x1f && bytes[1] === 0x8b;
  const { services, lists } = JSON.parse(isPacked ? gunzipSync(bytes) : bytes);
  if (!Array.isArray(services) || !Array.isArray(lists)) throw new Error(`${file} is no trusted list.`);
  return isPacked ? bytes : gzipSync(bytes);
}

export function trustList(file = process.env.PARVELA_TRUST_LIST) {
  return {
    name: 'trust-list',
    configureServer({ middlewares }) {
      if (file) middlewares.use(`/${PATH}`, (_, response) => response.end(readList(file)));
    },
    generateBundle() {
      if (file) this.emitFile({ type: 'asset', fileName: PATH, source: readList(file) });
    },
  };
}
