/*
 * Tests that signature containers and time stamps are read properly and fit their own content and
 * no other. Containers come from fixtures, from records put together here, and from the program's
 * own signing code, which OpenSSL then judges as well. They are parsed into an info object and
 * verified against one of two contents; some tests swap a field of that object in between, to
 * reach a single step of the check. The expected sentences matter as much as the verdict, because
 * they show which step refused.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { ASN1_TAG, type Asn1Node, decodeOid, parseDer } from '../../crypto/asn1.ts';
import { digestBytes } from '../../crypto/digest.ts';
import { damagedCopies } from '../../crypto/fixtures/damage.ts';
import { CMS_OIDS, OIDS } from '../../crypto/oids.ts';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import type { RemoteIdentity } from '../../crypto/signing-identity.ts';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { buildSignedData } from '../../signing/digital/signed-data.ts';
import {
  digestAttribute,
  makeContainer,
  makeHolder,
  nameOf,
  signerRecord,
  typeAttribute,
} from '../fixtures/authorities.ts';
import { parseSignedData, verifySignedData } from './signed-data.ts';
import { parseTimeStampToken, verifyTimeStampToken } from './time-stamp.ts';

const fixture = (name: string) =>
  new Uint8Array(readFileSync(new URL(`../../crypto/fixtures/${name}`, import.meta.url)));
const identity = (name: string) => readPkcs12(fixture(`${name}.pkcs12`), 'geheim');
const CONTENT = encodeLatin1('Inhalt');
/**
 * As long as `CONTENT` and different in the last letter alone, so a check of length or beginning
 * would not tell them apart.
 */
const OTHER_CONTENT = encodeLatin1('Inhalz');
/**
 * Parsing runs before there is a promise, so a malformed container throws at once instead of
 * giving a result.
 */
const check = (container: Uint8Array, content: Uint8Array) => verifySignedData(parseSignedData(container), content);

const CHANGED = 'Das Dokument wurde nach dem Signieren verändert.';

// Without signed attributes there is no message digest to compare, so other content shows only
// when the signature value itself fails. That is why `rsa-no-attributes` has another reason than
// the rest, which stop at a comparison before it.
test.each([
  ['rsa', CHANGED],
  ['rsa-key-id', CHANGED],
  ['rsa-no-attributes', 'Die Signatur passt nicht zum Zertifikat des Unterzeichners.'],
  ['rsa-enclosed', CHANGED],
  ['rsa-pss', CHANGED],
  ['pss-key', CHANGED],
  ['p256', CHANGED],
  ['p384', CHANGED],
  ['p521', CHANGED],
])('OpenSSL’s signature %s fits its content and no other', async (name, reason) => {
  const container = fixture(`${name}.signature`);
  expect(await check(container, CONTENT)).toEqual({ ok: true });
  expect(await check(container, OTHER_CONTENT)).toEqual({ ok: false, reason });
});

// `unchecked` has to be there: `verifySignedData` goes on to the cosigners after such a result,
// but not after a real failure.
test.each([
  ['rsa-no-certificate', 'Das Zertifikat des Unterzeichners fehlt in der Signatur.'],
  ['rsa-sha224', 'Das Hashverfahren der Signatur wird nicht unterstützt.'],
  ['other-curve', 'Die Schlüsselart des Unterzeichners wird nicht unterstützt.'],
])('the signature %s can’t be checked, which is no fault of it', async (name, reason) => {
  expect(await check(fixture(`${name}.signature`), CONTENT)).toEqual({ ok: false, reason, unchecked: true });
});

/**
 * Awaited at the top level because the table below needs finished containers while the tests are
 * still being collected.
 */
const anna = await makeHolder('Anna', { issuer: await makeHolder('Amt') });
const bert = await makeHolder('Bert');
/**
 * The order counts: the case with another type of content takes the digest as `attributes[1]`.
 */
const attributes = [typeAttribute(CMS_OIDS.data), await digestAttribute(CONTENT)];
const signer = await signerRecord(anna, attributes);
const FITS = { ok: true };

