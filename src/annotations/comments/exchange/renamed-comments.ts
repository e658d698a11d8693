/**
 * Some programs drop the names of all comments, or give new ones with each save. Those that are still the same would come
 * into the document a second time.
 */

import type { PDFDict } from '@cantoo/pdf-lib';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { nameAt } from '../../../pdf/objects/dict-entries.ts';
import { parsePdfDate } from '../../../pdf/pdf-strings.ts';
import { rectOf, textOf } from '../../appearances/annotation-entries.ts';

export interface DescribedComment {
  /** As in XFDF: the subtype in small letters. */
  kind: string;
  rect: readonly number[];
  author: string;
  text: string;
  /** When it was made, as a PDF date; empty for unknown. */
  made: string;
}

export const describeAnnotation = (annot: PDFDict, rect: readonly number[] = rectOf(annot)): DescribedComment => ({
  kind: nameAt(annot, 'Subtype')?.toLowerCase() ?? '',
  rect,
  author: textOf(annot, 'T'),
  text: commentWords(annot),
  made: textOf(annot, 'CreationDate'),
});

const wordsOf = ({ kind, author, text }: DescribedComment) =>
  [kind, author, text].map((part) => part.replace(/\s+/g, ' ').trim()).join('|');

/** In points; programs round differently. */
const EXACT = 1;

function isSamePlaceAndTime(one: DescribedComment, other: DescribedComment): boolean {
  const [made, otherMade] = [one, other].map(({ made }) => parsePdfDate(made)?.getTime());
  if (made && otherMade && made !== otherMade) return false;
  // Each program has a size of its own for the sign of a note.
  const sides = one.kind === 'text' ? [0, 3] : [0, 1, 2, 3];
  return sides.every((side) => Math.abs(one.rect[side] - other.rect[side]) < EXACT);
}

/** For each returned comment the known one that it is, if any. None is taken twice. Both lists are those without a partner by name. */
export function findRenamed<Known, Returned>(
  known: readonly (readonly [Known, DescribedComment])[],
  returned: readonly (readonly [Returned, DescribedComment])[],
): Map<Returned, Known> {
  const byWords = new Map<string, (readonly [Known, DescribedComment])[]>();
  for (const one of known) byWords.set(wordsOf(one[1]), [...(byWords.get(wordsOf(one[1])) ?? []), one]);
  const found = new Map<Returned, Known>();
  for (const [comment, described] of returned) {
    const alike = byWords.get(wordsOf(described)) ?? [];
    const at = alike.findIndex(([, other]) => isSamePlaceAndTime(described, other));
    if (at >= 0) found.set(comment, alike.splice(at, 1)[0][0]);
  }
  return found;
}
