/** Brings the comments of an XFDF file into a document: each only once, and replies under what they answer. */

import { PDFDict, type PDFDocument, type PDFRef } from '@cantoo/pdf-lib';
import { groupBy } from '../../../formats/group-by.ts';
import { parseXml } from '../../../formats/xml.ts';
import { readXfdf } from '../../../forms/exchange/read-form-xml.ts';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { normalizeRect } from '../../../pdf/geometry/rect.ts';
import { hasName } from '../../../pdf/objects/dict-entries.ts';
import { breathe } from '../../../pdf/pause.ts';
import { parsePdfDate, pdfDate, pdfText } from '../../../pdf/pdf-strings.ts';
import { rectOf, setEntries } from '../../appearances/annotation-entries.ts';
import { namedAnnotations } from '../../builders/annotation-names.ts';
import { setAnnotationContents } from '../../builders/change-annotation.ts';
import { annotationId, listPageAnnotations } from '../../builders/find-annotation.ts';
import { settledAmong } from '../../builders/settled-comments.ts';
import { SUGGESTION_ANCHORS } from '../../review/suggestions.ts';
import { ANNOTATION_TYPE_LABELS } from '../comment-item.ts';
import { entriesLeftOut } from './form-entries.ts';
import { type CommentImportResult, importResultOf, ON_MISSING_PAGES } from './import-result.ts';
import type { PageMatch, PagePlaces } from './match-pages.ts';
import { looksOther, takeLookAnew } from './moved-comment.ts';
import { unshiftRect } from './page-shift.ts';
import { type DescribedComment, describeAnnotation, findRenamed } from './renamed-comments.ts';
import { changedAt, isRewordedWithoutDate } from './reworded.ts';
import { STATE_ENTRIES } from './write-xfdf.ts';
import { addCommentElement, addReplyElement } from './xfdf-elements.ts';
import { contentsOf, parseNumberList } from './xfdf-look.ts';
import { shiftElement } from './xfdf-shift.ts';

export class XfdfError extends Error {}

/** Not an answer but a part of the other's mark, as the line through the words that a caret replaces. */
const isGrouped = (element: Element) => element.getAttribute('replyType')?.toLowerCase() === 'group';

/**
 * These are passed over without a word, while other unknown kinds get a general label and can be
 * reported as left out.
 */
const NO_COMMENTS = ['popup', 'widget'];

/** What a comment of this kind is called; undefined for what is none. */
function labelOf({ localName }: Element): string | undefined {
  const kind = localName.toLowerCase();
  if (kind === 'link') return 'Link';
  // Compared without regard to case, as the element `freetext` stands for the subtype `FreeText`.
  const known = Object.entries(ANNOTATION_TYPE_LABELS).find(([subtype]) => subtype.toLowerCase() === kind);
  return known?.[1] ?? (NO_COMMENTS.includes(kind) ? undefined : 'Anmerkung anderer Art');
}

/** Some programs give several comments of a page one name. They are counted as those of a document are; copies are not. */
function namesOf(elements: readonly Element[]): Map<Element, string> {
  // For each page and name, the different elements seen so far with their number. If three on a
  // page are called `a` and the third equals the first to the letter, they become `a`, `a-2` and
  // `a`, so the copy is later found as already there. An empty name stays empty.
  const alike = new Map<string, Map<string, number>>();
  return new Map(
    elements.map((element) => {
      const name = element.getAttribute('name') ?? '';
      const key = `${Number(element.getAttribute('page'))} ${name}`;
      const known = alike.get(key) ?? new Map<string, number>();
      alike.set(key, known);
      const count = known.get(element.outerHTML) ?? known.size + 1;
      known.set(element.outerHTML, count);
      return [element, name && count > 1 ? `${name}-${count}` : name];
    }),
  );
}

/** Some programs write the document's own links as well. */
function isKnownLink(doc: PDFDocument, pageIndex: number, element: Element): boolean {
  // Less than a point of difference at each edge is taken for rounding.
  const rect = normalizeRect(parseNumberList(element.getAttribute('rect')));
  const isThere = (annot: PDFDict) => rectOf(annot).every((edge, side) => Math.abs(edge - rect[side]) < 1);
  return listPageAnnotations(doc, pageIndex).some(({ dict }) => hasName(dict, 'Subtype', 'Link') && isThere(dict));
}

/**
 * The same description that describeAnnotation gives for a comment of the document, so that
 * findRenamed can compare the two. The rectangle is in the document's coordinates, because the
 * elements were shifted before.
 */
const describeElement = (element: Element): DescribedComment => ({
  kind: element.localName.toLowerCase(),
  rect: normalizeRect(parseNumberList(element.getAttribute('rect'))),
  author: element.getAttribute('title') ?? '',
  text: contentsOf(element),
  made: element.getAttribute('creationdate') ?? '',
});

