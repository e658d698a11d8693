/*
 * Runs the protocol handler against two real temporary folders, one for the interface and one for
 * an organisation. Each row of the table gives an address and the status, body, type and caching
 * expected for it. The files hold short distinct words, so the body alone tells which folder an
 * answer came from. The folders are made once and only read afterwards.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { appProtocolHandler } from './protocol.ts';

const HTML = 'text/html; charset=utf-8';
const JSON_TYPE = 'application/json; charset=utf-8';

function folderWith(files: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), 'parvela-app-'));
  for (const [name, content] of Object.entries(files)) {
    // `..` after the file's name gives its parent: `assets` for `assets/a.js`, the folder itself
    // for `index.html`, which `recursive` accepts although it exists.
    mkdirSync(join(folder, name, '..'), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  return folder;
}

const root = folderWith({
  'index.html': 'page',
  'assets/a.js': 'script',
  'engine/H.bcmap': 'map',
  'data/I.JSON': '{}',
});
/**
 * Its `index.html` must never be served: `/` isn't an organisation path, so the answer stays
 * `page`, not `theirs`.
 */
const orgDir = folderWith({ 'richtlinien.json': 'policy', 'vorlagen/brief.pdf': 'letter', 'index.html': 'theirs' });

test.each([
  ['app://parvela/', 200, 'page', HTML, 'no-cache'],
  ['app://parvela/no/such/file', 200, 'page', HTML, 'no-cache'],
  [
    'app://parvela/assets/a.js?v=1',
    200,
    'script',
    'text/javascript; charset=utf-8',
    'public, max-age=31536000, immutable',
  ],
  ['app://parvela/engine/H.bcmap', 200, 'map', 'application/octet-stream', 'no-cache'],
  ['app://parvela/data/I.JSON', 200, '{}', JSON_TYPE, 'no-cache'],
  ['app://parvela/richtlinien.json', 200, 'policy', JSON_TYPE, 'no-cache'],
  ['app://parvela/vorlagen/brief.pdf', 200, 'letter', 'application/octet-stream', 'no-cache'],
  ['app://parvela/vorlagen/', 200, 'page', HTML, 'no-cache'],
  ['app://parvela/vorlagen/..%2F..%2Fetc%2Fpasswd', 403, 'forbidden', null, null],
  ['app://parvela/%2e%2e%2f%2e%2e%2fetc/passwd', 403, 'forbidden', null, null],
  ['app://parvela/%E0%A4%A', 403, 'forbidden', null, null],
  ['app://elsewhere/', 404, 'not found', null, null],
])('%s', async (url, status, body, type, cache) => {
  const response = await appProtocolHandler({ root, orgDir })({ url });
  expect([response.status, await response.text()]).toEqual([status, body]);
  // Rows with a null type are plain refusals, whose headers aren't compared.
  if (type)
    expect([response.headers.get('content-type'), response.headers.get('cache-control')]).toEqual([type, cache]);
  expect(response.headers.has('content-security-policy')).toBe(body === 'page');
});

test('an empty setting switches the organisation’s files off', async () => {
  const response = await appProtocolHandler({ root, orgDir: '' })({ url: 'app://parvela/richtlinien.json' });
  // The type HTML shows that the request fell through to the interface's page.
  expect(response.headers.get('content-type')).toBe(HTML);
});
