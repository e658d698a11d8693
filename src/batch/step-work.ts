/** What each step does to a file's bytes, by the function that its tool calls. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { headingsOfDocument, outlineFromHeadings } from '../annotations/bookmarks/headings.ts';
import { addAutoLinks, addressesOfDocument } from '../annotations/links/web-addresses.ts';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { isDynamicXfa } from '../checks/pdfa/fixed-looks.ts';
import { assessPdfA, makePdfA } from '../checks/pdfa/make-pdfa.ts';
import { saveWithTrueClaims } from '../checks/true-claims.ts';
import { type EdgeTexts, findCoveredPage } from '../editing/marks/covered-text.ts';
import { stampHeaderFooter, stampWatermark } from '../editing/marks/page-marks.ts';
import { compressDocument } from '../pages/compress/compress-document.ts';
import { BATCH_COMPRESSION_LEVELS } from '../pages/compress/compression-levels.ts';
import { deletePages } from '../pages/operations/delete-pages.ts';
import { invoiceFiles } from '../pages/operations/several-invoices.ts';
import { describePageList } from '../pages/page-texts.ts';
import { withRenderDocument } from '../pages/with-render-document.ts';
import { pageAnnots } from '../pdf/annotations/annotation-look.ts';
import { listEmbeddedFiles } from '../pdf/attachments/embedded-files.ts';
import { countStampedPages } from '../pdf/content/stamp-markers.ts';
import { loadPdf, modifyPdf } from '../pdf/document.ts';
import { dictAt, dictsAt, entryAt, hasName } from '../pdf/objects/dict-entries.ts';
import { readOutline, writeOutline } from '../pdf/outline/outline.ts';
import { decodePdfText } from '../pdf/pdf-strings.ts';
import { ONLY_FIELDS } from '../pdf/xfa/hidden-pages.ts';
import { croppedWarning } from '../protection/sanitising/cropped-text.ts';
import { cleanDocument, DEFAULT_SANITIZE_OPTIONS } from '../protection/sanitising/sanitize-document.ts';
import { stayingTextWarnings } from '../protection/sanitising/staying-text.ts';
import { INVOICE_ATTACHMENTS } from '../workspace/files/open-notices.ts';
import type { BatchContext } from './batch-context.ts';
import type { StepId, StepWork } from './step-config.ts';
import { PAGE_NUMBER_TEXT, WATERMARK_TEXT } from './step-config.ts';

/**
 * Index 4 is the fifth parameter of `StepWork`, counted from 0: the callback. A parameter put in
 * before it there would shift this to another type.
 */
type Note = Parameters<StepWork>[4];

/**
 * The change works on the loaded document in place, and its return value is awaited but otherwise
 * ignored, so callbacks may return anything. The file is saved even when the change did nothing,
 * so callers who want the same bytes back must decide that beforehand. The original bytes go along
 * to the saving, and what it reports as lost becomes notes.
 */
async function modify(bytes: Uint8Array, note: Note, change: (doc: PDFDocument) => unknown): Promise<Uint8Array> {
  const doc = await loadPdf(bytes);
  await change(doc);
  const saved = await saveWithTrueClaims(doc, bytes);
  saved.lost.forEach(note);
  return saved.bytes;
}

/** Fails for a dynamic form, whose pages in the file nobody sees. */
function modifyPages(bytes: Uint8Array, note: Note, change: (doc: PDFDocument) => unknown): Promise<Uint8Array> {
  return modify(bytes, note, (doc) => {
    // Thrown before anything is saved. `runAction` turns it into the error of this one file.
    if (isDynamicXfa(doc)) throw new Error(ONLY_FIELDS);
    return change(doc);
  });
}

/** Searches the pages as they are shown, and writes the file anew only when something was found. */
async function changeWhereFound<Found>(
  context: BatchContext,
  bytes: Uint8Array,
  note: Note,
  find: (proxy: PDFDocumentProxy) => Promise<Found[]>,
  change: (doc: PDFDocument, found: Found[]) => unknown,
): Promise<Uint8Array> {
  // The search runs on the document of pdf.js, the change on one that pdf-lib loads from the same
  // bytes. Nothing may alter the bytes in between, or the page indexes found would no longer fit.
  const found = await withRenderDocument(context, bytes, (proxy) => {
    // Checked here too, as `modifyPages` is only reached after a find. Without this, a dynamic
    // form with no finds would come back as a success.
    if (proxy.isPureXfa) throw new Error(ONLY_FIELDS);
    return find(proxy);
  });
  // The very same array has to come back when nothing was found: `lossNotes` compares it by
  // identity to tell whether the file was rewritten.
  return found.length > 0 ? modifyPages(bytes, note, (doc) => change(doc, found)) : bytes;
}

