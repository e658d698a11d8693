/** Names the comments that came to pages which show something else than when they were made: each may stand wrong there. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { listWithMore } from '../../../formats/list-text.ts';
import { commentWords } from '../../../pdf/annotations/comment-words.ts';
import { itemsOf, nameAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { textOf } from '../../appearances/annotation-entries.ts';
import { namedAnnotations } from '../../builders/annotation-names.ts';
import { ANNOTATION_TYPE_LABELS, type CommentItem, commentLabel } from '../comment-item.ts';

export interface UnsureComment {
  pageIndex: number;
  annot: PDFDict;
}

/** Answers stand with what they answer. */
export function commentsOn(doc: PDFDocument, pages: Iterable<number>): UnsureComment[] {
  // Answers and members of a group both carry IRT, so they are passed over here and whoever reads
  // the message looks up the comment they hang on.
  return [...pages].flatMap((pageIndex) =>
    namedAnnotations(doc, pageIndex)
      .filter(({ dict }) => !dict.has(pdfName('IRT')))
      .map(({ dict }) => ({ pageIndex, annot: dict })),
  );
}

const LONGEST = 40;

function describe({ pageIndex, annot }: UnsureComment): string {
  // The cast checks nothing. A missing or unknown subtype is caught by Object.hasOwn below, which
  // gives it the general word "Anmerkung".
  const subtype = nameAt(annot, 'Subtype') as CommentItem['subtype'];
  const lineEndings = itemsOf(annot.lookup(pdfName('LE'))).map(String);
  const label = Object.hasOwn(ANNOTATION_TYPE_LABELS, subtype) ? commentLabel({ subtype, lineEndings }) : 'Anmerkung';
  // Spreading splits by code points, so the cut can't tear an emoji's surrogate pair apart. 41
  // letters become the first 40 and "…", less a space at the cut.
  const letters = [...commentWords(annot).replace(/\s+/g, ' ').trim()];
  const text = letters.length > LONGEST ? `${letters.slice(0, LONGEST).join('').trimEnd()}…` : letters.join('');
  const author = textOf(annot, 'T').trim();
  // An empty author or text takes its surrounding words along: page index 2 with neither gives
  // just the label and "(Seite 3)".
  return `${label}${author && ` von ${author}`}${text && ` „${text}“`} (Seite ${pageIndex + 1})`;
}

export function describeUnsure(unsure: readonly UnsureComment[]): string {
  return `Diese Kommentare kamen auf Seiten mit anderem Inhalt. Prüf, ob sie dort richtig stehen: ${listWithMore(unsure.map(describe), 10)}.`;
}