// Each case takes its own path. Bert's record with Anna's key fails only in the loop over
// cosigners, after the first signer has passed. Reordered attributes fail as written and fit once
// sorted. The issuer's name in another string type misses the comparison of bytes and is found by
// its words. Two digests are read as none, so even the right one doesn't help. Another content
// type is noticed only after the digest has matched.
test.each<[string, Uint8Array, object]>([
  ['a second signer', makeContainer([signer, await signerRecord(bert, attributes)], [anna, bert]), FITS],
  [
    'a second signer whose value doesn’t fit',
    makeContainer([signer, await signerRecord({ ...bert, key: anna.key }, attributes)], [anna, bert]),
    { ok: false, reason: 'Die Signatur passt nicht zum Zertifikat des Unterzeichners.' },
  ],
  [
    'attributes written in another order than signed',
    makeContainer([await signerRecord(anna, attributes, { written: attributes.toReversed() })], [anna]),
    FITS,
  ],
  [
    'the issuer’s name in another string type',
    makeContainer([await signerRecord(anna, attributes, { issuer: nameOf('Amt', 19) })], [anna]),
    FITS,
  ],
  ['an empty content', makeContainer([signer], [anna], { content: new Uint8Array() }), FITS],
  ['the content itself', makeContainer([signer], [anna], { content: CONTENT }), FITS],
  [
    'two digests, the right one last',
    makeContainer([await signerRecord(anna, [await digestAttribute(OTHER_CONTENT), ...attributes])], [anna]),
    { ok: false, reason: CHANGED },
  ],
  [
    'another type of content',
    makeContainer([await signerRecord(anna, [typeAttribute(CMS_OIDS.signedData), attributes[1]])], [anna]),
    { ok: false, reason: 'Die Signatur ist nicht nach der Norm aufgebaut.', unchecked: true },
  ],
])('a container of another program with %s', async (_, container, result) => {
  expect(await check(container, CONTENT)).toEqual(result);
  // The case with two digests names this content in its first one and `CONTENT` in its last, so
  // trusting either would let one of the two contents pass.
  expect((await check(container, OTHER_CONTENT)).ok).toBe(false);
});

test('a container tells what it holds', () => {
  const info = parseSignedData(fixture('rsa.signature'));
  const names = info.certificates.map(({ subject }) => subject.CN);
  expect(names.sort()).toEqual(['Ausgabestelle', 'Jörg Müßig', 'Wurzel']);
  expect(info.signer?.subject.CN).toBe('Jörg Müßig');
  expect(info.signingTime).toBeInstanceOf(Date);
  // A null `eContent` means that the container holds no content, so the caller must supply the
  // signed bytes.
  expect(info).toMatchObject({ contentType: CMS_OIDS.data, eContent: null, timestamped: false });
  expect(info.signingCertificateAttribute).toBe(false);
  expect(parseSignedData(fixture('p256.signature')).signingCertificateAttribute).toBe(true);
  expect(() => parseSignedData(fixture('rsa-aes256.envelope'))).toThrow('Kein SignedData.');
});

test('a value passes only under an algorithm of its key’s kind', async () => {
  const info = parseSignedData(fixture('rsa.signature'));
  // The digest still matches, so the check gets as far as the algorithm: an RSA key with an
  // identifier of the EC family counts as a misfit, not as an unknown algorithm.
  expect((await verifySignedData({ ...info, signatureAlgorithm: OIDS.ecdsaSha256 }, CONTENT)).ok).toBe(false);
});

test('a signature value of another key or of the wrong form never passes', async () => {
  const info = parseSignedData(fixture('p256.signature'));
  const stranger = (await identity('p384')).certificate;
  // The signature value fails first, so the attribute that names the signer's certificate isn't
  // consulted.
  expect((await verifySignedData({ ...info, signer: stranger }, CONTENT)).ok).toBe(false);
  // Twenty bytes cut the DER value short. The error from that isn't an `UncheckableError`, so the
  // result must come without `unchecked`.
  const broken = await verifySignedData({ ...info, signature: info.signature.subarray(0, 20) }, CONTENT);
  expect(broken).toEqual({ ok: false, reason: 'Die Signatur lässt sich nicht prüfen.' });
});