/** The names of those that hang on a page by a pin. */
const filesOnPages = (doc: PDFDocument) =>
  doc
    .getPages()
    .flatMap(pageAnnots)
    .filter((annot) => hasName(annot, 'Subtype', 'FileAttachment'))
    .map((annot) => dictAt(annot, 'FS'))
    .map((file) => decodePdfText(entryAt(file, 'UF') ?? entryAt(file, 'F')) || 'Datei ohne Namen');

/** Nobody sees it before the form is filled in, and then its totals are wrong. */
function noteLostCalculations(doc: PDFDocument, note: Note): void {
  // `CO` lists the fields that calculate, in their order. Both callers ask before they clean or
  // convert, while the entry is still as the original has it.
  if (dictsAt(dictAt(doc.catalog, 'AcroForm'), 'CO').length > 0)
    note(
      'Das Formular rechnet im Ergebnis nicht mehr und blendet keine Felder mehr ein oder aus. Wer es ausfüllen soll, braucht das Original.',
    );
}

const NO_TEXTS = { left: '', center: '', right: '' };

/** Bank details in the footer of a letter, for one, can't be read below a number. */
async function noteCoveredText(context: BatchContext, bytes: Uint8Array, look: EdgeTexts, note: Note): Promise<void> {
  const { signal = new AbortController().signal } = context;
  // Placeholders are longer than their numbers.
  const center = look.footer.center.replace(/\{seiten?\}/g, '10');
  // The default text is looked up as "Seite 10 von 10". Only this copy changes; the caller's
  // `look` keeps its placeholders.
  const texts = { ...look, footer: { ...look.footer, center } };
  const covered = await withRenderDocument(context, bytes, (proxy) => findCoveredPage(proxy, texts, signal)).catch(
    () => {
      // A cancel must go on as an error and not end up as a note. Any other failure costs only
      // this check, and the numbered file stays a success.
      signal.throwIfAborted();
      note('Ob die Seitenzahlen über anderem Text stehen, ließ sich nicht prüfen.');
      return undefined;
    },
  );
  // The index counts from 0, so the first page is 0 and a plain truth test would miss it. Index 0
  // is named as page 1.
  if (covered !== undefined) note(`Die Seitenzahlen stehen über anderem Text, zuerst auf Seite ${covered + 1}.`);
}

/**
 * The type demands an entry for each `StepId`. An error thrown by one ends the file's whole run:
 * later steps are skipped, and the notes gathered so far are dropped in favour of the error.
 */