/** True when the file's comment says or shows something else than the document's, and is no older. */
async function takeNewer(doc: PDFDocument, pageIndex: number, element: Element, ref?: PDFRef): Promise<boolean> {
  const annot = ref && doc.context.lookup(ref, PDFDict);
  if (!annot) return false;
  const date = parsePdfDate(element.getAttribute('date') ?? '');
  const text = contentsOf(element);
  // Strictly later: with equal dates, or none in the file, only a change of words can count.
  const isNewer = !!date && date.getTime() > changedAt(annot);
  const isReply = !!element.getAttribute('inreplyto') && !isGrouped(element);
  // The order matters, as takeLookAnew already rewrites the comment: it may run only after the
  // date and the look have spoken for it. Replies are never redrawn, but grouped marks are.
  const isRedrawn =
    isNewer && !isReply && looksOther(element, annot) && (await takeLookAnew(doc, pageIndex, element, ref));
  // A redrawn comment has its new words already, since takeLookAnew takes over Contents along with
  // the look.
  if (!isRedrawn) {
    const isSame = isNewer ? text === commentWords(annot) : !isRewordedWithoutDate(annot, date?.getTime() ?? 0, text);
    if (isSame) return false;
    await setAnnotationContents(doc, pageIndex, annotationId(ref), text);
  }
  // Only a later date is taken over, so the comment's date never goes back to that of an older
  // file.
  if (isNewer) setEntries(annot, { M: pdfDate(date) });
  return true;
}

/**
 * `places` says where each of the file's pages is in `doc`; the same places when absent. `withSettled`: also those that
 * were dealt with here.
 */
