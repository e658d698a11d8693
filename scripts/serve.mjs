/** Serves the built web app from `dist` on this machine only; unknown paths answer with the start page. */

import { createReadStream, existsSync, readFileSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import { dirname, extname, join, normalize, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync, constants } from 'node:zlib';

const DIST = join(dirname(fileURLToPath(import.meta.url)), '../dist');

const TYPES = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.pdf': 'application/pdf',
  '.ftl': 'text/plain; charset=utf-8',
  '.xsd': 'application/xml',
  '.txt': 'text/plain; charset=utf-8',
};

function fileFor(url, folder) {
  let path;
  try {
    // Decoding comes before normalising, so that `/a%2F..%2Fb` becomes `/a/../b` and then `/b`. A
    // lone `%` makes the decoding throw, which ends as null.
    path = normalize(decodeURIComponent(new URL(url ?? '/', 'http://localhost').pathname));
  } catch {
    return null;
  }
  const file = join(folder, path);
  // The separator keeps a sibling out: `/srv/dist-old/x` starts with `/srv/dist`, but not with
  // `/srv/dist/`.
  if (!file.startsWith(folder + sep) && file !== folder) return null;
  return existsSync(file) && statSync(file).isFile() ? file : join(folder, 'index.html');
}

const PACKABLE = /^(text|application\/(json|manifest|wasm|xml))/;
/** By path and time of change. */
const packedFiles = new Map();
/** Quick enough for the first who asks. What everyone waits for lies packed beside the file (`first-document.mjs`). */
const PACKING = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } };

/**
 * Packs a file once and keeps the bytes in memory. The time of change is part of the key, so a
 * rebuilt file is packed anew while the server runs. The work is synchronous: other requests wait
 * for it.
 */
function packed(file) {
  const key = `${file} ${statSync(file).mtimeMs}`;
  if (!packedFiles.has(key)) {
    const ready = `${file}.br`;
    packedFiles.set(key, existsSync(ready) ? readFileSync(ready) : brotliCompressSync(readFileSync(file), PACKING));
  }
  return packedFiles.get(key);
}

/** Starts the server and gives its address. Port 0 takes any free port. */
export function serveDist(port = 0, folder = DIST) {
  const server = createServer((request, response) => {
    const file = fileFor(request.url, folder);
    // The start page that `fileFor` falls back to can itself be missing, as before the first
    // build; that gives a 404 too.
    if (!file || !existsSync(file)) {
      response.writeHead(404).end();
      return;
    }
    const type = TYPES[extname(file)] ?? 'application/octet-stream';
    const pack = PACKABLE.test(type) && /\bbr\b/.test(request.headers['accept-encoding'] ?? '');
    const bytes = pack ? packed(file) : null;
    // The length must be that of the bytes sent, so the packed size goes before the file's. A
    // browser may keep files in an `assets` folder for a year without asking, so new content there
    // needs a new name.
    response.writeHead(200, {
      'Content-Type': type,
      'Content-Length': bytes?.length ?? statSync(file).size,
      ...(bytes && { 'Content-Encoding': 'br' }),
      Vary: 'Accept-Encoding',
      'Cache-Control': file.includes(`${sep}assets${sep}`) ? 'max-age=31536000, immutable' : 'no-cache',
    });
    if (request.method === 'HEAD') response.end();
    else if (bytes) response.end(bytes);
    else createReadStream(file).pipe(response);
  });
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    // With port 0 the system chooses while binding, so the port is read from the listening server
    // and not from `port`.
    server.listen(port, '127.0.0.1', () => resolve({ server, address: `http://localhost:${server.address().port}` }));
  });
}