export const STEP_WORK: Record<StepId, StepWork> = {
  async ocr(bytes, _options, { ocr }, _fileName, note) {
    if (!ocr) throw new Error('Texterkennung steht hier nicht zur Verfügung.');
    // The result goes on as it is, without `modify`, so saving is up to the context's function.
    return ocr(bytes, note);
  },

  async blankPages(bytes, _, context, _fileName, note) {
    if (!context.findBlankPages) throw new Error('Leere Seiten lassen sich hier nicht erkennen.');
    return changeWhereFound(context, bytes, note, context.findBlankPages, (doc, blank) => {
      // Three blank pages of three would leave a document without pages. Returning here skips the
      // deletion, yet the file is still saved anew.
      if (blank.length === doc.getPageCount()) return note('Alle Seiten sind leer; sie bleiben im Dokument.');
      deletePages(doc, blank);
      // `runAction` takes a new note from this step as the sign that page numbers in earlier notes
      // may no longer fit. Dropping pages silently would also lose that hint.
      note(`Als leer weggelassen: ${describePageList(blank)}.`);
    });
  },

  bookmarks: (bytes, _, context, _fileName, note) =>
    changeWhereFound(context, bytes, note, headingsOfDocument, (doc, headings) => {
      // Bookmarks that exist are kept, even if the headings would give other ones. The test stands
      // here because it needs the loaded document, so the file is rewritten either way.
      if (readOutline(doc).length === 0) writeOutline(doc, outlineFromHeadings(headings));
    }),

  links: (bytes, _, context, _fileName, note) =>
    changeWhereFound(context, bytes, note, addressesOfDocument, addAutoLinks),

  async pageNumbers(bytes, { text = PAGE_NUMBER_TEXT }, context, fileName, note) {
    // Stamping and the search for covered text share this, so that both mean the same place on the
    // page.
    const look = { header: NO_TEXTS, footer: { ...NO_TEXTS, center: text }, size: 9, margin: 28 };
    // Set inside the callback and read after the await, once the callback has run.
    let marked = 0;
    const numbered = await modifyPages(bytes, note, (doc) => {
      // They stay, as they may say more than a number; two numbers over each other can't be read.
      marked = text.trim() ? countStampedPages(doc).HeaderFooter : 0;
      // Counted before the stamping, which would otherwise add its own marks to the count.
      if (marked > 0) {
        const pages = marked === 1 ? 'Eine Seite hatte' : `${marked} Seiten hatten`;
        note(`${pages} schon Kopf- oder Fußzeilen von Parvela. Die neuen Seitenzahlen können darüber stehen.`);
      }
      const numbering = { color: [0.35, 0.4, 0.48], startNumber: 1, date: context.date, fileName } as const;
      return stampHeaderFooter(doc, { ...look, ...numbering });
    });
    // Searches the original bytes, since in `numbered` the new numbers themselves would be found.
    // When earlier stamps were counted, the note above has already warned of overlaps.
    if (marked === 0) await noteCoveredText(context, bytes, look, note);
    return numbered;
  },

  watermark: (bytes, { text = WATERMARK_TEXT }, _context, _fileName, note) =>
    modifyPages(bytes, note, (doc) => {
      // A text of spaces leaves the pages as they are; the default only steps in when no text is
      // given at all.
      if (!text.trim()) return undefined;
      return stampWatermark(doc, { text, size: 64, fit: true, opacity: 0.14, color: [0.72, 0.14, 0.24], angle: 45 });
    }),

  // Uses `modify`, so unlike the stamping steps it doesn't refuse dynamic forms. The order counts:
  // lost calculations are noted before the cleaning, while text and attachments that stay are
  // looked up after it.
  sanitize: (bytes, _options, { signal }, _fileName, note) =>
    modify(bytes, note, async (doc) => {
      noteLostCalculations(doc, note);
      // The two overrides must follow the spread to win over the defaults.
      await cleanDocument(doc, { ...DEFAULT_SANITIZE_OPTIONS, attachments: false, comments: false });
      for (const warning of await stayingTextWarnings(doc, signal)) note(warning);
      const names = [...listEmbeddedFiles(doc).map(({ name }) => name), ...filesOnPages(doc)];
      // If one of two names fits the invoice pattern, `others` holds 1 of 2 and both notes are
      // given. If both fit, only the first is.
      const others = names.filter((name) => !INVOICE_ATTACHMENTS.test(name));
      if (others.length < names.length) note('Die Daten der E-Rechnung (XML) bleiben enthalten.');
      if (others.length > 0) note(`Das Dokument behält seine Anlagen: ${others.join(', ')}.`);
    }),

  compress: (bytes, { level = 'balanced' }, { resample }, _fileName, note) =>
    modify(bytes, note, (doc) => compressDocument(doc, BATCH_COMPRESSION_LEVELS[level], resample)),

  // Writes a claim of conformance itself and checks it below, so it goes through `modifyPdf`
  // instead of the local `modify`.
  pdfa: (bytes, _options, { signal }, _fileName, note) =>
    modifyPdf(bytes, async (doc) => {
      const { ok, blockers } = assessPdfA(doc);
      // Stops before the conversion touches anything; the blockers become the error text.
      if (!ok) throw new Error(blockers.join(' '));
      // Archived without its data, an invoice would be lost for the tax office.
      const part = invoiceFiles(doc).length > 0 ? 3 : 2;
      // Must match an entry of the claims read back below: "PDF/A-3b" with an invoice file, else
      // "PDF/A-2b".
      const claim = `PDF/A-${part}b`;
      noteLostCalculations(doc, note);
      // Counted before the conversion, after which there would be nothing left to warn about.
      const hasFiles = listEmbeddedFiles(doc).length + filesOnPages(doc).length > 0;
      if (part === 3) note('Als PDF/A-3b gespeichert: So bleiben die Daten der E-Rechnung enthalten.');
      // The conversion drops them without a word.
      else if (hasFiles) note('Die Anlagen stehen nur im Original; PDF/A-2b nimmt sie nicht mit.');
      const cropped = await croppedWarning(doc.getPages(), signal);
      if (cropped) note(cropped);
      const notes = await makePdfA(doc, part);
      // The file only counts as converted when the claim can be read back from it. Otherwise the
      // notes explain the failure, and with no notes `failureText` falls back to its general
      // sentence.
      if (!readConformanceClaims(doc).includes(claim)) throw new Error(notes.join(' '));
      for (const text of notes) note(text);
    }),
};
