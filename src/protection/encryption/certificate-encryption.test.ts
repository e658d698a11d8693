import { createCipheriv, createDecipheriv, createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { PDFArray, PDFDict, PDFHexString, PDFName, type PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { hasJudge, runJudge } from '../../../scripts/judges/judge.ts';
import { createEnvelope } from '../../crypto/envelope.ts';
import { damagedCopies } from '../../crypto/fixtures/damage.ts';
import { rc4 } from '../../crypto/legacy-ciphers.ts';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import { concatBytes, decodeLatin1, encodeLatin1, fromHex, toHex } from '../../formats/bytes.ts';
import { createPdf, loadPdf, savePdf, WRITE_OPTIONS } from '../../pdf/document.ts';
import { encryptObjects, type PlainPiece } from '../../pdf/encryption/encrypt-objects.ts';
import { encryptForCertificates } from './certificate-encryption.ts';
import { createCertificateLock, lockRecipients } from './certificate-lock.ts';
import { decryptDocument, isPubSecDocument } from './encrypted-document.ts';

const identity = (name: string) =>
  readPkcs12(new Uint8Array(readFileSync(new URL(`../../crypto/fixtures/${name}.pkcs12`, import.meta.url))), 'geheim');
const name = (text: string) => PDFName.of(text);
const SECRET = 'Ganz (geheim) \\';

/** A page and every place where a document keeps text. */
async function makeDocument() {
  const doc = await createPdf();
  const { context, catalog } = doc;
  doc.addPage([100, 100]);
  doc.setTitle(SECRET);
  catalog.set(name('Extra'), context.register(PDFHexString.fromText(SECRET)));
  catalog.set(name('List'), context.obj([PDFHexString.fromText(SECRET), [{ Deep: PDFHexString.fromText(SECRET) }]]));
  catalog.set(name('Stream'), context.register(context.stream(SECRET, { Note: PDFHexString.fromText(SECRET) })));
  catalog.set(name('Metadata'), context.register(context.stream('<xmp>Titel</xmp>', { Type: 'Metadata' })));
  const signature = {
    ByteRange: [0, 1, 2, 3],
    Contents: PDFHexString.of('c0ffee'),
    Reason: PDFHexString.fromText(SECRET),
  };
  catalog.set(name('Signature'), context.register(context.obj(signature)));
  return doc;
}

async function readBack(bytes: Uint8Array) {
  const doc = await loadPdf(bytes);
  const { catalog } = doc;
  const text = (value: unknown) => (value as PDFString | PDFHexString).decodeText();
  const list = catalog.lookup(name('List'), PDFArray);
  const stream = catalog.lookup(name('Stream')) as PDFRawStream;
  const signature = catalog.lookup(name('Signature'), PDFDict);
  return {
    title: doc.getTitle(),
    texts: [
      text(catalog.lookup(name('Extra'))),
      text(list.get(0)),
      text(list.lookup(1, PDFArray).lookup(0, PDFDict).get(name('Deep'))),
      text(stream.dict.get(name('Note'))),
      text(signature.get(name('Reason'))),
      decodeLatin1(stream.getContents()),
    ],
    signature: signature.lookup(name('Contents'), PDFHexString).asString(),
    metadata: decodeLatin1((catalog.lookup(name('Metadata')) as PDFRawStream).getContents()),
  };
}

const WHOLE = { title: SECRET, texts: Array(6).fill(SECRET), signature: 'c0ffee', metadata: '<xmp>Titel</xmp>' };

describe('documents for certificates', async () => {
  const [rsa, p521, other] = await Promise.all(['rsa', 'p521', 'other'].map(identity));
  const lock = await createCertificateLock([rsa.certificate, p521.certificate]);
  // Object streams, as every saved document has them: they must not stay behind in the clear.
  const plain = await savePdf(await makeDocument());
  const encrypted = await encryptForCertificates(plain, lock);

  test('nothing readable stays, and either recipient gets everything back', async () => {
    const file = decodeLatin1(encrypted);
    expect(file).not.toMatch(/geheim|ObjStm|Parvela/);
    expect(file.toLowerCase()).toContain('c0ffee');
    // Both lengths in bits: with bytes in one of them, other programs can't open the document.
    expect(file.match(/\/Length 256\b/g)).toHaveLength(2);
    expect(file).toMatch(/\/ID \[ *<(\w{32})> *<\1> *\]/);
    expect(await isPubSecDocument(encrypted)).toBe(true);
    for (const holder of [rsa, p521]) {
      const decrypted = await decryptDocument(encrypted, holder);
      expect(await readBack(decrypted.bytes)).toEqual(WHOLE);
      expect(decrypted.lock).toEqual(lock);
      expect(await isPubSecDocument(decrypted.bytes)).toBe(false);
    }
  });

  test.runIf(hasJudge('openssl'))(
    'each recipient reads a page with OpenSSL and the published recipe alone',
    async () => {
      const file = decodeLatin1(encrypted);
      const envelopes = /Recipients \[([^\]]*)\]/.exec(file)![1].match(/\w+/g)!.map(fromHex);
      const [, start] = /\/Note <\w+>[^>]*>>\s*stream\r?\n()/d.exec(file)!.indices![1]!;
      const length = 16 + 16 * Math.ceil((SECRET.length + 1) / 16);
      for (const [index, holder] of [rsa, p521].entries()) {
        const decrypt = 'cms -decrypt -binary -inform DER -in envelope -keyform DER -inkey key -out plain'.split(' ');
        const { files } = await runJudge('openssl', decrypt, { envelope: envelopes[index], key: holder.pkcs8 });
        const key = createHash('sha256')
          .update(concatBytes(files.plain.subarray(0, 20), ...envelopes))
          .digest();
        const decipher = createDecipheriv('aes-256-cbc', key, encrypted.subarray(start, start + 16));
        const text = decipher.update(encrypted.subarray(start + 16, start + length), undefined, 'latin1');
        expect(text + decipher.final('latin1')).toBe(SECRET);
      }
    },
  );

  test('another certificate is told that it is the wrong one', async () => {
    await expect(decryptDocument(encrypted, other)).rejects.toThrow('Wähle die Zertifikatsdatei, für die es bestimmt');
    await expect(decryptDocument(plain, rsa)).rejects.toThrow('Das Dokument ist nicht für Zertifikate verschlüsselt.');
  });

  test('a recipient added later opens the document, and so do the earlier ones', async () => {
    const wider = await createCertificateLock([other.certificate], lock);
    expect(wider.seed).toEqual(lock.seed);
    expect(wider.envelopes.slice(0, 2)).toEqual(lock.envelopes);
    expect(lockRecipients(wider).map(({ serial }) => Number(serial.at(-1)))).toEqual([0xc3, 521 & 0xff, 7]);
    const again = await encryptForCertificates(plain, wider);
    for (const holder of [rsa, other])
      expect(await readBack((await decryptDocument(again, holder)).bytes)).toEqual(WHOLE);
  });

  test('an attached file for certificates does not make the document one', async () => {
    const doc = await createPdf();
    doc.addPage();
    doc.catalog.set(name('File'), doc.context.register(doc.context.stream(encrypted)));
    expect(await isPubSecDocument(await doc.save({ useObjectStreams: false }))).toBe(false);
  });

  /** As other programs write it, with a cipher that gives every object its own key. */
  async function encryptAsOthers(method: 'AESV2' | 'V2', options: { s4?: boolean; clearMetadata?: boolean }) {
    const doc = await makeDocument();
    const { context } = doc;
    doc.catalog.set(name('Lang'), PDFString.of('de-DE'));
    await doc.flush();
    const seed = encodeLatin1('zwanzig Bytes genau.');
    const envelope = await createEnvelope(concatBytes(seed, fromHex('fffffffc')), rsa.certificate);
    const keyLength = options.s4 ? 5 : 16;
    const hash = createHash('sha1').update(seed).update(envelope);
    if (options.clearMetadata) hash.update(fromHex('ffffffff'));
    const fileKey = hash.digest().subarray(0, keyLength);

    const encrypt = ({ ref, bytes }: PlainPiece) => {
      const text = decodeLatin1(bytes);
      if (text === 'de-DE' || (options.clearMetadata && text.startsWith('<xmp>'))) return bytes;
      const numbers = Buffer.alloc(5);
      numbers.writeUIntLE(ref.objectNumber, 0, 3);
      numbers.writeUIntLE(ref.generationNumber, 3, 2);
      const key = createHash('md5').update(fileKey).update(numbers);
      if (method === 'V2') return rc4(key.digest().subarray(0, Math.min(keyLength + 5, 16)), bytes);
      const cipher = createCipheriv('aes-128-cbc', key.update('sAlT').digest(), new Uint8Array(16));
      return concatBytes(new Uint8Array(16), cipher.update(bytes), cipher.final());
    };
    await encryptObjects(context, (pieces) => pieces.map(encrypt));
    const Recipients = [PDFHexString.fromBytes(envelope)];
    context.trailerInfo.Encrypt = context.register(
      options.s4
        ? context.obj({ Filter: 'Adobe.PubSec', SubFilter: 'adbe.pkcs7.s4', V: 1, Recipients })
        : context.obj({
            Filter: 'Adobe.PubSec',
            SubFilter: 'adbe.pkcs7.s5',
            V: 4,
            CF: { Eigener: { CFM: method, Length: 128, Recipients, EncryptMetadata: !options.clearMetadata } },
            StmF: 'Eigener',
            StrF: 'Eigener',
          }),
    );
    return doc.save({ ...WRITE_OPTIONS, useObjectStreams: false });
  }

  test('reads objects that are packed into an encrypted stream, as most programs write them', async () => {
    const { seed, envelopes } = await createCertificateLock([rsa.certificate]);
    const key = createHash('sha256').update(seed).update(envelopes[0]).digest();
    const cipher = createCipheriv('aes-256-cbc', key, new Uint8Array(16));
    const catalog = '<</Type/Catalog/Pages 2 0 R>>';
    const objects = `1 0 2 ${catalog.length} ${catalog}<</Type/Pages/Kids[]/Count 0/Note(Hallo)>>`;
    const packed = Buffer.concat([new Uint8Array(16), cipher.update(objects), cipher.final()]);
    const filter = `<</CFM/AESV3/Recipients[<${toHex(envelopes[0])}>]>>`;
    const file = [
      '%PDF-2.0',
      `3 0 obj<</Type/ObjStm/N 2/First ${objects.indexOf('<<')}/Length ${packed.length}>>stream`,
      `${packed.toString('latin1')}\nendstream endobj`,
      `4 0 obj<</Filter/Adobe.PubSec/SubFilter/adbe.pkcs7.s5/V 5/CF<</F ${filter}>>/StmF/F/StrF/F>>endobj`,
      '5 0 obj<</Type/XRef/Size 6/W[1 1 1]/Index[0 0]/Root 1 0 R/Encrypt 4 0 R/Length 0>>stream',
      '\nendstream endobj\nstartxref\n0\n%%EOF',
    ].join('\n');
    const { bytes } = await decryptDocument(encodeLatin1(file), rsa);
    const text = decodeLatin1(bytes);
    expect(text).toContain('(Hallo)');
    expect(text).not.toMatch(/ObjStm|XRef|PubSec/);
  });

  // Three seconds of work, several times that beside all the other tests.
  test('a damaged document is refused or read, and nothing hangs', async () => {
    for (const copy of damagedCopies(encrypted, 300)) {
      const answer = await decryptDocument(copy, rsa).catch((error: unknown) => error);
      expect(answer instanceof Error || (answer as { bytes: unknown }).bytes instanceof Uint8Array).toBe(true);
    }
  });

  test.each([
    ['AES with 128 bits', 'AESV2', {}],
    ['RC4 with 128 bits and clear metadata', 'V2', { clearMetadata: true }],
    ['RC4 with 40 bits in the oldest form', 'V2', { s4: true }],
  ] as const)('reads %s', async (_, method, options) => {
    const { bytes } = await decryptDocument(await encryptAsOthers(method, options), rsa);
    expect(await readBack(bytes)).toEqual(WHOLE);
    if (method === 'AESV2') {
      // Too short for an encrypted text: left in the clear by mistake, and kept.
      expect(String((await loadPdf(bytes)).catalog.lookup(name('Lang'), PDFHexString).decodeText())).toBe('de-DE');
    }
  });
});
