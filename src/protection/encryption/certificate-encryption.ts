/** Encrypts documents for the owners of certificates, and opens such documents with one. */

import { PDFHexString } from '@cantoo/pdf-lib';
import { digestBytes } from '../../crypto/digest.ts';
import type { FileIdentity } from '../../crypto/signing-identity.ts';
import { askWorker } from '../../formats/ask-worker.ts';
import { concatBytes } from '../../formats/bytes.ts';
import { dropPdfAClaim } from '../../pdf/catalog-metadata.ts';
import { loadPdf, prepareForSaving, WRITE_OPTIONS } from '../../pdf/document.ts';
import { aes256Pieces, encryptObjects } from '../../pdf/encryption/encrypt-objects.ts';
import type { CertificateLock } from '../../pdf/encryption/protection-record.ts';
import { containsKey } from '../../workspace/documents/file-marks.ts';
import { NotEncryptedForCertificateError } from './certificate-lock.ts';
import type { DecryptionAnswer, DecryptionRequest } from './decryption-worker.ts';
import type { DecryptedDocument } from './encrypted-document.ts';

/** AES-256 over every text and stream of a document that isn't encrypted yet. */
export async function encryptForCertificates(bytes: Uint8Array, lock: CertificateLock): Promise<Uint8Array> {
  const doc = await loadPdf(bytes);
  const { context } = doc;
  dropPdfAClaim(doc);
  // Also drops the old object streams, which would give away their content.
  await prepareForSaving(doc);
  const fileKey = await digestBytes('SHA-256', concatBytes(lock.seed, ...lock.envelopes));
  await encryptObjects(context, aes256Pieces(fileKey));

  context.trailerInfo.Encrypt = context.register(
    context.obj({
      Filter: 'Adobe.PubSec',
      SubFilter: 'adbe.pkcs7.s5',
      V: 5,
      Length: 256,
      CF: {
        DefaultCryptFilter: {
          Type: 'CryptFilter',
          CFM: 'AESV3',
          AuthEvent: 'DocOpen',
          // In bits here, other than for passwords: some programs derive a useless key from 32.
          Length: 256,
          Recipients: lock.envelopes.map((envelope) => PDFHexString.fromBytes(envelope)),
          EncryptMetadata: true,
        },
      },
      StmF: 'DefaultCryptFilter',
      StrF: 'DefaultCryptFilter',
    }),
  );
  if (!context.trailerInfo.ID) {
    const id = PDFHexString.fromBytes(crypto.getRandomValues(new Uint8Array(16)));
    context.trailerInfo.ID = context.obj([id, id]);
  }
  return doc.save({ ...WRITE_OPTIONS, useObjectStreams: false });
}

/** False for a document that only carries such a file as an attachment. */
export async function isCertificateEncrypted(bytes: Uint8Array): Promise<boolean> {
  return containsKey(bytes, '/Adobe.PubSec') && ((await readInWorker({ bytes })) as boolean);
}

/** The document without encryption; `NotEncryptedForCertificateError` when another certificate is needed. */
export async function decryptForCertificate(
  bytes: Uint8Array,
  { certificate, pkcs8 }: Pick<FileIdentity, 'certificate' | 'pkcs8'>,
): Promise<DecryptedDocument> {
  // Copies, because a view would take all the bytes it was read from along.
  const identity = { certificate: certificate.der.slice(), pkcs8: pkcs8.slice() };
  return (await readInWorker({ bytes, identity })) as DecryptedDocument;
}

async function readInWorker(request: DecryptionRequest): Promise<DecryptedDocument | boolean> {
  const worker = new Worker(new URL('./decryption-worker.ts', import.meta.url), { type: 'module' });
  const answer = await askWorker<DecryptionAnswer>(worker, request, {
    failure: 'Das Dokument ließ sich nicht entschlüsseln.',
  });
  if ('result' in answer) return answer.result;
  const { name, message } = answer.error;
  throw name === 'NotEncryptedForCertificateError' ? new NotEncryptedForCertificateError() : new Error(message);
}
