/**
 * Prints a dynamic XFA form as it is shown, with what was typed. The platform's own viewer, which prints all other
 * documents, mostly knows only the page beneath the form.
 */

import { type PDFDocumentProxy, XfaLayer } from 'pdfjs-dist';
import { drawXfaPage } from '../../../pdf/xfa/xfa-layer.ts';
import { printSheets, SHEET_SCALE } from './print-sheets.ts';

export async function printXfaForm(proxy: PDFDocumentProxy): Promise<void> {
  const pages = (proxy.allXfaHtml as { children: object[] }).children;
  await printSheets(
    pages.map((xfaHtml) => {
      const viewport = XfaLayer.getPageViewport(xfaHtml, { scale: SHEET_SCALE });
      const { width, height } = viewport;
      return { width, height, content: drawXfaPage(proxy, xfaHtml, viewport, 'print') };
    }),
  );
}
