/** Sets what saving encrypts a document with. Its bytes don't change, so there is no step to undo but the notice's. */

import { type Certificate, readCertificates } from '../../../crypto/certificate.ts';
import { displayName } from '../../../crypto/names.ts';
import { readPdfAPart } from '../../../pdf/catalog-metadata.ts';
import { isCertificateProtection, type Protection } from '../../../pdf/encryption/protection-record.ts';
import { notify } from '../../../ui/notify.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { notifyWithUndo } from '../../../workspace/documents/undo.ts';
import { readFileBytes } from '../../../workspace/files/files.ts';
import { createCertificateLock } from '../certificate-lock.ts';

/** Saving takes the mark away, as an archive takes no encrypted files. */
async function noteLostArchiveMark(documentId: string): Promise<void> {
  // A document closed in the meantime gives an empty object, and one without metadata gives none
  // here. Both end as an empty text below.
  const { metadata } = (await getDocument(documentId)?.proxy.getMetadata()) ?? {};
  const part = readPdfAPart(metadata?.getRaw() ?? '');
  if (part)
    notify.info(
      `Das Dokument ist als PDF/A-${part} gekennzeichnet. Verschlüsselt gespeichert verliert es das Kennzeichen.`,
    );
}

/**
 * Marked as changed although its bytes are the same, because the protection takes effect only when
 * the document is saved. Undoing goes through here too and leaves the mark set.
 */
function patchProtection(documentId: string, protection: Protection | undefined): void {
  documentStore.getState().patch(documentId, { protection, dirty: true });
}

export function setProtection(documentId: string, protection: Protection | undefined, notice: string): void {
  // Read before the patch: undoing puts this value back, and the next check needs to know whether
  // there was any protection.
  const before = getDocument(documentId)?.protection;
  patchProtection(documentId, protection);
  // Only the step from unprotected to protected costs the mark, so changing a password doesn't
  // repeat the notice. It isn't awaited, as reading the metadata must not hold up the change.
  if (protection && !before) void noteLostArchiveMark(documentId);
  notifyWithUndo(
    documentId,
    notice,
    () => patchProtection(documentId, before),
    (record) => record.protection,
  );
}

/**
 * A filter that also tells the user why a certificate is dropped, or what is odd about one that is
 * kept.
 */
function isUsable({ subject, key, notAfter }: Certificate): boolean {
  const name = displayName(subject);
  // Dropped before any envelope is made: createCertificateLock makes them all together, and a
  // single failure there would lose the whole batch.
  if (key.type === 'other') {
    notify.error(
      `${name}: Verschlüsseln geht für Zertifikate mit RSA-Schlüssel oder elliptischem Schlüssel (P-256, P-384, P-521).`,
    );
    return false;
  }
  // Expiry is no obstacle to encrypting, so this informs and the certificate stays.
  if (notAfter < new Date()) {
    notify.info(`Das Zertifikat von ${name} ist abgelaufen. Das Dokument lässt sich trotzdem damit öffnen.`);
  }
  return true;
}

async function certificatesIn(file: File): Promise<Certificate[]> {
  // A file that can't be read counts as holding no certificates, so the other files picked with it
  // are still added.
  try {
    return readCertificates(await readFileBytes(file)).filter(isUsable);
  } catch {
    notify.error(`„${file.name}“ ist keine Zertifikatsdatei.`);
    return [];
  }
}

/** Earlier recipients stay; a password doesn't. */
export async function addRecipients(documentId: string, files: readonly File[]): Promise<void> {
  // A file may hold several certificates, hence the flattening; the order of the files is kept. If
  // nothing usable is left, the reasons have been shown already and the protection stays as it
  // was.
  const certificates = (await Promise.all(files.map(certificatesIn))).flat();
  if (certificates.length === 0) return;
  const protection = getDocument(documentId)?.protection;
  // With a certificate protection, its secret and envelopes are carried on. With a password or
  // nothing, this is undefined and createCertificateLock draws a new secret.
  const current = isCertificateProtection(protection) ? protection : undefined;
  const lock = await createCertificateLock(certificates, current?.lock);
  // Has to come before the patch, after which the document would always count as protected.
  if (!getDocument(documentId)?.protection) void noteLostArchiveMark(documentId);
  // Names are appended in the order in which the lock appends its envelopes, one for each
  // certificate.
  const names = [...(current?.names ?? []), ...certificates.map(({ subject }) => displayName(subject))];
  patchProtection(documentId, { kind: 'certificates', lock, names });
  // Counts what this call added, not the total: two joining three are announced as "2 Empfänger".
  const added = certificates.length === 1 ? 'Ein Empfänger' : `${certificates.length} Empfänger`;
  notify.ok(`${added} hinzugefügt. Beim Speichern wird das Dokument für sie verschlüsselt.`);
}
