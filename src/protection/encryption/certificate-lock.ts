/** The lock of a document that only the owners of certain certificates can open: one secret, wrapped for each. */

import type { Certificate } from '../../crypto/certificate.ts';
import { createEnvelope, type EnvelopeRecipient, envelopeRecipients } from '../../crypto/envelope.ts';
import { concatBytes } from '../../formats/bytes.ts';
import type { CertificateLock } from '../../pdf/encryption/protection-record.ts';

export const SEED_BYTES = 20;

/** After the seed each envelope holds the recipient's permissions: all of them. */
const ALL_PERMISSIONS = Uint8Array.of(0xff, 0xff, 0xff, 0xff);

/** Another certificate may open the document. */
export class NotEncryptedForCertificateError extends Error {
  override name = 'NotEncryptedForCertificateError';
  constructor() {
    super(
      'Das Dokument ist nicht für dieses Zertifikat verschlüsselt. Wähle die Zertifikatsdatei, für die es bestimmt ist.',
    );
  }
}

/** Adds the certificates to a lock, or makes a new one for them. */
export async function createCertificateLock(
  certificates: readonly Certificate[],
  existing?: CertificateLock,
): Promise<CertificateLock> {
  const seed = existing?.seed ?? crypto.getRandomValues(new Uint8Array(SEED_BYTES));
  const content = concatBytes(seed, ALL_PERMISSIONS);
  const added = await Promise.all(certificates.map((certificate) => createEnvelope(content, certificate)));
  return { seed, envelopes: [...(existing?.envelopes ?? []), ...added] };
}

export function lockRecipients(lock: CertificateLock): EnvelopeRecipient[] {
  return lock.envelopes.flatMap(envelopeRecipients);
}
