/** Brings the comments of an XFDF file into a document: each only once, and replies under what they answer. */

import { PDFDict, type PDFDocument, type PDFRef } from '@cantoo/pdf-lib';
import { parseXml } from '../../../formats/xml.ts';
import { ANNOT_FLAGS } from '../../../pdf/annotations/annotation-look.ts';
import { breathe } from '../../../pdf/pause.ts';
import { parsePdfDate, pdfDate, pdfText } from '../../../pdf/pdf-strings.ts';
import { setEntries } from '../../appearances/annotation-entries.ts';
import { namedAnnotations } from './annotation-names.ts';
import { type CommentImportResult, importResultOf } from './import-result.ts';
import { addCommentElement, addReplyElement } from './xfdf-elements.ts';

export class XfdfError extends Error {}

/** Not an answer but a part of the other's mark, as the line through the words that a caret replaces. */
const isGrouped = (element: Element) => element.getAttribute('replyType')?.toLowerCase() === 'group';

/** So are the notes by which other programs keep "accepted" or "done". */
const isHidden = (element: Element) => /\bhidden\b/i.test(element.getAttribute('flags') ?? '');

export async function importXfdfComments(doc: PDFDocument, text: string): Promise<CommentImportResult> {
  const annots = parseXml(text)?.ownerDocument.getElementsByTagNameNS('*', 'annots')[0];
  if (!annots) throw new XfdfError('Die Datei enthält keine Kommentare im XFDF-Format.');

  const authors: string[] = [];
  const namesByPage = new Map<number, Map<string, PDFRef | undefined>>();
  /** The file's elements that the document now holds, whether made or found. */
  const inFile = new Map<string, PDFRef | undefined>();

  /** False for one that hangs on another which isn't there yet. */
  const take = async (element: Element, mayStandAlone = false): Promise<boolean> => {
    const pageIndex = Number(element.getAttribute('page'));
    if (!Number.isInteger(pageIndex) || pageIndex < 0 || pageIndex >= doc.getPageCount()) return true;
    const onPage =
      namesByPage.get(pageIndex) ?? new Map(namedAnnotations(doc, pageIndex).map(({ name, ref }) => [name, ref]));
    namesByPage.set(pageIndex, onPage);

    const name = element.getAttribute('name') ?? '';
    if (!onPage.has(name)) {
      const answered = element.getAttribute('inreplyto');
      const parent = answered ? (onPage.get(answered) ?? inFile.get(answered)) : undefined;
      if (answered && !parent && !mayStandAlone) return false;
      const ref =
        parent && !isGrouped(element)
          ? addReplyElement(doc, pageIndex, element, parent)
          : await addCommentElement(doc, pageIndex, element);
      if (!ref) return true;
      const date = parsePdfDate(element.getAttribute('date') ?? '');
      setEntries(doc.context.lookup(ref, PDFDict), {
        ...(name && { NM: pdfText(name) }),
        ...(date && { M: pdfDate(date) }),
        ...(parent && isGrouped(element) && { IRT: parent, RT: 'Group' }),
        ...(isHidden(element) && { F: ANNOT_FLAGS.hidden | ANNOT_FLAGS.print }),
      });
      if (name) onPage.set(name, ref);
      authors.push(element.getAttribute('title') ?? '');
    }
    inFile.set(name, onPage.get(name));
    return true;
  };

  // A reply may stand before what it answers: those wait for the next round, as long as a round takes any.
  let waiting = Array.from(annots.children);
  for (let before = Number.POSITIVE_INFINITY; waiting.length < before; ) {
    const round = waiting;
    [before, waiting] = [round.length, []];
    for (const element of round) {
      await breathe();
      if (!(await take(element))) waiting.push(element);
    }
  }
  for (const element of waiting.filter(isGrouped)) await take(element, true);
  return importResultOf(authors);
}
