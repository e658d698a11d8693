/** Writes the marks that a dialog has described, also when the program ended meanwhile. */

import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import {
  type BatesOptions,
  type HeaderFooterOptions,
  stampBates,
  stampHeaderFooter,
  stampWatermark,
  type WatermarkOptions,
} from './page-marks.ts';

interface PageMarks {
  label: string;
  /** One of them. */
  headerFooter?: HeaderFooterOptions;
  watermark?: WatermarkOptions;
  bates?: BatesOptions;
}

/** `onNumbered` is given the first and the last Bates number. */
export const writePageMarks = lastingEdit(
  'pageMarks',
  (
    documentId,
    { label, headerFooter, watermark, bates }: PageMarks,
    onNumbered?: (numbers: { first: string; last: string }) => void,
  ) =>
    editDocument(documentId, label, async (doc, { onProgress }) => {
      if (headerFooter) await stampHeaderFooter(doc, headerFooter, onProgress);
      if (watermark) await stampWatermark(doc, watermark, onProgress);
      if (bates) onNumbered?.(await stampBates(doc, bates, onProgress));
    }),
);
