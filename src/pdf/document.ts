/** The one way to make, load, change and save a PDF. Nothing a document holds is lost on the way. */

import { ParseSpeeds, PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../formats/bytes.ts';
import { readPdfAPart, readXmpText } from './catalog-metadata.ts';
import { passwordForms } from './encryption/password-forms.ts';
import { drawChangedFields } from './field-appearances.ts';
import { encryptionOf, parseObjects } from './library/decryption-repairs.ts';
import './library/repairs.ts';
import { breathe } from './pause.ts';
import { PasswordError, PdfError } from './pdf-error.ts';
import { findReachableRefs, pruneUnreachableObjects } from './prune.ts';
import { writeWithObjectStreams } from './write-file.ts';

const PRODUCT = 'Parvela';

/** The library's own pace waits for a timer every few objects; in a hidden tab that is a second each time. */
const LOAD_OPTIONS = { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false, preserveXFA: true };

/** For documents that went through `prepareForSaving`. */
export const WRITE_OPTIONS = { objectsPerTick: Number.POSITIVE_INFINITY, updateFieldAppearances: false };

export async function createPdf(): Promise<PDFDocument> {
  const doc = await PDFDocument.create({ updateMetadata: false });
  const now = new Date();
  doc.setProducer(PRODUCT);
  doc.setCreator(PRODUCT);
  doc.setCreationDate(now);
  doc.setModificationDate(now);
  return doc;
}

/** The library's errors are English; its messages are all there is to tell them apart. */
export function readableError(error: unknown, password: string | undefined): Error {
  if (error instanceof PdfError) return error;
  const message = error instanceof Error ? error.message : '';
  const cause = { cause: error };
  if (/NEEDS PASSWORD|Password incorrect/i.test(message)) return new PasswordError(!!password, cause);
  if (/encrypt|crypt filter|crypto method|key length/i.test(message)) {
    return new PdfError('encryption', 'Die Verschlüsselung dieses Dokuments wird nicht unterstützt.', cause);
  }
  return new PdfError('damaged', 'Die Datei ist beschädigt oder kein gültiges PDF.', cause);
}

const LOCKED_ATTACHMENTS =
  'Die Anlagen dieses Dokuments sind mit einem Kennwort verschlüsselt und gingen bei einer Änderung verloren.';

/** Readers show such a document without asking for its password. */
async function locksOnlyAttachments(bytes: Uint8Array): Promise<boolean> {
  const context = await parseObjects(bytes);
  const encrypt = context.lookup(context.trailerInfo.Encrypt, PDFDict);
  return ['StmF', 'StrF'].every((filter) => encrypt.lookup(PDFName.of(filter)) === PDFName.of('Identity'));
}

async function loadWithAny(bytes: Uint8Array, [password, ...others]: string[]): Promise<PDFDocument> {
  try {
    return await PDFDocument.load(bytes, { ...LOAD_OPTIONS, password });
  } catch (error) {
    if (others.length > 0 && readableError(error, password) instanceof PasswordError) return loadWithAny(bytes, others);
    throw error;
  }
}

const LONGEST_HEADER = 64;
const firstLines = new WeakMap<PDFDocument, string>();

/** As it stands in the file that the document was read from. */
export const firstLineOf = (doc: PDFDocument): string | undefined => firstLines.get(doc);

/** A document that only restricts its use opens without a password. What is loaded here is no longer encrypted. */
export async function loadPdf(bytes: Uint8Array, password = ''): Promise<PDFDocument> {
  try {
    const doc = await loadWithAny(bytes, passwordForms(password));
    // Fails here, with a sentence to read, rather than later in the middle of a change.
    doc.getPageCount();
    firstLines.set(doc, /%PDF-[^\r\n]*/.exec(decodeLatin1(bytes.subarray(0, LONGEST_HEADER)))?.[0] ?? '');
    return doc;
  } catch (error) {
    const readable = readableError(error, password);
    throw readable instanceof PasswordError && (await locksOnlyAttachments(bytes))
      ? new PdfError('encryption', LOCKED_ATTACHMENTS)
      : readable;
  }
}

/** True for a document that was read from an encrypted file; the library's own flag is false once it is decrypted. */
export function wasEncrypted(doc: PDFDocument): boolean {
  return doc.isEncrypted || encryptionOf(doc.context) !== undefined;
}

/** They are a signature over the old bytes: left in a rewritten file, they make readers report it as tampered with. */
function dropUsageRights({ catalog }: PDFDocument): void {
  const permissions = catalog.lookup(PDFName.of('Perms'));
  if (!(permissions instanceof PDFDict)) return;
  for (const key of ['UR', 'UR3']) permissions.delete(PDFName.of(key));
  if (permissions.keys().length === 0) catalog.delete(PDFName.of('Perms'));
}

/** Writes out what the library still holds back, then drops everything that nothing refers to. */
export async function prepareForSaving(doc: PDFDocument): Promise<void> {
  await drawChangedFields(doc);
  await doc.flush();
  dropUsageRights(doc);
  await breathe();
  pruneUnreachableObjects(doc, await findReachableRefs(doc));
}

/** Writes the whole file anew and without encryption. */
export async function savePdf(doc: PDFDocument): Promise<Uint8Array> {
  await prepareForSaving(doc);
  // PDF/A-1 forbids object streams.
  if (readPdfAPart(readXmpText(doc)) === '1') return doc.save({ ...WRITE_OPTIONS, useObjectStreams: false });
  // Readers refuse a file without pages.
  if (doc.getPageCount() === 0) doc.addPage();
  return writeWithObjectStreams(doc.context);
}

export async function modifyPdf(
  bytes: Uint8Array,
  change: (doc: PDFDocument) => unknown,
  password?: string,
): Promise<Uint8Array> {
  const doc = await loadPdf(bytes, password);
  await change(doc);
  return savePdf(doc);
}

const ENCRYPT = new TextEncoder().encode('/Encrypt');

function mentionsEncryption(bytes: Uint8Array): boolean {
  for (let at = bytes.indexOf(ENCRYPT[0]); at >= 0; at = bytes.indexOf(ENCRYPT[0], at + 1)) {
    if (ENCRYPT.every((byte, index) => bytes[at + index] === byte)) return true;
  }
  return false;
}

/** Also true when the document opens without a password and only restricts its use. */
export async function isEncryptedPdf(bytes: Uint8Array): Promise<boolean> {
  // The entry always stands in the clear, so most documents needn't be read for this.
  if (!mentionsEncryption(bytes)) return false;
  try {
    return (await PDFDocument.load(bytes, { ...LOAD_OPTIONS, ignoreEncryption: true })).isEncrypted;
  } catch (error) {
    throw readableError(error, undefined);
  }
}
