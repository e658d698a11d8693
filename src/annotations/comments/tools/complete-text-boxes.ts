/**
 * The engine draws a text box only when its letters are Western European. One with "ş" or "ł" is saved without an
 * appearance, or with its old one, and readers then drop letters. And it never wraps: a line that is longer than the
 * page becomes tiny. Those are drawn here.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { appendToPdf } from '../../../pdf/incremental-save.ts';
import { hasName } from '../../../pdf/objects/dict-entries.ts';
import { PdfError } from '../../../pdf/pdf-error.ts';
import type { TypedTextBox } from '../../../workspace/files/converters.ts';
import { textOf } from '../../appearances/annotation-entries.ts';
import { drawFreeText } from '../../appearances/free-text.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { findFramed, restoreFrame } from './framed-text-boxes.ts';

const BEYOND_WIN_ANSI = /[^\n\r\x20-\x7e\xa0-\xff€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ]/;

/** In large letters, this many may be wider than a page. */
const LONG_LINE = /.{40}/;

/** `typed` are the text boxes that the engine has just written into `bytes`; `before` is the file without them. */
export async function completeTextBoxes(
  bytes: Uint8Array,
  typed: readonly TypedTextBox[],
  before?: { bytes: Uint8Array; proxy: PDFDocumentProxy; password?: string },
): Promise<Uint8Array> {
  try {
    const framed = before ? await findFramed(typed, before) : [];
    const undrawn = typed.filter(
      (box) =>
        !framed.some((known) => known.box === box) &&
        (box.isWrapped || BEYOND_WIN_ANSI.test(box.value) || LONG_LINE.test(box.value)),
    );
    if (undrawn.length + framed.length === 0) return bytes;
    return await appendToPdf(
      bytes,
      async (doc) => {
        for (const box of framed) await restoreFrame(doc, box);
        for (const { pageIndex, value } of undrawn) {
          for (const { dict } of listPageAnnotations(doc, pageIndex)) {
            if (hasName(dict, 'Subtype', 'FreeText') && textOf(dict, 'Contents') === value)
              await drawFreeText(doc, dict, doc.getPage(pageIndex));
          }
        }
      },
      before?.password,
    );
  } catch (error) {
    // The text is in the file all the same, and saving must not fail over its look.
    if (error instanceof PdfError) return bytes;
    throw error;
  }
}
