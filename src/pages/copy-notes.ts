/** What people should know about a document that is made of others' pages. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { ANNOTATION_TYPE_LABELS, COMMENTS_TO_OPEN } from '../annotations/comments/comment-item.ts';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { listWithMore } from '../formats/list-text.ts';
import { allFields } from '../forms/fields/form-fields.ts';
import { partedCalculations } from '../forms/rules/parted-calculations.ts';
import { pageAnnots } from '../pdf/annotations/annotation-look.ts';
import { commentWords } from '../pdf/annotations/comment-words.ts';
import { type EmbeddedFile, listEmbeddedFiles } from '../pdf/attachments/embedded-files.ts';
import { missedInCopies } from '../pdf/carried-parts.ts';
import { dictsAt, nameAt } from '../pdf/objects/dict-entries.ts';
import { pluralCount } from '../ui/formats.ts';
import { clashingFunctions } from './operations/copy-parts.ts';
import { fileOrigins, filesWithPages } from './operations/file-origins.ts';
import { countPartedLinks } from './operations/parted-links.ts';
import { countInvoices, invoiceFiles, isEInvoice } from './operations/several-invoices.ts';

/** Nobody has checked the new file, so it claims to follow no standard. */
function missedFrom(source: PDFDocument): string[] {
  const claims = readConformanceClaims(source);
  return [...missedInCopies(source), ...(claims.length > 0 ? [`das Kennzeichen für ${claims.join(' und ')}`] : [])];
}

const noteOn = (missed: readonly string[]) => (missed.length > 0 ? `Nur im Original: ${missed.join(', ')}.` : '');

/** `parts` are the page indices that stay together. */
function missedBetween(source: PDFDocument, parts: readonly (readonly number[])[]): string[] {
  const pages = source.getPages();
  const totalsOf = (part: readonly number[]) =>
    partedCalculations(
      source,
      part.map((index) => pages[index]),
    );
  const totals = new Set(parts.flatMap(totalsOf));
  const links = countPartedLinks(source, parts);
  return [
    ...(totals.size > 0 ? [`die Berechnung von ${listWithMore([...totals])}`] : []),
    ...(links > 0 ? [links === 1 ? 'ein Link auf eine andere Seite' : `${links} Links auf andere Seiten`] : []),
  ];
}

/** Unless it came to the document with pages of its own, which ones belong to the invoice isn't known. */
function partedInvoiceNote(source: PDFDocument, parts: readonly (readonly number[])[]): string {
  if (!isEInvoice(source)) return '';
  const isIn = (pages: readonly number[]) => parts.some((part) => pages.every((index) => part.includes(index)));
  const stays = fileOrigins(source, invoiceFiles(source)).some(
    ({ pages, isWhole }) => isWhole && isIn(pages ?? source.getPageIndices()),
  );
  return stays ? '' : 'Als E-Rechnung gilt nur das Original.';
}

/** Empty when nothing is missed. `parts` are the page indices of each new document. */
export const missingNote = (source: PDFDocument, parts: readonly (readonly number[])[]) =>
  [noteOn([...missedFrom(source), ...missedBetween(source, parts)]), partedInvoiceNote(source, parts)]
    .filter(Boolean)
    .join(' ');

/** The same for pages that go into another document, which follows its own standards. */
export const insertionNote = (source: PDFDocument, pages: readonly number[] = source.getPageIndices()) =>
  noteOn([...missedInCopies(source), ...missedBetween(source, [pages])]);

/** The same where the attachments stay behind: one of them may be the data of an e-invoice. */
export const pastingNote = (source: PDFDocument, pages: readonly number[]) =>
  noteOn([...attachmentsOf(source), ...missedInCopies(source), ...missedBetween(source, [pages])]);

/** Call it before the pages of `source` are in `target`. */
export function scriptsNote(target: PDFDocument, source: PDFDocument): string {
  const names = clashingFunctions(target, source);
  if (names.length === 0) return '';
  const what = names.length === 1 ? 'das gleichnamige Skript' : 'gleichnamige Skripte';
  return `Mehrere Formulare bringen ${what} ${listWithMore(names)} mit. In Programmen, die Skripte ausführen, rechnet danach nur eines davon richtig.`;
}

/** Call it before the pages are deleted: their totals stay as they are until one of the fields that are left changes. */
export function deletionNote(doc: PDFDocument, leaving: readonly number[]): string {
  const staying = doc.getPages().filter((_, index) => !leaving.includes(index));
  const totals = partedCalculations(doc, staying);
  return totals.length > 0 ? ` Bitte ${listWithMore(totals)} prüfen: Gelöschte Felder zählten darin mit.` : '';
}

/** Nobody sees that the data of a deleted invoice, with its amounts and accounts, are still there. */
export function invoiceDataNote(doc: PDFDocument): string {
  const names = invoiceFiles(doc).map(({ name }) => `„${name}“`);
  if (names.length === 0) return '';
  const place = names.length === 1 ? 'als Anlage' : 'als Anlagen';
  return ` Die Daten der E-Rechnung sind noch im Dokument, ${place} ${listWithMore(names)}.`;
}

/** Whoever puts a new chapter in place of the deleted one finds its entry in the contents leading nowhere. */
export function lostWaysNote({ links, bookmarks }: { links: number; bookmarks: number }): string {
  const lost = [
    links > 0 && (links === 1 ? 'ein Link' : `${links} Links`),
    bookmarks > 0 && (bookmarks === 1 ? 'ein Lesezeichen' : `${bookmarks} Lesezeichen`),
  ].filter((text) => text !== false);
  return lost.length > 0 ? ` Auch weg: ${lost.join(' und ')} dorthin.` : '';
}

