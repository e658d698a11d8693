/** The one way to make, load, change and save a PDF. Nothing a document holds is lost on the way. */

import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { PasswordError, PdfError } from './pdf-error.ts';
import { pruneUnreachableObjects } from './prune.ts';

const PRODUCT = 'Parvela';

export async function createPdf(): Promise<PDFDocument> {
  const doc = await PDFDocument.create({ updateMetadata: false });
  const now = new Date();
  doc.setProducer(PRODUCT);
  doc.setCreator(PRODUCT);
  doc.setCreationDate(now);
  doc.setModificationDate(now);
  return doc;
}

function germanError(error: unknown, password: string | undefined): Error {
  if (error instanceof PdfError) return error;
  const message = error instanceof Error ? error.message : '';
  if (/NEEDS PASSWORD|Password incorrect/i.test(message)) return new PasswordError(!!password, { cause: error });
  if (/encrypt/i.test(message)) {
    return new PdfError('encryption', 'Das Dokument ist auf eine unbekannte Art verschlüsselt.', { cause: error });
  }
  return new PdfError('damaged', 'Die Datei ist beschädigt oder kein gültiges PDF.', { cause: error });
}

/** A document that only restricts its use opens without a password. What is loaded here is no longer encrypted. */
export async function loadPdf(bytes: Uint8Array, password?: string): Promise<PDFDocument> {
  try {
    return await PDFDocument.load(bytes, {
      password: password ?? '',
      parseSpeed: ParseSpeeds.Fastest,
      updateMetadata: false,
      preserveXFA: true,
    });
  } catch (error) {
    throw germanError(error, password);
  }
}

/** Writes the whole file anew, without encryption and without what nothing refers to any more. */
export async function savePdf(doc: PDFDocument): Promise<Uint8Array> {
  await doc.flush();
  pruneUnreachableObjects(doc);
  return doc.save({ objectsPerTick: 5000, rewrite: true });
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

/** Also true when the document opens without a password and only restricts its use. */
export async function isEncryptedPdf(bytes: Uint8Array): Promise<boolean> {
  const doc = await PDFDocument.load(bytes, {
    ignoreEncryption: true,
    parseSpeed: ParseSpeeds.Fastest,
    updateMetadata: false,
    preserveXFA: true,
  });
  return doc.isEncrypted;
}
