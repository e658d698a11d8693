/** Copies the comments of another copy of a document, page by page, leaving out those that are there already and as new. */

import { type PDFDict, type PDFDocument, PDFNull, type PDFRef } from '@cantoo/pdf-lib';
import { collectFieldValues } from '../../../forms/exchange/field-values.ts';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { objectCopier } from '../../../pdf/copying/object-copier.ts';
import { deleteEntries, dictAt, dictOf, nameAt } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import { pdfDate, pdfText } from '../../../pdf/pdf-strings.ts';
import { numbersOf, rectOf, setEntries, textOf } from '../../appearances/annotation-entries.ts';
import { appendAnnotation } from '../../builders/annotation-fields.ts';
import { namedAnnotations } from '../../builders/annotation-names.ts';
import type { PageAnnotation } from '../../builders/find-annotation.ts';
import { settledAmong } from '../../builders/settled-comments.ts';
import { entriesLeftOut } from './form-entries.ts';
import { type CommentImportResult, importResultOf, ON_MISSING_PAGES } from './import-result.ts';
import type { PageMatch, PagePlaces } from './match-pages.ts';
import { shiftRect, takeAlong } from './page-shift.ts';
import { describeAnnotation, findRenamed } from './renamed-comments.ts';
import { changedAt, isRewordedWithoutDate } from './reworded.ts';

/** What ties an annotation to its own copy of the document. */
const TIES = ['P', 'Popup', 'IRT', 'StructParent', 'Parent'];

/**
 * Words are compared as commentWords reads them, and each list of numbers as its comma-joined
 * text, so a change in one coordinate or colour part already counts as another look.
 */
const looksAlike = (one: PDFDict, other: PDFDict) =>
  commentWords(one) === commentWords(other) &&
  ['Rect', 'C', 'QuadPoints'].every((key) => `${numbersOf(one, key)}` === `${numbersOf(other, key)}`);

/**
 * A later date isn't enough by itself: a copy that was merely saved again, with the same words,
 * place and colour, replaces nothing. Without a later date the words decide, through
 * isRewordedWithoutDate.
 */
const isNewer = (returned: PDFDict, known: PDFDict) =>
  changedAt(returned) > changedAt(known)
    ? !looksAlike(returned, known)
    : isRewordedWithoutDate(known, changedAt(returned), commentWords(returned));

/** `places` says where each of the source's pages is in `doc`. `withSettled`: also those that were dealt with here. */
export async function mergeCommentsFromPdf(
  doc: PDFDocument,
  source: PDFDocument,
  places: PagePlaces = source.getPageIndices(),
  withSettled = false,
  shifts?: PageMatch['shifts'],
): Promise<CommentImportResult> {
  // One copier, so that shared fonts come once. An action may lead to a page, and through it to the whole file.
  const copier = objectCopier(source, doc, {
    standIn: (_, object) =>
      ['Page', 'Pages', 'Catalog'].includes(nameAt(dictOf(object), 'Type') ?? '') ? PDFNull : undefined,
  });
  const authors: string[] = [];
  const leftOut: string[] = [];
  let hasSettled = false;

  for (const [sourceIndex, pageIndex] of places.entries()) {
    await breathe();
    const shift = shifts?.get(sourceIndex);
    // This runs before the check for a missing page, since even then each comment has to be
    // counted as left out.
    const returned = namedAnnotations(source, sourceIndex, pageIndex, shift && ((rect) => shiftRect(rect, shift)));
    if (pageIndex === undefined || pageIndex >= doc.getPageCount()) {
      leftOut.push(...returned.map(() => ON_MISSING_PAGES));
      continue;
    }
    const present = new Map<string, PageAnnotation>(
      namedAnnotations(doc, pageIndex).map((annot) => [annot.identity, annot]),
    );
    const names = new Set(returned.map(({ identity }) => identity));
    // Only those that found no partner by identity are compared by description: the known ones
    // that the copy doesn't name, and the returned ones that aren't present. The returned
    // rectangles are shifted first, as both sides must be in the coordinates of `doc`.
    const renamed = findRenamed(
      [...present].flatMap(([identity, annot]) =>
        names.has(identity) ? [] : [[annot, describeAnnotation(annot.dict)] as const],
      ),
      returned.flatMap(({ identity, dict }) => {
        const rect = shift ? shiftRect(rectOf(dict), shift) : rectOf(dict);
        return present.has(identity) ? [] : [[identity, describeAnnotation(dict, rect)] as const];
      }),
    );
    // From here on a renamed comment is also found under the identity that the copy gives it. This
    // has to come before `isPresent` is asked below.
    for (const [identity, annot] of renamed) present.set(identity, annot);
    const settled = settledAmong(
      doc,
      returned.map(({ dict, identity, name }) => ({
        comment: dict,
        name,
        text: commentWords(dict),
        isPresent: present.has(identity),
        answers: dictAt(dict, 'IRT'),
      })),
    );
    if (withSettled) settled.clear();
    hasSettled ||= settled.size > 0;
    // Leads from a comment of the source to its counterpart in `doc`, new or known, so that
    // replies can be tied again once the whole page is through.
    const counterparts = new Map<PDFDict | undefined, PDFRef | undefined>();
    const copies = new Map<PDFDict, PDFDict>();
    for (const { dict, identity } of returned) {
      if (settled.has(dict)) continue;
      const known = present.get(identity);
      if (!known || isNewer(dict, known.dict)) {
        // The ties are cut from a clone, as the original's IRT is still read after the loop.
        const alone = dict.clone();
        deleteEntries(alone, ...TIES);
        if (commentWords(dict)) setEntries(alone, { Contents: pdfText(commentWords(dict)) });
        const copy = copier.copy(alone) as PDFDict;
        if (shift) takeAlong(doc, copy, shift);
        authors.push(textOf(dict, 'T'));
        if (known) {
          // With equal dates the change would not show in M, so the present moment is taken. This
          // compares with the known entries and must come before they are overwritten.
          if (changedAt(copy) === changedAt(known.dict)) setEntries(copy, { M: pdfDate() });
          // By its name the other copies know it.
          if (textOf(known.dict, 'NM')) setEntries(copy, { NM: pdfText(textOf(known.dict, 'NM')) });
          // The known dictionary is refilled rather than replaced: its reference stays valid for
          // replies and popups. Its own ties stay too, and the copy brings none that could
          // overwrite them.
          for (const key of known.dict.keys()) if (!TIES.includes(key.decodeText())) known.dict.delete(key);
          for (const [key, value] of copy.entries()) known.dict.set(key, value);
        } else {
          // Entered at once, so that a second returned comment of the same identity is measured
          // against this one instead of being added again.
          present.set(identity, { dict: copy, ref: appendAnnotation(doc, pageIndex, copy) });
          copies.set(dict, copy);
        }
      }
      // Also for a known comment that stays as it is, as a new reply may answer it.
      counterparts.set(dict, present.get(identity)?.ref);
    }
    // A second pass, because a reply can stand before what it answers. Updated comments aren't
    // among `copies`, as they kept their own IRT.
    for (const [original, copy] of copies) setEntries(copy, { IRT: counterparts.get(dictAt(original, 'IRT')) });
  }
  leftOut.push(...entriesLeftOut(doc, collectFieldValues(source)));
  return { ...importResultOf(authors, leftOut), hasSettled };
}