const commentsOn = (doc: PDFDocument, index: number) =>
  pageAnnots(doc.getPage(index)).filter((annot) => (nameAt(annot, 'Subtype') ?? '') in ANNOTATION_TYPE_LABELS).length;

const countedComments = (count: number) => pluralCount(count, 'Kommentar', 'Kommentare');

/** Call it before the pages are deleted. Where a new version is put in for them, nobody looks through the old one again. */
export function deletedCommentsNote(doc: PDFDocument, leaving: readonly number[]): string {
  const count = leaving.reduce((sum, index) => sum + commentsOn(doc, index), 0);
  return count > 0 ? ` Damit weg: ${countedComments(count)}.` : '';
}

/** Call it before another page takes the place of this one. A corrected page is put in without the comments on the old one. */
export function replacementNote(doc: PDFDocument, index: number): string {
  const annots = pageAnnots(doc.getPage(index));
  const comments = commentsOn(doc, index);
  const fields = allFields(doc).filter(({ widgets }) => widgets.some((widget) => annots.includes(widget)));
  const gone = [
    ...(comments > 0 ? [countedComments(comments)] : []),
    ...(fields.length > 0 ? [pluralCount(fields.length, 'Formularfeld', 'Formularfelder')] : []),
  ];
  return gone.length > 0 ? ` Mit der alten Seite weg: ${gone.join(' und ')}.${deletionNote(doc, [index])}` : '';
}

/** Of a page that another took the place of. */
export function lostLinksNote(count: number): string {
  if (count === 0) return '';
  const are =
    count === 1 ? 'Ein Link der alten Seite fehlt, weil sein' : `${count} Links der alten Seite fehlen, weil ihr`;
  return ` ${are} Text jetzt anders ist.`;
}

const hasHiddenTexts = (source: PDFDocument) =>
  source
    .getPages()
    .flatMap(({ node }) => dictsAt(node, 'Annots'))
    .some((annot) => COMMENTS_TO_OPEN.includes(nameAt(annot, 'Subtype') ?? '') && commentWords(annot));

function attachmentsOf(source: PDFDocument): string[] {
  const files = listEmbeddedFiles(source);
  if (files.length === 0) return [];
  return [files.length === 1 ? `die Anlage „${files[0].name || files[0].id}“` : `die ${files.length} Anlagen`];
}

/** A document laid out for printing shows its pages and holds nothing else. */
export function printLayoutNote(source: PDFDocument): string {
  const isFillable = allFields(source).some(({ type }) => type !== 'signature' && type !== 'button');
  return noteOn([
    ...attachmentsOf(source),
    ...(isFillable ? ['die Formularfelder zum Ausfüllen'] : []),
    ...(hasHiddenTexts(source) ? ['die Texte der Kommentare'] : []),
    ...missedFrom(source),
  ]);
}

/** Attachments come along without being seen. */
export function attachmentsNote(files: readonly EmbeddedFile[]): string {
  if (files.length === 0) return '';
  if (files.length > 1) return `Die ${files.length} Anlagen sind auch im neuen Dokument.`;
  return `Die Anlage „${files[0].name || files[0].id}“ ist auch im neuen Dokument.`;
}

/** Pages for one customer would bring the amounts and accounts of the others. */
function severalInvoicesNote(source: PDFDocument, files: readonly EmbeddedFile[]): string {
  const ids = new Set(files.map(({ id }) => id));
  const count = countInvoices(
    source,
    invoiceFiles(source).filter(({ id }) => ids.has(id)),
  );
  return count > 1 ? `Darunter sind die Daten von ${count} E-Rechnungen. Wer es bekommt, kann sie alle lesen.` : '';
}

export function extractNotes(source: PDFDocument, pages: readonly number[]): string {
  const isWhole = new Set(pages).size === source.getPageCount();
  const files = filesWithPages(fileOrigins(source), pages, { isWhole });
  return [attachmentsNote(files), severalInvoicesNote(source, files), missingNote(source, [pages])]
    .filter(Boolean)
    .join(' ');
}

/** Before a document is split: where its attachments go, and which of the parts are e-invoices. */
export function splitNotes(source: PDFDocument): { hints: string[]; warning?: string } {
  const origins = fileOrigins(source);
  const loose = origins.flatMap(({ file, pages }) => (pages ? [] : file));
  const hints: string[] = [];
  if (loose.length < origins.length)
    hints.push('Anlagen kommen in den Teil mit den Seiten, mit denen sie ins Dokument gekommen sind.');
  if (loose.length > 0) {
    const which = loose.length < origins.length ? 'übrigen ' : '';
    hints.push(`Die ${which}${loose.length === 1 ? 'Anlage kommt' : 'Anlagen kommen'} in den ersten Teil.`);
  }
  if (origins.some(({ pages }) => pages?.length === 0))
    hints.push('Anlagen, deren Seiten gelöscht sind, bleiben im Original.');
  const invoices = invoiceFiles(source);
  const looseInvoices = invoiceFiles(source, loose);
  const areBound = looseInvoices.length < invoices.length;
  if (areBound)
    hints.push('Als E-Rechnung gilt ein Teil, der alle Seiten einer Rechnung hat und die Daten keiner anderen.');
  else if (invoices.length > 0) hints.push('Als E-Rechnung gilt nur das Original, keiner der Teile.');
  const count = countInvoices(source, looseInvoices);
  if (count === 0 || countInvoices(source, invoices) < 2) return { hints };
  const data = count === 1 ? 'einer E-Rechnung' : `von ${count} E-Rechnungen`;
  return {
    hints,
    warning: `In den ersten Teil kommen die Daten ${data}, deren Seiten nicht bekannt sind. Wer ihn bekommt, kann sie lesen.`,
  };
}
