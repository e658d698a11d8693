import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { pdfsigVerdicts } from '../../../scripts/judges/pdf-judges.ts';
import { ecdsaDerToRaw, ecdsaRawToDer, isEcdsaDer } from '../../crypto/ecdsa.ts';
import { OIDS } from '../../crypto/oids.ts';
import { signPdf } from '../digital/sign-pdf.ts';
import { createRemoteSigner, listCredentials, loadCredential } from './remote-signer.ts';
import { SECRETS, startSigningService } from './service-fixture.ts';
import { probeServiceVersion, serviceFromInput, signingErrorText } from './signing-service.ts';

async function start(version: 1 | 2) {
  const server = await startSigningService(version);
  onTestFinished(async () => void (await server.close()));
  return { ...server, service: { url: `${server.url}//`, token: SECRETS.token } };
}

async function signWith(service: { url: string; token: string }, id: string, secrets: object = SECRETS) {
  const doc = await PDFDocument.create();
  doc.addPage();
  const identity = await createRemoteSigner({ service, credential: await loadCredential(service, id) }, secrets);
  return signPdf(await doc.save(), { identity });
}

test.each([
  [1, 'rsa', { hashAlgo: OIDS.sha256, signAlgo: OIDS.rsaEncryption }],
  [2, 'p384', { hashAlgorithmOID: OIDS.sha384, signAlgo: OIDS.ecdsaSha384, operationMode: 'S' }],
] as const)('a service of version %d signs with its key %s and sees only a digest', async (version, id, asked) => {
  const { service, requests } = await start(version);
  expect(await listCredentials(service)).toEqual(['rsa', 'p384']);
  expect(requests[1].body).toEqual(version === 1 ? { maxResults: 20 } : {});
  expect(await loadCredential(service, id)).toMatchObject({ pin: true, otp: true, otpOnline: true });
  const signed = await signWith(service, id);
  expect(requests.at(-1)).toMatchObject({ path: 'signatures/signHash', body: asked });
  expect(requests.filter(({ path, authorized }) => path === 'info' && authorized)).toEqual([]);
  expect(Math.max(...requests.map(({ body }) => JSON.stringify(body).length))).toBeLessThan(400);
  expect(await pdfsigVerdicts(signed)).toEqual(['Signature is Valid.']);
});

test.each<[string, number, string, string]>([
  ['credentials/info', 401, '{"error":"invalid_token"}', 'lehnt den Zugang ab (invalid_token). Ist das Token'],
  ['credentials/info', 401, '', 'lehnt den Zugang ab. Ist das Token'],
  ['credentials/info', 502, '<html>', 'antwortet auf credentials/info nicht mit JSON (HTTP 502).'],
  ['credentials/info', 200, '{"key":{"status":"disabled"}}', 'beim Dienst gesperrt'],
  ['credentials/info', 200, 'null', 'kein Zertifikat'],
  ['credentials/authorize', 400, '{"error":"a","error_description":"b"}', 'einen Fehler (HTTP 400, a: b).'],
  ['credentials/authorize', 200, '{}', 'nicht freigegeben'],
  ['signatures/signHash', 200, '{"signatures":[]}', 'keine Signatur zurückgegeben'],
  ['signatures/signHash', 200, '{"signatures":["AAAA"]}', 'Die Signatur passt nicht zum Zertifikat'],
])('%s answering %d %s signs nothing and says why', async (path, status, text, message) => {
  const { service, faults } = await start(2);
  faults.set(path, [status, text]);
  await expect(signWith(service, 'rsa')).rejects.toThrow(message);
});

test('a refused PIN is asked for again, and the service’s own word for it stays out of sight', async () => {
  const { service } = await start(2);
  await expect(signWith(service, 'rsa', { ...SECRETS, pin: '0' })).rejects.toThrow('Die PIN stimmt nicht.');
  const identity = await createRemoteSigner(
    { service, credential: await loadCredential(service, 'rsa') },
    { ...SECRETS, pin: '0' },
    async ({ secret }) => (secret === 'pin' ? SECRETS.pin : null),
  );
  const doc = await PDFDocument.create();
  doc.addPage();
  expect(await pdfsigVerdicts(await signPdf(await doc.save(), { identity }))).toEqual(['Signature is Valid.']);
});

test('what is missing is said before the service is asked for it', async () => {
  const { service } = await start(1);
  await expect(signWith(service, 'rsa', {})).rejects.toThrow('verlangt eine PIN');
  await expect(signWith(service, 'rsa', { pin: '1' })).rejects.toThrow('verlangt ein Einmalkennwort');
  expect(() => serviceFromInput('http://dienst.example', 'a')).toThrow('beginnt mit https://');
  expect(() => serviceFromInput(' HTTPS://dienst.example', ' ')).toThrow('Zugangstoken fehlt');
});

test('a silent service’s version is taken from its address, and its silence is explained', async () => {
  const { url, close } = await startSigningService(1);
  await close();
  expect(await probeServiceVersion({ url: `${url}/v2/`, token: '' })).toBe(2);
  expect(await listCredentials({ url, token: '' }).catch(signingErrorText)).toContain(
    'nicht erreichbar. Lässt der Dienst',
  );
});

test('bare ECDSA numbers are told from a sequence, and a number too long for its curve is refused', () => {
  const bare = new Uint8Array(64).fill(0x30);
  expect([isEcdsaDer(bare), isEcdsaDer(ecdsaRawToDer(bare))]).toEqual([false, true]);
  const spilling = ecdsaRawToDer(Uint8Array.of(...new Uint8Array(64), ...bare));
  expect(() => ecdsaDerToRaw(spilling, 32)).toThrow();
});

test('a service that takes a question and doesn’t answer can be left', async () => {
  const server = createServer(() => {});
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const leaving = new AbortController();
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const listing = listCredentials({ url, token: 'a', signal: leaving.signal });
  await new Promise((resolve) => server.once('request', resolve));
  leaving.abort();
  await expect(listing).rejects.toThrow('nicht erreichbar');
});
