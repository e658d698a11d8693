/** Annotations as PDF/A wants them: what shows also prints, has one drawing, and plays nothing. */

import { PDFDict, type PDFDocument, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags, appearanceStreamOf, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { drawAnnotsIntoPage } from '../../pdf/annotations/flatten-annotations.ts';
import { addFormXObject } from '../../pdf/drawing/appearance.ts';
import { deleteEntries, dictAt, entryAt, hasName, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { eraseAnnotations } from '../../protection/sanitising/erase-annotations.ts';
import { sentences } from './conversion.ts';
import { fieldTypeOf, isWidget } from './fixed-looks.ts';
import { FORBIDDEN_ANNOTATIONS, hasNoArea } from './rules/object-findings.ts';

const { print, invisible, hidden, noView, toggleNoView } = ANNOT_FLAGS;

/**
 * RichMedia is tested beside the types in the set; an annotation without a Subtype doesn't count
 * as media.
 */
const isMedia = (annot: PDFDict) =>
  FORBIDDEN_ANNOTATIONS.has(nameAt(annot, 'Subtype') ?? '') || hasName(annot, 'Subtype', 'RichMedia');

/**
 * noView hides on screen, and without print nothing reaches paper either. With the PDF's bits, F
 * 32 gives 32 & 36 = 32 and never shows; F 36 gives 36 and still prints.
 */
const neverShows = (annot: PDFDict) =>
  (annotFlags(annot) & hidden) !== 0 || (annotFlags(annot) & (noView | print)) === noView;

/** Buttons must list their states, everything else must not. */
function keepNormalAppearance(doc: PDFDocument, annot: PDFDict): void {
  const { context } = doc;
  const fieldType = fieldTypeOf(annot);
  // An empty place for a signature, or a button without a caption, has no look.
  const blank = () => (fieldType === 'Sig' || fieldType === 'Btn' ? addFormXObject(doc, [0, 0, 1, 1], []) : undefined);
  // Stays unresolved, so that a reference to a stream is written back as a reference; isStream
  // looks through it.
  let kept = dictAt(annot, 'AP')?.get(pdfName('N')) ?? blank();
  const isStream = (value: PDFObject | undefined) => context.lookup(value) instanceof PDFStream;
  const states = context.lookup(kept);
  // Some programs list no state at all.
  if (states instanceof PDFDict && !states.values().some(isStream)) kept = blank();
  // Taken after the replacement above, since blank may have turned a list without drawings into a
  // single stream.
  const isSingle = isStream(kept);
  // A button's lone drawing becomes the state Normal, and AS must name that state for the drawing
  // to show.
  if (fieldType === 'Btn' && isSingle) {
    kept = context.obj({ Normal: kept });
    annot.set(pdfName('AS'), pdfName('Normal'));
  } else if (fieldType !== 'Btn' && !isSingle) kept = appearanceStreamOf(doc, annot)?.ref ?? blank();
  // The new AP holds N alone, which drops the rollover and pressed looks, R and D.
  if (kept) annot.set(pdfName('AP'), context.obj({ N: kept }));
  else deleteEntries(annot, 'AP');
}

/** Gives the notes. */
export function fitAnnotationsForArchive(doc: PDFDocument): string[] {
  // Collected over all pages and erased after the loop, when their stills are already drawn into
  // the pages.
  const media: PDFDict[] = [];
  let madePrintable = false;
  let madeVisible = false;
  for (const page of doc.getPages()) {
    const annots = pageAnnots(page);
    const players = annots.filter(isMedia);
    drawAnnotsIntoPage(
      doc,
      page,
      players.filter((annot) => !neverShows(annot)),
    );
    media.push(...players);
    for (const annot of annots) {
      // Media gets erased below, so it needs no mending; a popup without F stays as it is.
      if (isMedia(annot) || (hasName(annot, 'Subtype', 'Popup') && !entryAt(annot, 'F'))) continue;
      // Hiding is forbidden. Without an area it stays out of sight and keeps its value or text.
      if (neverShows(annot)) annot.set(pdfName('Rect'), doc.context.obj([0, 0, 0, 0]));
      // Read after Rect may have been emptied above, so that what was hidden raises neither note.
      const hasLook = !hasNoArea(annot) && !['Link', 'Popup'].includes(nameAt(annot, 'Subtype') ?? '');
      // The notes depend on the old flags, so F is rewritten only after them. On an annotation
      // with a look, F 36 (print and noView) sets madeVisible and becomes 4; F 0 sets
      // madePrintable and becomes 4; F 4 sets neither.
      const isOnlyPrinted = (annotFlags(annot) & (print | noView)) === (print | noView);
      madeVisible ||= hasLook && isOnlyPrinted;
      madePrintable ||= hasLook && !isOnlyPrinted && (annotFlags(annot) & print) === 0;
      annot.set(
        pdfName('F'),
        doc.context.obj((annotFlags(annot) & ~(invisible | hidden | noView | toggleNoView)) | print),
      );
      if (isWidget(annot)) deleteEntries(annot, 'A');
      keepNormalAppearance(doc, annot);
    }
  }
  eraseAnnotations(doc, media);
  return sentences(
    media.length > 0 && 'Video, Ton und 3D-Inhalte entfernt; ihr Standbild bleibt.',
    madePrintable && 'Kommentare und Felder erscheinen jetzt am Bildschirm und im Druck gleich.',
    madeVisible && 'Was nur im Druck erschien, steht jetzt auch am Bildschirm; PDF/A lässt keinen Unterschied zu.',
  );
}
