import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { zipSync } from 'fflate';
import { afterEach, expect, test, vi } from 'vitest';
import { copySchemas, fetchSchemas } from './schemas.mjs';

const folder = process.env.PARVELA_SCHEMAS ?? '';
const target = mkdtempSync(join(tmpdir(), 'schemas-'));
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(target, { recursive: true, force: true });
});

async function serve(archive: Uint8Array) {
  const server = createServer((request, response) => {
    if (request.url === '/archive.zip') response.end(archive);
    else response.writeHead(404).end();
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  return { server, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
}

test('without an archive that has the known schemas nothing is written, and nothing fails', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { server, address } = await serve(
    zipSync({ 'ubl/UBL-Invoice-2.1.xsd': new TextEncoder().encode('<changed/>') }),
  );
  expect(await fetchSchemas([`${address}/archive.zip`, `${address}/gone.zip`, 'http://127.0.0.1:9/'], target)).toEqual(
    [],
  );
  server.close();
  expect(warn).toHaveBeenCalledTimes(2);
  expect(existsSync(join(target, 'schemas.json'))).toBe(false);
  expect(copySchemas(target)).toBe(false);
});

test.skipIf(!folder)('known schemas are found wherever they lie in an archive', async () => {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) => file.endsWith('.xsd'));
  const inArchive = files.map((file, index) => [`some/where/${index}.xsd`, readFileSync(join(folder, file))]);
  const { server, address } = await serve(zipSync(Object.fromEntries(inArchive)));
  expect(await fetchSchemas([`${address}/archive.zip`], target)).toHaveLength(8);
  server.close();
  const index = (at: string) => JSON.parse(readFileSync(join(at, 'schemas.json'), 'utf8'));
  expect(index(target)).toEqual(index(folder));
  for (const file of files)
    expect(readFileSync(join(target, file)).equals(readFileSync(join(folder, file)))).toBe(true);
});
