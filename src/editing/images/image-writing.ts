/** Writes what was done to a page's image by hand. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { ImagePlacement } from '../../pdf/content/image-placements.ts';
import type { Matrix } from '../../pdf/geometry/matrix.ts';
import { notify } from '../../ui/notify.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { type CropRect, cropImage, findImageAgain, reframeImage, removeImage, replaceImage } from './image-edits.ts';

/** One of them. */
export interface ImageChange {
  /** Moves, scales or turns what is seen of the image into this frame. */
  frame?: Matrix;
  /** Shows only this of it, or with null the whole image. */
  crop?: CropRect | null;
  /** Puts another picture into the frame. */
  replacement?: File;
  isRemoved?: true;
}

export interface ImageEdit {
  /** 1-based. */
  page: number;
  /** As the document has it before. */
  image: ImagePlacement;
  label: string;
  change: ImageChange;
}

/** Gives whether a description went with what was replaced. */
async function changeImage(doc: PDFDocument, { page, image, change }: ImageEdit): Promise<boolean> {
  const { frame, crop, replacement, isRemoved } = change;
  const op = findImageAgain(doc, page - 1, image);
  if (frame) reframeImage(doc, page - 1, op, frame);
  if (crop !== undefined) cropImage(doc, page - 1, op, crop);
  if (isRemoved) removeImage(doc, page - 1, op);
  return !!replacement && replaceImage(doc, page - 1, op, await readFileBytes(replacement));
}

const UNDESCRIBED =
  'Der Alternativtext beschrieb das alte Bild und ist entfernt. Einen neuen schreibst du unter „Barrierefreiheit“.';

export const writeImageEdit = lastingEdit('image', async (documentId, edit: ImageEdit) => {
  let isUndescribed = false;
  const isDone = await editDocument(documentId, edit.label, async (doc) => {
    isUndescribed = await changeImage(doc, edit);
  });
  if (isDone && isUndescribed) notify.info(UNDESCRIBED);
  return isDone;
});
