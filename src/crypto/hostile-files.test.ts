import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { concatBytes, decodeLatin1 } from '../formats/bytes.ts';
import { parseDer } from './asn1.ts';
import { readCertificates } from './certificate.ts';
import { openEnvelope } from './envelope.ts';
import { damagedCopies } from './fixtures/damage.ts';
import { readPkcs12 } from './pkcs12.ts';

const fixture = (name: string) => new Uint8Array(readFileSync(new URL(`fixtures/${name}`, import.meta.url)));

/** What the calls that succeed give; all others must fail with an error, and none may hang. */
async function outcomes<T>(files: Iterable<Uint8Array>, read: (file: Uint8Array) => T | Promise<T>): Promise<T[]> {
  const results: T[] = [];
  for (const file of files) {
    try {
      results.push(await read(file));
    } catch (error) {
      expect(error).toBeInstanceOf(Error);
    }
  }
  return results;
}

test('damaged certificates are read or refused', async () => {
  const readable = await outcomes(damagedCopies(fixture('rsa.cer'), 5000), readCertificates);
  expect(readable.length).toBeGreaterThan(100);
});

test('a damaged certificate file opens only with the key and the certificate it was made with', async () => {
  for (const name of ['p256.pkcs12', 'rsa-old.pkcs12']) {
    const file = fixture(name);
    const whole = await readPkcs12(file, 'geheim');
    // The seal at the end stays whole: a made-up digest in it switches it off.
    const sealed = file.length - parseDer(file).children[2].der.length;
    const copies = [...damagedCopies(file.subarray(0, sealed), 400)];
    const files = copies.map((copy) => concatBytes(copy, file.subarray(sealed)));
    for (const { certificate, pkcs8 } of await outcomes(files, (bytes) => readPkcs12(bytes, 'geheim'))) {
      expect(certificate.der).toEqual(whole.certificate.der);
      expect(pkcs8).toEqual(whole.pkcs8);
    }
    await outcomes(damagedCopies(file, 100, 2), (bytes) => readPkcs12(bytes, 'geheim'));
  }
});

test('a damaged envelope is refused or gives its content', async () => {
  for (const [name, holder] of [
    ['p256-sha1', 'p256'],
    ['rsa-aes256', 'rsa'],
  ]) {
    const identity = await readPkcs12(fixture(`${holder}.pkcs12`), 'geheim');
    const opened = await outcomes(damagedCopies(fixture(`${name}.envelope`), 400), (file) =>
      openEnvelope(file, identity),
    );
    // The cipher itself has no seal: a changed start value or block shows in the text, which is still its length.
    for (const content of opened) expect(content.length).toBeLessThan(17);
    expect(opened.map(decodeLatin1)).toContain('Inhalt');
  }
});
