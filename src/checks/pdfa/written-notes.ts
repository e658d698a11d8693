/** What people wrote to a sound or an attached file stays as a note when the archive doesn't take the sound or the file. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { deleteEntries, dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { allAnnots } from '../../protection/sanitising/erase-annotations.ts';

const trimmedAt = (dict: PDFDict | undefined, key: string) => decodePdfText(entryAt(dict, key)).trim();

/** Many programs write the file's name where a comment would stand. */
function hasOwnWords(annot: PDFDict): boolean {
  const file = dictAt(annot, 'FS');
  return !['', ...['F', 'UF', 'Desc'].map((key) => trimmedAt(file, key))].includes(trimmedAt(annot, 'Contents'));
}

/** Tells whether there were any. */
export function keepWrittenNotes(doc: PDFDocument, keepsFiles: boolean): boolean {
  const annots = allAnnots(doc);
  const answered = new Set(annots.map((annot) => dictAt(annot, 'IRT')));
  const isLeaving = (annot: PDFDict) =>
    hasName(annot, 'Subtype', 'Sound') || (!keepsFiles && hasName(annot, 'Subtype', 'FileAttachment'));
  const written = annots.filter((annot) => isLeaving(annot) && (hasOwnWords(annot) || answered.has(annot)));
  for (const annot of written) {
    deleteEntries(annot, 'Sound', 'FS', 'Name');
    annot.set(pdfName('Subtype'), pdfName('Text'));
  }
  return written.length > 0;
}
