/** Whether a page is a picture, and what of its text can be searched. */

import { type PDFDict, type PDFDocument, type PDFPage, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { dictAt, hasName, numberAt } from '../objects/dict-entries.ts';
import { pageResources, tryDecodeStream } from '../resources/stream-content.ts';
import { readPageContent } from './page-content.ts';
import { REDACTED_POINT, SCANNED_POINT } from './redacted-point.ts';

/** Pixels of the shorter and the longer side: fewer make no readable page. Receipts are narrow. */
const SMALLEST_SCAN = [400, 800];
const HIDDEN_TEXT = /(?:^|\s)3\s+Tr\s/;

/** "recognised" text lies hidden over its picture and may be misread; "bare" pictures have none. */
export type PicturedText = 'recognised' | 'bare' | undefined;

function formsIn(resources: PDFDict | undefined): PDFStream[] {
  const list = dictAt(resources, 'XObject');
  return (list?.keys() ?? []).map((name) => list?.lookup(name)).filter((object) => object instanceof PDFStream);
}

function isScan({ dict }: PDFStream): boolean {
  const sides = [numberAt(dict, 'Width') ?? 0, numberAt(dict, 'Height') ?? 0].sort((a, b) => a - b);
  return hasName(dict, 'Subtype', 'Image') && sides.every((side, index) => side >= SMALLEST_SCAN[index]);
}

function contentOf(doc: PDFDocument, page: PDFPage): string {
  try {
    return decodeLatin1(readPageContent(doc, page));
  } catch {
    return '';
  }
}

/** The pictures on a page that are large enough to hold its text. */
export function scansOn(page: PDFPage): PDFStream[] {
  const objects = formsIn(pageResources(page));
  return [...objects, ...objects.flatMap(({ dict }) => formsIn(dictAt(dict, 'Resources')))].filter(isScan);
}

export function picturedText(doc: PDFDocument, page: PDFPage): PicturedText {
  if (scansOn(page).length === 0) return undefined;
  const forms = formsIn(pageResources(page)).filter(({ dict }) => hasName(dict, 'Subtype', 'Form'));
  const content = contentOf(doc, page);
  // What redacting leaves is the page's own text, unless that was recognised.
  if (content.startsWith(REDACTED_POINT) && !content.startsWith(`${REDACTED_POINT}\n${SCANNED_POINT}`))
    return undefined;
  const isHidden = (text: string) => HIDDEN_TEXT.test(text);
  const isRecognised =
    isHidden(content) || forms.some((form) => isHidden(decodeLatin1(tryDecodeStream(doc, form) ?? new Uint8Array())));
  return isRecognised ? 'recognised' : 'bare';
}
