/** Which of two wordings of one comment is the later one. */

import type { PDFDict } from '@cantoo/pdf-lib';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { parsePdfDate } from '../../../pdf/pdf-strings.ts';
import { textOf } from '../../appearances/annotation-entries.ts';

/** 0 when it doesn't say. */
export const changedAt = (annot: PDFDict) => parsePdfDate(textOf(annot, 'M'))?.getTime() ?? 0;

const withoutBreaks = (text: string) => text.replace(/\s+/g, ' ').trim();

/**
 * Some programs change a comment's text and leave its date, while a change made here always has a new one. Whoever takes
 * over such a text dates it, or the next copy, with the old text under the same date, would undo it.
 */
export const isRewordedWithoutDate = (known: PDFDict, date: number, text: string) =>
  date === changedAt(known) && !!text.trim() && withoutBreaks(text) !== withoutBreaks(commentWords(known));
