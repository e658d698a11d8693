/** Serves the interface on a scheme of its own. An organisation's files win over the interface's. */

import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_HOST, APP_INDEX } from '../identity.ts';
import { isFile, mimeFor, resolveInside } from './bundle.ts';

const CONTENT_SECURITY_POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data: blob:",
  "img-src 'self' data: blob:",
  "media-src 'self' blob:",
  "connect-src 'self' blob: data: https:",
  "worker-src 'self' blob:",
  "frame-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');

/**
 * Tests the path as it stands in the address, still encoded; `resolveInside` decodes it later.
 */
const isOrgPath = (path: string) => path === '/richtlinien.json' || path.startsWith('/vorlagen/');

interface ServedFolders {
  root: string;
  /** Empty: no organisation files. */
  orgDir: string;
}

export type RequestHandler = (request: Pick<Request, 'url'>) => Promise<Response>;

async function asset(file: string, cacheControl: string): Promise<Response> {
  const headers = { 'content-type': mimeFor(file), 'cache-control': cacheControl };
  return new Response(await readFile(file), { headers });
}

/** The loaders of policy and templates take an answer of type HTML as "no such file", so unknown paths get the page. */
export function appProtocolHandler({ root, orgDir }: ServedFolders): RequestHandler {
  const index = join(root, APP_INDEX);
  // Reads the index anew for each request and is the one place that adds the content security
  // policy.
  const page = async () =>
    new Response(await readFile(index), {
      headers: {
        'content-type': mimeFor(index),
        'content-security-policy': CONTENT_SECURITY_POLICY,
        'cache-control': 'no-cache',
      },
    });

  return async ({ url }) => {
    const { host, pathname } = new URL(url);
    if (host !== APP_HOST) return new Response('not found', { status: 404 });
    // Null here, whether for another path or one that leaves the folder, is no refusal yet: the
    // request goes on to the interface's root, which decides.
    const ofOrg = orgDir && isOrgPath(pathname) ? resolveInside(orgDir, pathname) : null;
    if (ofOrg && (await isFile(ofOrg))) return asset(ofOrg, 'no-cache');
    const file = resolveInside(root, pathname);
    // Null means that the path leaves the root or can't be decoded, so it gets 403 and not the
    // page.
    if (!file) return new Response('forbidden', { status: 403 });
    // The index goes through `page` even when asked for by name, as `asset` would send it without
    // the policy. `/` resolves to the root folder, which is no file, and gets the page too.
    if (file === index || !(await isFile(file))) return page();
    // Files under `/assets/` may be kept for a year without asking again, so changed content there
    // needs a new name.
    return asset(file, pathname.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache');
  };
}