test.each([
  ['rsa', OIDS.sha256WithRsa],
  ['p256', OIDS.ecdsaSha256],
  ['p384', OIDS.ecdsaSha384],
  ['p521', OIDS.ecdsaSha512],
])('our signature for %s passes here and with OpenSSL', async (name, signatureAlgorithm) => {
  const signer = await identity(name);
  // The signing code gets only the digest, which must be made with the hash of the signer's own
  // algorithm.
  const container = await buildSignedData(signer, await digestBytes(signer.algorithm.hash, CONTENT));
  const info = parseSignedData(container);
  expect(await verifySignedData(info, CONTENT)).toEqual({ ok: true });
  expect(info).toMatchObject({ signatureAlgorithm, signingTime: null, signingCertificateAttribute: true });
  // RSA identifiers carry an explicit NULL as parameters, while ECDSA ones leave them out.
  expect(info.signatureParams?.tag).toBe(name === 'rsa' ? ASN1_TAG.NULL : undefined);
  const attributes: readonly Asn1Node[] = parseDer(info.signedAttrs!).children;
  // The whole list is compared, so an added attribute, such as a signing time, fails here too.
  expect(attributes.map((attribute) => decodeOid(attribute.children[0]))).toEqual([
    CMS_OIDS.contentType,
    CMS_OIDS.messageDigest,
    CMS_OIDS.signingCertificateV2,
  ]);
  const authorities = readFileSync(new URL('../../crypto/fixtures/chain.pem', import.meta.url));
  // The chain is still checked up to the given authorities, but without validity dates, so that
  // the fixtures don't expire.
  const trust = ['-CAfile', 'authorities', '-purpose', 'any', '-no_check_time'];
  const verify = ['cms', '-verify', '-cades', '-binary', '-inform', 'DER', '-in', 'container', '-content', 'content'];
  // The keys of this object are the file names that the arguments above refer to.
  const { stdout, stderr } = await runJudge('openssl', [...verify, ...trust], {
    container,
    content: CONTENT,
    authorities,
  });
  // OpenSSL reports its verdict on stderr and writes the verified content to stdout.
  expect(stderr).toContain('successful');
  expect(stdout).toBe('Inhalt');
});

test('a service that signs with another key is found out before the document is signed', async () => {
  const { certificate, chain, algorithm } = await identity('rsa');
  const { key } = await identity('other');
  const service: RemoteIdentity = {
    certificate,
    chain,
    algorithm,
    // Uses the algorithm that the certificate calls for, so only the key is wrong.
    sign: async (bytes) => new Uint8Array(await crypto.subtle.sign(algorithm, key, new Uint8Array(bytes))),
  };
  await expect(buildSignedData(service, await digestBytes('SHA-256', CONTENT))).rejects.toThrow(
    'Die Signatur passt nicht zum Zertifikat des Unterzeichners.',
  );
});

test('a time stamp tells its moment and fits only the stamped bytes', async () => {
  const token = fixture('full.time-stamp');
  const { info, integrity } = await verifyTimeStampToken(token, CONTENT);
  expect(integrity).toEqual({ ok: true });
  expect(info).toMatchObject({ authority: 'Zeitstelle', policy: '1.2.3.4.1', hash: 'SHA-256', serial: '1001' });
  // Only a lower bound, so a fixture made anew later still passes.
  expect(info.time.getUTCFullYear()).toBeGreaterThanOrEqual(2026);
  expect(info.nonce).toBeInstanceOf(Uint8Array);
  expect((await verifyTimeStampToken(token, OTHER_CONTENT)).integrity).toEqual({
    ok: false,
    reason: 'Der Zeitstempel gehört nicht zu diesen Daten.',
  });
  // A missing certificate doesn't keep the token from being read: the info is there with a general
  // name for the authority, and only the integrity stays open.
  expect(await verifyTimeStampToken(fixture('no-certificate.time-stamp'), CONTENT)).toMatchObject({
    info: { authority: 'Zeitstempeldienst', nonce: null },
    integrity: {
      ok: false,
      reason: 'Der Zeitstempel lässt sich nicht prüfen: Das Zertifikat des Unterzeichners fehlt in der Signatur.',
      unchecked: true,
    },
  });
  // A signature is a SignedData container as well, so the refusal must come from what it holds.
  expect(() => parseTimeStampToken(fixture('rsa.signature'))).toThrow('Das ist kein Zeitstempel.');
});

test('no damage makes a signature or a time stamp fit other bytes', async () => {
  let accepted = 0;
  for (const name of ['rsa.signature', 'rsa-no-attributes.signature', 'rsa-enclosed.signature', 'p256.signature']) {
    for (const container of damagedCopies(fixture(name), 600)) {
      // Damage may make parsing throw, which is as good an answer as a refusal.
      try {
        expect((await check(container, OTHER_CONTENT)).ok).toBe(false);
        if ((await check(container, CONTENT)).ok) accepted++;
      } catch (error) {
        expect(error).toBeInstanceOf(Error);
        // The `catch` also gets the failed `expect` from the `try` above, which would otherwise
        // pass as an ordinary parsing error.
        expect((error as Error).name).not.toBe('AssertionError');
      }
    }
  }
  for (const token of damagedCopies(fixture('full.time-stamp'), 600)) {
    // A rejection becomes a value here, so that one line can accept both an error and a negative
    // result.
    const answer = await verifyTimeStampToken(token, OTHER_CONTENT).catch((error: Error) => error);
    expect(answer instanceof Error || !answer.integrity.ok).toBe(true);
  }
  // Damage to certificates that the check doesn't need.
  expect(accepted).toBeGreaterThan(0);
});
