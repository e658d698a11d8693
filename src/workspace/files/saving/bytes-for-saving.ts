/** The bytes of a document as they leave the program: with what was typed, and with the document's protection. */

import { originalOf } from '../../../pdf/encryption/original-file.ts';
import { isCertificateProtection, type Protection } from '../../../pdf/encryption/protection-record.ts';
import { PasswordError, PdfError } from '../../../pdf/pdf-error.ts';
import type { OpenDocument } from '../../documents/document-store.ts';
import { bytesWhileTyping, confirmSignedChange } from '../../documents/edit-document.ts';
import { findKey, hasByteRange } from '../../documents/file-marks.ts';
import { isEncrypted, withoutEncryption, withoutRevisions } from '../../documents/plain-bytes.ts';
import { loadConverter } from '../../tools/contributed.ts';

async function encrypt(bytes: Uint8Array, protection: Protection, password?: string): Promise<Uint8Array> {
  if (!isCertificateProtection(protection)) {
    const { encryptWithPassword } = await import('../../../pdf/encryption/password-encryption.ts');
    return encryptWithPassword(bytes, protection, password);
  }
  const tools = await loadConverter('certificates');
  return tools.encrypt(await withoutEncryption(bytes, password), protection.lock);
}

/** A signed file that is written anew loses its earlier versions, and with them which comments were deleted from it. */
async function withDeletedNoted(bytes: Uint8Array, password?: string): Promise<Uint8Array> {
  if (!hasByteRange(bytes)) return bytes;
  const [{ savePdf }, { loadForRewriting }] = await Promise.all([
    import('../../../pdf/document.ts'),
    import('../../documents/write-change.ts'),
  ]);
  return savePdf(await loadForRewriting(bytes, password));
}

/** A file that opens without a password, but whose encryption can't be taken off, stays as it was opened. */
async function withoutRestrictions(bytes: Uint8Array, password?: string): Promise<Uint8Array> {
  try {
    return await withoutEncryption(bytes, password);
  } catch (error) {
    if (password === undefined && error instanceof PdfError && !(error instanceof PasswordError)) return bytes;
    throw error;
  }
}

/** Documents whose signatures the person gave up for a protection, so that the next save doesn't ask again. */
const acceptedFor = new WeakMap<Uint8Array, Protection | 'none'>();

/**
 * Applies the document's protection to bytes that hold what was typed. Null when that would break signatures and the
 * person declines. A signed file that is still in its own encryption stays as it is.
 */
export async function protectForSaving(record: OpenDocument, bytes: Uint8Array): Promise<Uint8Array | null> {
  const { protection, openedProtection, password } = record;
  if (!protection && !(await isEncrypted(bytes))) return withoutRevisions(record, bytes);
  if (hasByteRange(bytes)) {
    const unchanged = protection === openedProtection;
    if (unchanged && (await isEncrypted(bytes))) return bytes;
    const original = originalOf(bytes);
    if (unchanged && original) return original.file;
    // Opening a document for certificates took its encryption off; edits since then have asked already.
    const openedForCertificates = record.version === 0 && isCertificateProtection(protection);
    const choice = protection ?? 'none';
    if ((!unchanged || openedForCertificates) && acceptedFor.get(record.bytes) !== choice) {
      if (!(await confirmSignedChange(record.id))) return null;
      acceptedFor.set(record.bytes, choice);
    }
  }
  const ready = await withDeletedNoted(bytes, password);
  return protection ? encrypt(ready, protection, password) : withoutRestrictions(ready, password);
}

/** Null when the person declines to break a signature. */
export async function bytesForSaving(record: OpenDocument): Promise<Uint8Array | null> {
  return protectForSaving(record, await bytesWhileTyping(record));
}

/** For tools that take open documents as they take files. A protection that the person has removed is gone from them. */
export async function bytesAsFile(record: OpenDocument): Promise<Uint8Array> {
  const bytes = await bytesWhileTyping(record);
  const isRemoved = record.password !== undefined && !record.protection;
  return isRemoved ? withoutEncryption(bytes, record.password) : bytes;
}

/** Where the platform looks for the head of a file; without one, it prints nothing and doesn't say so. */
const HEAD_LENGTH = 1024;

/** What the person sees, without any encryption: the platform's print frame could not ask for a password. */
export async function bytesForPrinting(record: OpenDocument): Promise<Uint8Array> {
  const bytes = await withoutRestrictions(await bytesWhileTyping(record), record.password);
  if (await findKey(bytes.subarray(0, HEAD_LENGTH), '%PDF-')) return bytes;
  const { modifyPdf } = await import('../../../pdf/document.ts');
  return modifyPdf(bytes, () => {});
}
