/*
 * Checks envelopes in both directions against OpenSSL: stored ones must open for their holder and
 * be refused to a stranger, and fresh ones must be readable by the `openssl` command. The
 * identities come from PKCS#12 fixtures, which supply both the certificate an envelope is made for
 * and the private key that opens it. The last two tests go below the envelope, to RSA padding and
 * AES key wrapping, where exact limits and a published value can be checked.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { runJudge } from '../../scripts/judges/judge.ts';
import { decodeLatin1, encodeLatin1, fromHex, toHex } from '../formats/bytes.ts';
import { createEnvelope, envelopeRecipients, openEnvelope } from './envelope.ts';
import { aesKeyUnwrap, aesKeyWrap } from './key-agreement.ts';
import { readPkcs12 } from './pkcs12.ts';
import { readRsaPrivateKey, rsaPkcs1Decrypt, rsaPkcs1Encrypt } from './rsa.ts';

const fixturePath = (name: string) => new URL(`fixtures/${name}`, import.meta.url);
const fixture = (name: string) => new Uint8Array(readFileSync(fixturePath(name)));
const identity = (name: string) => readPkcs12(fixture(`${name}.pkcs12`), 'geheim');

// `rsa-3des` stands here twice because two holders can open it; the search for a fitting entry
// must work for either.
test.each([
  ['rsa-aes256', 'rsa', 'other'],
  ['rsa-aes192', 'rsa', 'other'],
  ['rsa-3des', 'rsa', 'p256'],
  ['rsa-3des', 'other', 'p256'],
  ['rsa-rc2', 'rsa', 'other'],
  ['rsa-rc2-40', 'rsa', 'other'],
  ['rsa-oaep', 'rsa', 'other'],
  ['rsa-stream', 'rsa', 'other'],
  ['p256-sha1', 'p256', 'p521'],
  ['p384-aes192', 'p384', 'rsa'],
  ['p521-sha512', 'p521', 'p256'],
  ['p521-cofactor', 'p521', 'p256'],
])('OpenSSL’s envelope %s opens for %s but not for %s', async (name, holder, stranger) => {
  const envelope = fixture(`${name}.envelope`);
  expect(decodeLatin1(await openEnvelope(envelope, await identity(holder)))).toBe('Inhalt');
  const other = await identity(stranger);
  await expect(openEnvelope(envelope, other)).rejects.toThrow(
    'Das Dokument ist nicht für dieses Zertifikat verschlüsselt.',
  );
});

test.each(['rsa', 'p256', 'p384', 'p521'])('OpenSSL opens our envelope for %s', async (name) => {
  const holder = await identity(name);
  const envelope = await createEnvelope(encodeLatin1('Grüße'), holder.certificate);
  expect(envelopeRecipients(envelope)).toEqual([
    { issuerDer: holder.certificate.issuerDer, serial: holder.certificate.serial },
  ]);
  const decrypt = [
    'cms',
    '-decrypt',
    '-binary',
    '-inform',
    'DER',
    '-in',
    'envelope',
    '-keyform',
    'DER',
    '-inkey',
    'key',
  ];
  // The judge gets `envelope` and `key` as files under the names used in the arguments, and
  // `plain` is read back.
  const { files, stderr } = await runJudge('openssl', [...decrypt, '-out', 'plain'], { envelope, key: holder.pkcs8 });
  expect(stderr).toBe('');
  expect(files.plain).toEqual(encodeLatin1('Grüße'));
});

test('RSA padding takes what fits and refuses more', async () => {
  const key = readRsaPrivateKey((await identity('rsa')).pkcs8);
  // A 256-byte modulus less 11 bytes of PKCS#1 v1.5 overhead (three fixed, at least eight random)
  // leaves 245.
  const longest = crypto.getRandomValues(new Uint8Array(245));
  const encrypted = rsaPkcs1Encrypt(key, longest);
  expect(encrypted).toHaveLength(256);
  expect(rsaPkcs1Decrypt(key, encrypted)).toEqual(longest);
  expect(() => rsaPkcs1Encrypt(key, new Uint8Array(246))).toThrow('Die Nachricht ist für diesen Schlüssel zu lang.');
  // This number exceeds any 2048-bit modulus, so it can't be a ciphertext; the answer is null, not
  // an exception.
  expect(rsaPkcs1Decrypt(key, new Uint8Array(256).fill(0xff))).toBeNull();
});

test('key wrapping gives the published value for 192 bits', () => {
  // RFC 3394, section 4.4
  const wrappingKey = fromHex('000102030405060708090a0b0c0d0e0f1011121314151617');
  const key = fromHex('00112233445566778899aabbccddeeff0001020304050607');
  const wrapped = aesKeyWrap(wrappingKey, key);
  expect(toHex(wrapped)).toBe('031d33264e15d33268f24ec260743edce1c6c7ddee725a936ba814915c6762d2');
  expect(aesKeyUnwrap(wrappingKey, wrapped)).toEqual(key);
  // `with` changes one byte in a copy, 0x26 to 0, which the unwrapping's integrity check must
  // notice.
  expect(aesKeyUnwrap(wrappingKey, wrapped.with(3, 0))).toBeNull();
});
