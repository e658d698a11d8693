/*
 * Opens stored certificate files and small files built in memory with readPkcs12, and checks the
 * key derivation beneath it against known output. The first two tables cover success, a wrong
 * password and the messages for files that can't serve. The describe block opens two stored
 * identities and a chain once, then wraps their keys and certificates in hand-made bags. So its
 * tests can choose the order of the bags, the key ids and the encryption, and they share these
 * values without changing them.
 */
import { createCipheriv, createPrivateKey, pbkdf2Sync } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { describe, expect, test } from 'vitest';
import { concatBytes, encodeLatin1, fromHex, toHex } from '../formats/bytes.ts';
import { readCertificates } from './certificate.ts';
import {
  derAlgorithmIdentifier,
  derContextTlv,
  derInteger,
  derOctetString,
  derOid,
  derSequence,
  derSet,
} from './der.ts';
import { CMS_OIDS } from './oids.ts';
import { pkcs12DeriveKey } from './password-based.ts';
import { readPkcs12 } from './pkcs12.ts';

/**
 * Resolved against this module, so the directory in which the tests are started doesn't matter.
 */
const fixture = (name: string) => new Uint8Array(readFileSync(new URL(`fixtures/${name}`, import.meta.url)));

// An empty object in the last column matches every algorithm. Those rows still check the subject,
// the locked key and the refusal of a wrong password.
test.each([
  ['rsa.pkcs12', 'geheim', 'Jörg Müßig', { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' }],
  ['rsa-old.pkcs12', 'geheim', 'Jörg Müßig', {}],
  ['rsa-3des.pkcs12', 'geheim', 'Jörg Müßig', {}],
  ['rsa-aes192.pkcs12', 'geheim', 'Jörg Müßig', {}],
  ['rsa-no-mac.pkcs12', 'geheim', 'Jörg Müßig', {}],
  ['rsa-empty.pkcs12', '', 'Jörg Müßig', {}],
  ['p256.pkcs12', 'geheim', 'Kurve 256', { name: 'ECDSA', hash: 'SHA-256', namedCurve: 'P-256' }],
  ['p384.pkcs12', 'geheim', 'Kurve 384', { name: 'ECDSA', hash: 'SHA-384', namedCurve: 'P-384' }],
  ['p521.pkcs12', 'geheim', 'Kurve 521', { name: 'ECDSA', hash: 'SHA-512', namedCurve: 'P-521' }],
])('%s opens with its password and no other', async (name, password, subject, algorithm) => {
  const identity = await readPkcs12(fixture(name), password);
  expect(identity.certificate.subject.CN).toBe(subject);
  expect(identity.algorithm).toMatchObject(algorithm);
  expect(identity.key.extractable).toBe(false);
  // In a file without a MAC this error has to come from the failed decryption. Both ways end in
  // WrongPasswordError, so one text covers them.
  await expect(readPkcs12(fixture(name), `${password}x`)).rejects.toThrow(
    'Das Kennwort passt nicht zu dieser Zertifikatsdatei.',
  );
});

test.each([
  ['only-certificates.pkcs12', 'Die Datei enthält keinen privaten Schlüssel, nur Zertifikate.'],
  ['only-key.pkcs12', 'Die Datei enthält kein Zertifikat.'],
  ['ed25519.pkcs12', 'Die Schlüsselart dieses Zertifikats wird nicht unterstützt.'],
  ['pss.pkcs12', 'Der private Schlüssel in der Datei lässt sich nicht verwenden.'],
  ['rsa.cer', 'Die Datei ist keine Zertifikatsdatei im Format PKCS #12 (.p12, .pfx).'],
])('%s tells why it can not serve', async (name, message) => {
  // toThrow looks for a part of the message, so the text for an unsupported kind of key may stop
  // before the list of possible kinds.
  await expect(readPkcs12(fixture(name), 'geheim')).rejects.toThrow(message);
});

test('derives keys as OpenSSL does', async () => {
  // openssl kdf PKCS12KDF, over several output blocks
  const password = fromHex('00670065006800650069006d0000');
  // The password goes in as finished bytes, two zero bytes at the end included, because
  // pkcs12DeriveKey adds none itself.
  const derive = (purpose: 1 | 2 | 3, length: number, hash: 'SHA-1' | 'SHA-512') =>
    pkcs12DeriveKey(password, fromHex('0102030405060708'), purpose, 1000, length, hash);
  // A SHA-1 digest has 20 bytes, so 50 bytes take three blocks with the last one cut to 10. Blocks
  // after the first depend on the carry arithmetic that changes the input.
  expect(toHex(await derive(1, 50, 'SHA-1'))).toBe(
    '1343c3805f305b0c497d00bc0d63aa69ef547fa72f44edde3061777b7c4a269437f787c29d5b2454a616626bd0950c1d74a7',
  );
  // With SHA-512 the input pieces are 128 bytes but the digest 64, so each digest is repeated
  // within a piece. 100 bytes take two blocks.
  expect(toHex(await derive(3, 100, 'SHA-512'))).toBe(
    '6f4c777dd140f4cbcb9ef39684eb68ce4a09b8c38fb4a43285babd9a92554ba39cea9db5304ebad3f9a345642145bdb9953982bd577b90cb6879c343d3bf9a1b2f9b1b304a5c7d6f18f8456c632a129522aec36804a56f5b8f97618370cef00fc6884bb8',
  );
});

// Vitest waits for this async callback while it collects the tests, so the identities below are
// ready before the first test is registered.
describe('files of other programs', async () => {
  const { certificate, chain, pkcs8 } = await readPkcs12(fixture('rsa.pkcs12'), 'geheim');
  // The order in the file counts: the issuing authority comes first, then its root.
  const [authority, root] = readCertificates(fixture('chain.pem'));
  const { certificate: stranger, pkcs8: otherKey } = await readPkcs12(fixture('other.pkcs12'), 'geheim');

  // The content has to be a complete octet string with its own tag and length, since it's put into
  // the [0] wrapper as it stands.
  const dataInfo = (content: Uint8Array) => derSequence(derOid(CMS_OIDS.data), derContextTlv(0, content));
  const bag = (oid: string, value: Uint8Array, keyId?: number) => {
    // Built even without a key id, with 0 as a filler, but then left out of the bag below. A key
    // id of 0 therefore differs from none.
    const attribute = derSequence(derOid('1.2.840.113549.1.9.21'), derSet(derOctetString(Uint8Array.of(keyId ?? 0))));
    return derSequence(derOid(oid), derContextTlv(0, value), ...(keyId === undefined ? [] : [derSet(attribute)]));
  };
  const keyBag = (keyId?: number, key = pkcs8) => bag('1.2.840.113549.1.12.10.1.1', key, keyId);
  const certBag = ({ der }: { der: Uint8Array }, keyId?: number) => {
    const value = derSequence(derOid('1.2.840.113549.1.9.22.1'), derContextTlv(0, derOctetString(der)));
    return bag('1.2.840.113549.1.12.10.1.3', value, keyId);
  };
  // There is no third element, so readPkcs12 finds no MAC to check. With plain key bags nothing is
  // encrypted either, and the empty password of `names` will do.
  const file = (...bags: Uint8Array[]) => {
    const contents = derSequence(dataInfo(derOctetString(derSequence(...bags))));
    return derSequence(derInteger(3), dataInfo(derOctetString(contents)));
  };
  // Gives the signer first, then the rest in the order of the chain.
  const names = async (bytes: Uint8Array, password = '') => {
    const identity = await readPkcs12(bytes, password);
    return [identity.certificate, ...identity.chain].map(({ subject }) => subject.CN);
  };

  test('the certificate that ends the chain signs, the others keep their order', async () => {
    expect(chain.map(({ subject }) => subject.CN)).toEqual(['Ausgabestelle', 'Wurzel']);
    // No bag has a key id, so the fit between key and certificate decides. The root stands before
    // the authority here to show that the chain follows the file and isn't sorted by issuer.
    expect(await names(file(keyBag(), certBag(root), certBag(authority), certBag(certificate)))).toEqual([
      'Jörg Müßig',
      'Wurzel',
      'Ausgabestelle',
    ]);
  });

  test('a certificate that does not fit the key never signs, whatever the file says', async () => {
    expect((await names(file(keyBag(), certBag(stranger), certBag(certificate))))[0]).toBe('Jörg Müßig');
    // The key id points to the stranger, but certificates that don't fit the key are dropped
    // before ids are compared.
    expect((await names(file(keyBag(1), certBag(stranger, 1), certBag(certificate, 2))))[0]).toBe('Jörg Müßig');
    await expect(names(file(keyBag(1), certBag(stranger, 1)))).rejects.toThrow(
      'Der private Schlüssel in der Datei lässt sich nicht verwenden.',
    );
  });

  test('of two keys the one is taken that serves the purpose', async () => {
    // The stranger's key comes first, so it's the answer without a wish and also when no
    // certificate meets the wish.
    const bytes = file(keyBag(1, otherKey), keyBag(2), certBag(stranger, 1), certBag(certificate, 2));
    const holder = async (wanted?: string) => {
      // Passing undefined brings in the default of `suits`, which accepts every certificate.
      const identity = await readPkcs12(bytes, '', wanted ? ({ subject }) => subject.CN === wanted : undefined);
      return identity.certificate.subject.CN;
    };
    expect(await Promise.all([holder(), holder('Jörg Müßig'), holder('Niemand')])).toEqual([
      'Andere Person',
      'Jörg Müßig',
      'Andere Person',
    ]);
  });

  test('split octet strings are joined', async () => {
    const contents = derSequence(dataInfo(derOctetString(derSequence(keyBag(), certBag(certificate)))));
    // The cut goes through the middle of the outer sequence, so the first part can't be parsed
    // until the second is joined to it.
    const parts = [contents.subarray(0, 500), contents.subarray(500)].map(derOctetString);
    // A constructed octet string of indefinite length: its header gives no size, and two zero
    // bytes end it.
    const split = concatBytes(fromHex('2480'), ...parts, fromHex('0000'));
    expect(await names(derSequence(derInteger(3), dataInfo(split)))).toEqual(['Jörg Müßig']);
  });

  test('a password taken as UTF-16 opens the key too', async () => {
    const password = 'Müßig';
    const salt = encodeLatin1('salz');
    const iv = new Uint8Array(16);
    // Node writes UTF-16 with the low byte first, and swap16 turns that into the high byte first
    // that utf16Bytes gives. The 10 rounds and SHA-256 must agree with the parameters written
    // below, and 32 bytes is the key length of AES-256.
    const secret = pbkdf2Sync(Buffer.from(password, 'utf16le').swap16(), salt, 10, 32, 'sha256');
    const cipher = createCipheriv('aes-256-cbc', secret, iv);
    const encrypted = concatBytes(cipher.update(pkcs8), cipher.final());
    const derivation = derSequence(derOctetString(salt), derInteger(10), derAlgorithmIdentifier('1.2.840.113549.2.9'));
    const scheme = derSequence(
      derAlgorithmIdentifier('1.2.840.113549.1.5.12', derivation),
      derAlgorithmIdentifier('2.16.840.1.101.3.4.1.42', derOctetString(iv)),
    );
    const shrouded = derSequence(derAlgorithmIdentifier('1.2.840.113549.1.5.13', scheme), derOctetString(encrypted));
    const bytes = file(bag('1.2.840.113549.1.12.10.1.2', shrouded), certBag(certificate));
    // The UTF-8 form is tried first and gives a wrong key: "Müßig" has 7 bytes there, but 10 in
    // UTF-16. The second attempt opens the bag.
    expect(await names(bytes, password)).toEqual(['Jörg Müßig']);
    await expect(names(bytes, 'Mussig')).rejects.toThrow('Das Kennwort passt nicht');
  });

  test('an elliptic key without its public part fits its certificate', async () => {
    const identity = await readPkcs12(fixture('p384.pkcs12'), 'geheim');
    // The platform key of an identity can't be exported, so the private number `d` is taken from
    // the PKCS#8 bytes by way of Node.
    const { d } = createPrivateKey({ key: Buffer.from(identity.pkcs8), format: 'der', type: 'pkcs8' }).export({
      format: 'jwk',
    });
    // Just the version and the private number, without the optional public key. fitsKey then
    // depends on the platform to work out the point.
    const key = derSequence(derInteger(1), derOctetString(Buffer.from(d!, 'base64url')));
    const algorithm = derAlgorithmIdentifier('1.2.840.10045.2.1', derOid('1.3.132.0.34'));
    const bare = bag('1.2.840.113549.1.12.10.1.1', derSequence(derInteger(0), algorithm, derOctetString(key)));
    expect(await names(file(bare, certBag(stranger), certBag(identity.certificate)))).toEqual([
      'Kurve 384',
      'Andere Person',
    ]);
  });
});
