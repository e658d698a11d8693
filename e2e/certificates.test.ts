/*
 * Walks a PDF encrypted for certificate holders through the program in a browser. Both tests build
 * their input with the source's own encryption functions, from PKCS#12 fixtures that share one
 * password. The first opens such a file through the certificate dialog, saves it and decrypts the
 * result with another holder's key. The second stores the same kind of bytes inside an ordinary
 * PDF, which has to open like any other.
 */
import { readFileSync } from 'node:fs';
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { afterAll, expect, test } from 'vitest';
import { readPkcs12 } from '../src/crypto/pkcs12.ts';
import { encryptForCertificates } from '../src/protection/encryption/certificate-encryption.ts';
import { createCertificateLock } from '../src/protection/encryption/certificate-lock.ts';
import { decryptDocument } from '../src/protection/encryption/encrypted-document.ts';
import {
  asFile,
  chooseFiles,
  closeBrowser,
  makePdf,
  openFiles,
  openProgram,
  savedBytes,
  type WalkFile,
} from './program.ts';

afterAll(closeBrowser);

const certificateFile = (name: string) =>
  readFileSync(new URL(`../src/crypto/fixtures/${name}.pkcs12`, import.meta.url));
const identity = (name: string) => readPkcs12(new Uint8Array(certificateFile(name)), 'geheim');

/**
 * The lock takes the certificates of `rsa` and `p521`, so either key opens the result, while
 * `other` is left out and can serve as the stranger. The 2 asks for two pages, which the first
 * test counts again after saving.
 */
async function encryptedPdf(name: string): Promise<{ file: WalkFile; bytes: Uint8Array }> {
  const holders = await Promise.all([identity('rsa'), identity('p521')]);
  const lock = await createCertificateLock(holders.map(({ certificate }) => certificate));
  const { buffer } = (await makePdf(name, 2)) as { buffer: Buffer };
  const bytes = await encryptForCertificates(new Uint8Array(buffer), lock);
  return { file: asFile(name, bytes), bytes };
}

test('a document for certificates opens with its file and password, and is saved for the same people', async () => {
  const { page, errors } = await openProgram();
  const { file } = await encryptedPdf('Vertrag.pdf');
  await chooseFiles(page, file, () => page.locator('header').getByRole('button', { name: 'Öffnen' }).click());
  const dialog = page.getByRole('dialog', { name: 'Für Zertifikate verschlüsselt' });

  // The pattern for the button has two halves because the dialog is answered several times: it
  // matches the invitation to choose a file as well as a name ending in .p12.
  const answer = async (name: string, password: string) => {
    const chosen = { name: `${name}.p12`, mimeType: 'application/x-pkcs12', buffer: certificateFile(name) };
    await chooseFiles(page, chosen, () =>
      dialog.getByRole('button', { name: /Zertifikatsdatei wählen|\.p12/ }).click(),
    );
    await dialog.getByLabel('Kennwort der Zertifikatsdatei').fill(password);
    await dialog.getByRole('button', { name: 'Öffnen', exact: true }).click();
  };
  // The password is right here, so the refusal can only come from the certificate. The next answer
  // turns this round: a right certificate with a wrong password. Both have to leave the dialog
  // open for another try.
  await answer('other', 'geheim');
  await dialog.getByText('Das Dokument ist nicht für dieses Zertifikat verschlüsselt.').waitFor();
  await answer('p521', 'falsch');
  await dialog.getByText('Das Kennwort passt nicht zu dieser Zertifikatsdatei.').waitFor();
  await answer('p521', 'geheim');
  await page.locator('.pdfViewer .page[data-loaded] canvas').first().waitFor();

  const saved = await savedBytes(page);
  // Opened with `p521` but decrypted with `rsa`: saving must have kept the other holder too, not
  // just the one who opened the file.
  const { bytes } = await decryptDocument(saved, await identity('rsa'));
  expect((await PDFDocument.load(bytes)).getPageCount()).toBe(2);
  expect(errors).toEqual([]);
});

test('a document that only has such a file attached opens without a question', async () => {
  const { page, errors } = await openProgram();
  const { bytes } = await encryptedPdf('Anlage.pdf');
  const doc = await PDFDocument.create();
  doc.addPage();
  // As some programs attach files: without compression.
  doc.catalog.set(PDFName.of('Attached'), doc.context.register(doc.context.stream(bytes)));
  const buffer = Buffer.from(await doc.save({ useObjectStreams: false }));
  // Guards the test itself: if the marker of the encryption were not readable in the outer file,
  // opening without a question would prove nothing.
  expect(buffer.includes('/Adobe.PubSec')).toBe(true);
  await openFiles(page, { name: 'Brief.pdf', mimeType: 'application/pdf', buffer });
  expect(errors).toEqual([]);
});
