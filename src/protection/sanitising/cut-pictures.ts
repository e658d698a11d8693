/** Pictures that were cropped on the page. The clip only hides what was cut off. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { pageListText } from '../../formats/list-text.ts';
import { listPageImages } from '../../pdf/content/image-placements.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { breathe } from '../../pdf/pause.ts';

/** Reading the operations takes longest, and hardly a page has such a clip. */
const CLIPS_PICTURE = /\sW\s+n\s+(?:\/\S+\s+Do|BI)\s/;

function hasCutPicture(doc: PDFDocument, pageIndex: number): boolean {
  try {
    const content = decodeLatin1(readPageContent(doc, doc.getPage(pageIndex)));
    return CLIPS_PICTURE.test(content) && listPageImages(doc, pageIndex).some(({ clip }) => clip);
  } catch {
    // None on a page that can't be read.
    return false;
  }
}

export async function cutPicturesWarning(doc: PDFDocument, signal?: AbortSignal): Promise<string | undefined> {
  const pageNumbers: number[] = [];
  for (const pageIndex of doc.getPageIndices()) {
    if (hasCutPicture(doc, pageIndex)) pageNumbers.push(pageIndex + 1);
    await breathe();
    signal?.throwIfAborted();
  }
  return pageNumbers.length > 0
    ? `Zugeschnittene Bilder stecken noch ganz in der Datei (${pageListText(pageNumbers)}). Wer sie bekommt, kann auch den abgeschnittenen Teil zeigen. Er geht erst, wenn auf der Seite etwas geschwärzt wird.`
    : undefined;
}
