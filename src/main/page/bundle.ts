/** Files of the interface on the disk: which path an address means, and what type it has. */

import { stat } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';

const BINARY = 'application/octet-stream';

const MIME: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.icc': 'application/vnd.iccprofile',
  '.wasm': 'application/wasm',
  '.xsd': 'application/xml; charset=utf-8',
  '.xml': 'application/xml; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.gz': 'application/gzip',
};

/**
 * Only the last extension counts, in any case: `I.JSON` is JSON, `a.tar.gz` is gzip, and a name
 * without one falls back to `BINARY`.
 */
export function mimeFor(path: string): string {
  return MIME[extname(path).toLowerCase()] ?? BINARY;
}

/**
 * A folder gives false, and so does any failure of `stat`, so callers never have to catch.
 */
export async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (entry) => entry.isFile(),
    () => false,
  );
}

/** Null when the path leaves the root or can't be decoded. */
export function resolveInside(root: string, urlPath: string): string | null {
  let path: string;
  try {
    // Decoding comes before `normalize`, so `%2e%2e%2f` turns into `../` and is resolved before
    // the comparison below. Malformed input such as `%E0%A4%A` makes `decodeURIComponent` throw.
    path = normalize(join(root, decodeURIComponent(urlPath).replace(/^\/+/, '')));
  } catch {
    return null;
  }
  const folder = normalize(root);
  // The separator at the end keeps neighbours out: for the root `/app`, `/app-old/x` begins with
  // `/app` but not with `/app/`.
  const fence = folder.endsWith(sep) ? folder : folder + sep;
  return path === folder || path.startsWith(fence) ? path : null;
}
