/** For copies: a signature covers the bytes of its own file, and would show as forged in any other. */

import { type PDFDict, PDFNumber } from '@cantoo/pdf-lib';
import { deleteEntries, numberAt, pdfName } from './dict-entries.ts';

const READ_ONLY = 1;

/** What is left shows who signed the original. That is no place for another signature. */
export function endSignature(field: PDFDict): void {
  deleteEntries(field, 'V');
  field.set(pdfName('Ff'), PDFNumber.of((numberAt(field, 'Ff') ?? 0) | READ_ONLY));
}
