/** For tests: a small signing service of either version that signs the digests it is given, and notes what it was asked. */

import { constants, createECDH, createPrivateKey, privateEncrypt } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { derAlgorithmIdentifier, derOctetString, derSequence } from '../../crypto/der.ts';
import { OIDS } from '../../crypto/oids.ts';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import { modPow } from '../../crypto/rsa.ts';
import { fromBase64, fromHex, toBase64, toHex } from '../../formats/bytes.ts';

export const SECRETS = { token: 'Zugang', pin: '1234', otp: '987654' };

interface Request {
  credentialID: 'rsa' | 'p384';
  SAD?: string;
  hash?: string[];
  hashes?: string[];
  PIN?: string;
  OTP?: string;
  authData?: { id: string; value: string }[];
}

const identityOf = (name: string) =>
  readPkcs12(new Uint8Array(readFileSync(new URL(`../../crypto/fixtures/${name}.pkcs12`, import.meta.url))), 'geheim');

const P384_ORDER = 0xffffffffffffffffffffffffffffffffffffffffffffffffc7634d81f4372ddf581a0db248b0a77aecec196accc52973n;

/** By hand, since the platform signs no finished digest. Two bare numbers, as many services give them. */
function signOnCurve(privateKey: Uint8Array, digest: Uint8Array): Uint8Array {
  const number = (bytes: Uint8Array) => BigInt(`0x${toHex(bytes)}`);
  const once = createECDH('secp384r1');
  const r = number(once.generateKeys().subarray(1, 49)) % P384_ORDER;
  const inverse = modPow(number(once.getPrivateKey()), P384_ORDER - 2n, P384_ORDER);
  const s = (inverse * (number(digest) + r * number(privateKey))) % P384_ORDER;
  return fromHex([r, s].map((part) => part.toString(16).padStart(96, '0')).join(''));
}

async function signDigest(name: string, digest: Uint8Array): Promise<Uint8Array> {
  const key = createPrivateKey({ key: Buffer.from((await identityOf(name)).pkcs8), format: 'der', type: 'pkcs8' });
  if (name === 'p384') return signOnCurve(Buffer.from(key.export({ format: 'jwk' }).d!, 'base64url'), digest);
  const info = derSequence(derAlgorithmIdentifier(OIDS.sha256), derOctetString(digest));
  return privateEncrypt({ key, padding: constants.RSA_PKCS1_PADDING }, info);
}

async function answer(version: 1 | 2, path: string, body: Request): Promise<object> {
  if (path === 'credentials/list') return { credentialIDs: ['rsa', 'p384'] };
  if (path === 'credentials/info') {
    const { certificate, chain } = await identityOf(body.credentialID);
    const needs =
      version === 1
        ? { PIN: { presence: 'true' }, OTP: { presence: 'true', type: 'online' } }
        : { auth: { objects: [{ id: 'PIN' }, { id: 'OTP', type: 'Password', generator: 'server' }] } };
    const cert = { status: 'valid', certificates: [certificate, ...chain].map(({ der }) => toBase64(der)) };
    const algo = body.credentialID === 'rsa' ? [OIDS.rsaEncryption] : [];
    return { description: 'Firmenschlüssel', key: { status: 'enabled', algo }, cert, ...needs };
  }
  const digest = (version === 1 ? body.hash : body.hashes)?.[0];
  if (path === 'credentials/authorize') {
    const given = version === 1 ? [body.PIN, body.OTP] : body.authData?.map(({ value }) => value);
    return String(given) === `${SECRETS.pin},${SECRETS.otp}` ? { SAD: `for ${digest}` } : { error: 'invalid_pin' };
  }
  if (path !== 'signatures/signHash') return {};
  if (!digest || body.SAD !== `for ${digest}`) return { error: 'invalid_request' };
  return { signatures: [toBase64(await signDigest(body.credentialID, fromBase64(digest)))] };
}

export async function startSigningService(version: 1 | 2) {
  const requests: { path: string; body: object; authorized: boolean }[] = [];
  /** Status and text that take the place of the answer for a path. */
  const faults = new Map<string, [number, string]>();
  const server = createServer(async (request, response) => {
    const path = request.url!.replace(/^\/csc\/(v2\/)?/, '');
    const body = (await json(request)) as Request;
    const authorized = request.headers.authorization === `Bearer ${SECRETS.token}`;
    requests.push({ path, body, authorized });
    const usual = async (): Promise<[number, string]> => {
      if (path === 'info') return [200, `{"specs":"${version}.0.4.0"}`];
      if (!authorized) return [401, '{"error":"invalid_token"}'];
      const result = await answer(version, path, body);
      return ['error' in result ? 400 : 200, JSON.stringify(result)];
    };
    const [status, text] = faults.get(path) ?? (await usual());
    response.writeHead(status, { connection: 'close' }).end(text);
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/csc`;
  return { url, requests, faults, close: () => new Promise((closed) => server.close(closed)) };
}
