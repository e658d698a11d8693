/** Brings pages of an open document to a paper size, as one step to undo. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { measureScaleStore } from '../../annotations/measuring/measure-commands.ts';
import { listMeasurements } from '../../annotations/measuring/measurement-annotations.ts';
import { DEFAULT_SCALE, formatScale } from '../../annotations/measuring/measuring.ts';
import { notify } from '../../ui/notify.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { fitToPaper, PAPER_SIZES } from './fit-to-paper.ts';

/** Whoever measures on would get wrong lengths: the scale is set for the whole document, by hand. */
function scaleNote(documentId: string, doc: PDFDocument, printed: readonly number[]): string | undefined {
  const set = measureScaleStore.getState().byDoc[documentId];
  const changes = [...new Set(printed.map((times) => times.toFixed(4)))].map(Number).filter((times) => times !== 1);
  if (changes.length === 0 || (!set && listMeasurements(doc).length === 0)) return undefined;
  const scale = set ?? DEFAULT_SCALE;
  const scales = changes.map((times) => formatScale({ ...scale, ratio: scale.ratio / times }));
  const now = scales.length === 1 ? `wird ${scales[0]}` : `wird je nach Seite ${scales.slice(0, 3).join(' oder ')}`;
  return `Die angepassten Seiten haben einen anderen Maßstab: Aus ${formatScale(scale)} ${now}. Stelle ihn ein, bevor du dort weiter misst.`;
}

export async function fitPages(
  documentId: string,
  pageIndices: readonly number[],
  paper: keyof typeof PAPER_SIZES,
): Promise<void> {
  let note: string | undefined;
  const done = await editDocument(documentId, `Auf ${paper} bringen`, async (doc) => {
    note = scaleNote(documentId, doc, await fitToPaper(doc, pageIndices, PAPER_SIZES[paper]));
  });
  if (done && note) notify.info(note);
}
