/*
 * Runs the schema download against a local server instead of the publishers, with the real
 * checksums deciding what is accepted. Both tests write into one temporary folder, which is
 * removed after each and created again by the next write. The second test needs a folder with the
 * genuine schemas, since no other content would pass.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import sets from './schema-checksums.json' with { type: 'json' };
import { copySchemas, fetchSchemas } from './schemas.mjs';

const folder = process.env.PARVELA_SCHEMAS ?? '';
const target = mkdtempSync(join(tmpdir(), 'schemas-'));
afterEach(() => {
  rmSync(target, { recursive: true, force: true });
});

/** Serves what `read` gives for a path; one folder for each set. */
async function serve(read: (path: string) => Uint8Array | string) {
  const requests: string[] = [];
  // Port 0 lets the system choose a free one, so the address is known only after listening has
  // begun.
  const server = createServer(({ url = '' }, response) => {
    requests.push(url);
    response.end(read(url));
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    server,
    requests,
    sources: Object.fromEntries(Object.keys(sets).map((key) => [key, `${address}/${key}`])) as never,
  };
}

test('files that are changed or out of reach are not taken, and nothing fails', async () => {
  const { server, sources } = await serve(() => '<changed/>');
  // The server answers, but the checksum of its content doesn't match.
  expect(await fetchSchemas(sources, target)).toEqual([]);
  server.closeAllConnections();
  server.close();
  // Now the connection itself fails, which must also end in an empty list instead of an exception.
  expect(await fetchSchemas(sources, target)).toEqual([]);
  expect(existsSync(join(target, 'schemas.json'))).toBe(false);
  expect(copySchemas(target)).toBe(false);
});

test('known schemas are fetched once', async ({ skip }) => {
  skip(!folder, 'PARVELA_SCHEMAS names no folder');
  const { server, requests, sources } = await serve((path) => readFileSync(join(folder, path)));
  expect(await fetchSchemas(sources, target)).toHaveLength(8);
  // The second call finds each file on disk with the right checksum; the number of requests below
  // proves that it asked for nothing.
  expect(await fetchSchemas(sources, target)).toHaveLength(8);
  server.close();
  const index = (at: string) => JSON.parse(readFileSync(join(at, 'schemas.json'), 'utf8'));
  expect(index(target)).toEqual(index(folder));
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.xsd'));
  expect(requests).toHaveLength(files.length);
  for (const file of files)
    expect(readFileSync(join(target, file)).equals(readFileSync(join(folder, file)))).toBe(true);
});
