/** Protects a finished document with a password. */

import { PDFSecurity } from '@cantoo/pdf-lib';
import { dropPdfAClaim } from '../catalog-metadata.ts';
import { loadPdf, prepareForSaving, WRITE_OPTIONS } from '../document.ts';
import { encryptionKeyOf } from '../library/private-members.ts';
import { PdfError } from '../pdf-error.ts';
import { aes256Pieces, encryptObjects } from './encrypt-objects.ts';
import type { PasswordProtection } from './protection-record.ts';

/**
 * AES-256 over every text and stream. The library's own encryption isn't used: it leaves the texts of pages, notes and
 * bookmarks readable. `password` opens the bytes when they are still encrypted.
 */
export async function encryptWithPassword(
  bytes: Uint8Array,
  protection: PasswordProtection,
  password?: string,
): Promise<Uint8Array> {
  const { userPassword = '', ownerPassword, permissions } = protection;
  if (!userPassword && !ownerPassword) throw new PdfError('encryption', 'Zum Schützen fehlt ein Kennwort.');
  const doc = await loadPdf(bytes, password);
  dropPdfAClaim(doc);
  await prepareForSaving(doc);
  const security = PDFSecurity.create(doc.context, { userPassword, ownerPassword, permissions, algorithm: 'AES-256' });
  await encryptObjects(doc.context, aes256Pieces(encryptionKeyOf(security)));
  security.encrypt();
  // Object streams would need to be encrypted while they are written.
  return doc.save({ ...WRITE_OPTIONS, useObjectStreams: false });
}
