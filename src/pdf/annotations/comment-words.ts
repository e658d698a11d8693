/** What somebody wrote in a comment. Some programs store it only in the comment's pop-up window. */

import type { PDFDict } from '@cantoo/pdf-lib';
import { dictAt, entryAt } from '../objects/dict-entries.ts';
import { decodePdfText } from '../pdf-strings.ts';

export function commentWords(annot: PDFDict): string {
  return decodePdfText(entryAt(annot, 'Contents')) || decodePdfText(entryAt(dictAt(annot, 'Popup'), 'Contents'));
}
