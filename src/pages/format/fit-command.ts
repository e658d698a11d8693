/** Brings pages of an open document to a paper size, as one step to undo. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { measureScaleStore } from '../../annotations/measuring/measure-commands.ts';
import { listMeasurements } from '../../annotations/measuring/measurement-annotations.ts';
import { DEFAULT_SCALE, formatScale, type MeasureScale } from '../../annotations/measuring/measuring.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { notify } from '../../ui/notify.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { resampleImage } from '../compress/resample-image.ts';
import { bleedNote } from './bleed-note.ts';
import { fitToPaper, PAPER_SIZES } from './fit-to-paper.ts';
import { picturesNote } from './outside/pictures-note.ts';

/** By which lengths are measured: as it was set, else as it was before. */
function scaleInUse(documentId: string, doc: PDFDocument): MeasureScale | undefined {
  // The last measurement with a scale of its own counts. `DEFAULT_SCALE` stands in only if
  // something was measured at all; otherwise the result is undefined and `fitPages` leaves the
  // scale note out.
  const measured = listMeasurements(doc);
  const last = measured.findLast((measurement) => measurement.scale)?.scale;
  return measureScaleStore.getState().byDoc[documentId] ?? last ?? (measured.length > 0 ? DEFAULT_SCALE : undefined);
}

/** Whoever measures on would get wrong lengths: the scale is set for the whole document, by hand. */
function scaleNote(scale: MeasureScale, printed: readonly number[]): string | undefined {
  // Rounding to four places makes nearly equal factors one: 0.70711, 0.70709 and 1 leave just
  // 0.7071. Pages printed at their old size need no note.
  const changes = [...new Set(printed.map((times) => times.toFixed(4)))].map(Number).filter((times) => times !== 1);
  if (changes.length === 0) return undefined;
  // Shorter print means a larger ratio: 100 with lengths printed at 0.5 becomes 100 / 0.5 = 200.
  const scales = changes.map((times) => formatScale({ ...scale, ratio: scale.ratio / times }));
  // With more than three different scales, only the first three are named.
  const now = scales.length === 1 ? `wird ${scales[0]}` : `wird je nach Seite ${scales.slice(0, 3).join(' oder ')}`;
  return `Die angepassten Seiten haben einen anderen Maßstab: Aus ${formatScale(scale)} ${now}. Stelle ihn ein, bevor du dort weiter misst.`;
}

const totalsNote = (totals: readonly string[]) =>
  totals.length > 0
    ? `Bitte ${listWithMore(totals)} prüfen: Felder, die beim Zuschneiden weggefallen sind, zählten darin mit.`
    : undefined;

const bookmarksNote = (titles: readonly string[]) =>
  titles.length > 0
    ? `In den Lesezeichen stehen noch Überschriften, die weggeschnitten sind: ${listWithMore(titles.map((title) => `„${title}“`))}.`
    : undefined;

export async function fitPages(
  documentId: string,
  pageIndices: readonly number[],
  paper: keyof typeof PAPER_SIZES,
): Promise<void> {
  // Filled inside the edit but shown after it, so that an edit that isn't done announces nothing.
  let notes: (string | undefined)[] = [];
  const done = await editDocument(documentId, `Auf ${paper} bringen`, async (doc) => {
    const scale = scaleInUse(documentId, doc);
    // Has to come before the fitting: it compares the trim box with the crop box, and fitting
    // deletes the one and replaces the other.
    const bleed = bleedNote(pageIndices.map((index) => doc.getPage(index)));
    const fitted = await fitToPaper(doc, pageIndices, PAPER_SIZES[paper], resampleImage);
    notes = [
      bleed,
      scale && scaleNote(scale, fitted.printed),
      totalsNote(fitted.totals),
      picturesNote(fitted.wholePictures),
      bookmarksNote(fitted.bookmarks),
    ];
  });
  if (done) for (const note of notes) if (note) notify.info(note);
}
