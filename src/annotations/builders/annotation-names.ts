/** The names by which an annotation is known again in another copy of its document. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { sha256 } from '@noble/hashes/sha2.js';
import { toHex } from '../../formats/bytes.ts';
import { commentWords } from '../../pdf/annotations/comment-words.ts';
import { nameAt } from '../../pdf/objects/dict-entries.ts';
import { numbersOf, textOf } from '../appearances/annotation-entries.ts';
import { listPageAnnotations, type PageAnnotation } from './find-annotation.ts';

function isMarkupAnnotation(annot: PDFDict): boolean {
  return !['Link', 'Widget', 'Popup', undefined].includes(nameAt(annot, 'Subtype'));
}

/** Where a rectangle would be in the document that is compared. */
type PlaceOf = (rect: readonly number[]) => readonly number[];

/** Made of what it is. This is all that is left to know it by once a program has dropped its name. */
export function describedName(annot: PDFDict, pageIndex: number, placeOf: PlaceOf = (rect) => rect): string {
  const rect = placeOf(numbersOf(annot, 'Rect')).map(Math.round);
  const parts = [pageIndex, nameAt(annot, 'Subtype'), rect, textOf(annot, 'T'), commentWords(annot)];
  return toHex(sha256(new TextEncoder().encode(parts.join('|'))).subarray(0, 16));
}

/**
 * Its own name (NM), or else one made of what it is. Never the object number: two people's first notes on copies of
 * one file get the same.
 */
export function annotationName(annot: PDFDict, pageIndex: number, placeOf?: PlaceOf): string {
  return textOf(annot, 'NM') || describedName(annot, pageIndex, placeOf);
}

export interface NamedAnnotation extends PageAnnotation {
  /** Annotations that are alike share it. */
  identity: string;
  /** Unique on its page. */
  name: string;
}

/** All but links, fields and pop-ups. `place` is the page's index in the document that they are compared with. */
export function namedAnnotations(
  doc: PDFDocument,
  pageIndex: number,
  place = pageIndex,
  placeOf?: PlaceOf,
): NamedAnnotation[] {
  const seen = new Map<string, number>();
  return listPageAnnotations(doc, pageIndex)
    .filter(({ dict }) => isMarkupAnnotation(dict))
    .map((annot) => {
      const identity = annotationName(annot.dict, place, placeOf);
      const count = (seen.get(identity) ?? 0) + 1;
      seen.set(identity, count);
      return { ...annot, identity, name: count > 1 ? `${identity}-${count}` : identity };
    });
}