export async function importXfdfComments(
  doc: PDFDocument,
  text: string,
  places?: PagePlaces,
  withSettled = false,
  shifts?: PageMatch['shifts'],
): Promise<CommentImportResult> {
  // Found in whatever namespace. Text that isn't XML ends in the same error as XML without
  // comments, before anything in the document is changed.
  const annots = parseXml(text)?.ownerDocument.getElementsByTagNameNS('*', 'annots')[0];
  if (!annots) throw new XfdfError('Die Datei enthält keine Kommentare im XFDF-Format.');

  const elements = Array.from(annots.children);
  // Changes the elements themselves, and must come first: from here on names, descriptions and new
  // comments are all made from shifted coordinates.
  for (const element of elements) {
    const shift = shifts?.get(Number(element.getAttribute('page')));
    if (shift) shiftElement(element, shift);
  }
  const names = namesOf(elements);
  const authors: string[] = [];
  const leftOut: string[] = [];
  // Keyed by the page in the document. The maps are filled on first use and added to by `take`, so
  // that each element sees what earlier ones brought.
  const namesByPage = new Map<number, Map<string, PDFRef | undefined>>();
  /** The file's elements that the document now holds, whether made or found. */
  const inFile = new Map<string, PDFRef | undefined>();

  // With `places` [0, undefined, 1] the file's page 2 goes to page 1, while its page 1, and any
  // page beyond the list, gets -1 and counts as missing.
  const placeOf = (element: Element) => {
    const pageInFile = Number(element.getAttribute('page'));
    const pageIndex = (places ? places[pageInFile] : pageInFile) ?? -1;
    return { pageInFile, pageIndex, isMissing: !doc.getPageIndices().includes(pageIndex) };
  };
  const byPlace = groupBy(elements, (element) => placeOf(element).pageIndex);
  const readNames = ({ pageInFile, pageIndex }: ReturnType<typeof placeOf>) => {
    const shift = shifts?.get(pageInFile);
    // The elements went to the document's coordinates, but names are compared as the file has
    // them. The known comments are therefore named with the file's page number and with rectangles
    // taken back to its coordinates.
    const known = namedAnnotations(doc, pageIndex, pageInFile, shift && ((rect) => unshiftRect(rect, shift)));
    const onPage = new Map(known.map(({ name, ref }) => [name, ref]));
    const returned = byPlace.get(pageIndex) ?? [];
    const given = new Set(returned.map((element) => names.get(element)));
    // Only what has no partner by name on either side is compared by description. Elements without
    // a name are left out, as there would be nothing to enter them under.
    const renamed = findRenamed(
      known.filter(({ name }) => !given.has(name)).map(({ dict, ref }) => [ref, describeAnnotation(dict)]),
      returned
        .map((element) => [names.get(element)!, describeElement(element)] as const)
        .filter(([name]) => name && !onPage.has(name)),
    );
    // Entered under the file's name, so that `take` finds the comment there and updates it instead
    // of adding another.
    for (const [name, ref] of renamed) onPage.set(name, ref);
    return onPage;
  };
  const namesOn = (place: ReturnType<typeof placeOf>) => {
    const onPage = namesByPage.get(place.pageIndex) ?? readNames(place);
    namesByPage.set(place.pageIndex, onPage);
    return onPage;
  };
  const byName = new Map(elements.map((element) => [names.get(element), element]));
  // This also reads the names of each page concerned before the first comment is added, so
  // `isPresent` tells how the document was before the import.
  const returned = elements.flatMap((element) => {
    const place = placeOf(element);
    const name = names.get(element)!;
    if (place.isMissing || !name) return [];
    const answers = byName.get(element.getAttribute('inreplyto') ?? undefined);
    return { comment: element, name, text: contentsOf(element), isPresent: namesOn(place).has(name), answers };
  });
  const settled = withSettled ? new Set<Element>() : settledAmong(doc, returned);

  /** False for one that hangs on another which isn't there yet. */
  const take = async (element: Element, mayStandAlone = false): Promise<boolean> => {
    const place = placeOf(element);
    const { pageIndex } = place;
    const label = labelOf(element);
    // True means that the element is dealt with, whether taken, reported or passed over. Only
    // false makes it wait for another round.
    if (!label) return true;
    if (place.isMissing) {
      leftOut.push(ON_MISSING_PAGES);
      return true;
    }
    if (label === 'Link') {
      if (!isKnownLink(doc, pageIndex, element)) leftOut.push(label);
      return true;
    }
    const onPage = namesOn(place);
    const name = names.get(element)!;
    if (!onPage.has(name)) {
      const answered = element.getAttribute('inreplyto');
      // The page is asked first, then everything the file has brought or found so far, which may
      // also be on another page.
      const parent = answered ? (onPage.get(answered) ?? inFile.get(answered)) : undefined;
      if (answered && !parent && !mayStandAlone) return false;
      // A grouped mark is drawn as a comment of its own and tied to its parent below through IRT
      // and RT. An answer goes under its parent at once.
      const ref =
        parent && !isGrouped(element)
          ? addReplyElement(doc, pageIndex, element, parent)
          : await addCommentElement(doc, pageIndex, element);
      if (!ref) {
        leftOut.push(label);
        return true;
      }
      const date = parsePdfDate(element.getAttribute('date') ?? '');
      // Each key is looked up as written and in lower case, and those that the file doesn't have
      // are left out, so that no empty entries arise.
      const texts = [...SUGGESTION_ANCHORS, ...STATE_ENTRIES].flatMap((key) => {
        const text = element.getAttribute(key) ?? element.getAttribute(key.toLowerCase());
        return text === null ? [] : [[key, pdfText(text)]];
      });
      setEntries(doc.context.lookup(ref, PDFDict), {
        ...Object.fromEntries(texts),
        ...(name && { NM: pdfText(name) }),
        // It wasn't written now, and a later copy of it would pass for an older one.
        M: date && pdfDate(date),
        ...(!element.getAttribute('creationdate') && { CreationDate: undefined }),
        ...(parent && isGrouped(element) && { IRT: parent, RT: 'Group' }),
      });
      // A second element of this name on the page now goes through takeNewer instead of being
      // added again.
      if (name) onPage.set(name, ref);
      authors.push(element.getAttribute('title') ?? '');
    } else if (await takeNewer(doc, pageIndex, element, onPage.get(name))) {
      authors.push(element.getAttribute('title') ?? '');
    }
    // Known comments are entered as well, even unchanged ones, because replies in the file may
    // hang on them.
    inFile.set(name, onPage.get(name));
    return true;
  };

  // A reply may stand before what it answers: those wait for the next round, as long as a round takes any.
  let waiting = elements.filter((element) => !settled.has(element));
  // If C answers B, B answers A, and they stand as C, B, A, the first round takes A, the second B,
  // the third C. A round that takes nothing leaves the count as it was and ends the loop, so
  // replies to missing comments, or in a circle, can't keep it running.
  for (let before = Number.POSITIVE_INFINITY; waiting.length < before; ) {
    const round = waiting;
    [before, waiting] = [round.length, []];
    for (const element of round) {
      await breathe();
      if (!(await take(element))) waiting.push(element);
    }
  }
  // A grouped mark shows something by itself, so it is added without its parent. An answer would
  // make no sense alone and is only reported.
  for (const element of waiting.filter(isGrouped)) await take(element, true);
  leftOut.push(...waiting.filter((element) => !isGrouped(element)).map(() => 'Antwort auf einen fehlenden Kommentar'));
  leftOut.push(...entriesLeftOut(doc, readXfdf(text)));
  return { ...importResultOf(authors, leftOut), hasSettled: settled.size > 0 };
}
