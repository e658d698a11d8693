/*
 * Signs a PDF that is already encrypted for a certificate, then checks the signature on the
 * decrypted copy. Byte range and digest are taken over the encrypted bytes, so decrypting moves
 * and changes what was signed. That is why keepOriginal ties the file as it came, with its lock,
 * to the decrypted bytes before checkSignatures reads them.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readPkcs12 } from '../crypto/pkcs12.ts';
import { createPdf, savePdf } from '../pdf/document.ts';
import { keepOriginal } from '../pdf/encryption/original-file.ts';
import { pdfText } from '../pdf/pdf-strings.ts';
import { encryptForCertificates } from '../protection/encryption/certificate-encryption.ts';
import { createCertificateLock } from '../protection/encryption/certificate-lock.ts';
import { decryptDocument } from '../protection/encryption/encrypted-document.ts';
import { PLACEHOLDERS, prepareByteRange } from '../signing/digital/byte-range.ts';
import { addSignatureField, signedForm } from '../signing/digital/signature-field.ts';
import { buildSignedData } from '../signing/digital/signed-data.ts';
import { checkSignatures } from './signature-checks.ts';
import { classifySignature } from './signature-state.ts';

const fixture = new URL('../crypto/fixtures/rsa.pkcs12', import.meta.url);

test('a signature in a document for certificates is checked against the file as it came', async () => {
  const identity = await readPkcs12(new Uint8Array(readFileSync(fixture)), 'geheim');
  const lock = await createCertificateLock([identity.certificate]);
  const doc = await createPdf();
  const value = { Type: 'Sig', SubFilter: 'ETSI.CAdES.detached', ...PLACEHOLDERS, Reason: pdfText('Geprüft') };
  addSignatureField(doc, signedForm(doc), doc.addPage(), [0, 0, 0, 0], doc.context.register(doc.context.obj(value)));
  // Encryption has to come first: the digest must cover the bytes that end up in the file.
  const { digest, fill } = prepareByteRange(await encryptForCertificates(await savePdf(doc), lock), 0);
  const file = fill(await buildSignedData(identity, await digest('SHA-256')));

  const stateOf = async (original: Uint8Array) => {
    const { bytes } = await decryptDocument(file, identity);
    keepOriginal(bytes, { file: original, lock });
    const { signatures } = await checkSignatures(bytes);
    return [signatures[0].reason, classifySignature(signatures[0])];
  };
  expect(await stateOf(file)).toEqual(['Geprüft', 'intact']);
  // Flips the lowest bit of byte 12 in a copy. The decrypted bytes still come from the untouched
  // file, so only the kept original can turn the verdict.
  expect((await stateOf(file.with(12, file[12] ^ 1)))[1]).toBe('invalid');
});
