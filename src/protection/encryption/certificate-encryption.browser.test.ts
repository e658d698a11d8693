import { PDFHexString, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import { fromBase64 } from '../../formats/bytes.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { decryptForCertificate, encryptForCertificates, isCertificateEncrypted } from './certificate-encryption.ts';
import { createCertificateLock, NotEncryptedForCertificateError } from './certificate-lock.ts';

async function identity(name: string) {
  const file = await commands.readFile(`src/crypto/fixtures/${name}.pkcs12`, 'base64');
  return readPkcs12(fromBase64(file), 'geheim');
}

test('browsers read every kind of certificate file, and documents open in a worker', async () => {
  const holders = await Promise.all(['rsa', 'rsa-old', 'rsa-aes192', 'p256', 'p384', 'p521'].map(identity));
  const lock = await createCertificateLock(holders.map(({ certificate }) => certificate));
  const doc = await createPdf();
  doc.addPage();
  doc.catalog.set(PDFName.of('Note'), PDFHexString.fromText('Grüße'));
  const encrypted = await encryptForCertificates(await savePdf(doc), lock);
  expect(await isCertificateEncrypted(encrypted)).toBe(true);
  for (const holder of [holders[1], holders[5]]) {
    const { bytes, lock: found } = await decryptForCertificate(encrypted, holder);
    expect((await loadPdf(bytes)).catalog.lookup(PDFName.of('Note'), PDFHexString).decodeText()).toBe('Grüße');
    expect(found).toEqual(lock);
  }
  const stranger = await identity('other');
  await expect(decryptForCertificate(encrypted, stranger)).rejects.toBeInstanceOf(NotEncryptedForCertificateError);
});
