/** Makes a PDF of plain text: A4 pages with 45 lines. */

import { createPdf, savePdf } from '../document.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import { breathe } from '../pause.ts';
import { A4_SIZE, TEXT_COLOR, wrapTextToWidth } from './report-text.ts';

/** 20 mm. */
const MARGIN = 56.7;
const FONT_SIZE = 11;
const LINE_HEIGHT = 16;

export async function textToPdf(text: string, title?: string): Promise<Uint8Array> {
  const doc = await createPdf();
  if (title) doc.setTitle(title, { showInWindowTitleBar: true });
  const font = await embedAppFont(doc);
  const [width, height] = A4_SIZE;
  const lines = wrapTextToWidth(text, font, FONT_SIZE, width - 2 * MARGIN);
  const perPage = Math.floor((height - 2 * MARGIN) / LINE_HEIGHT);
  for (let first = 0; first < lines.length; first += perPage) {
    await breathe();
    const page = doc.addPage(A4_SIZE);
    page.setFont(font);
    page.setFontSize(FONT_SIZE);
    page.setFontColor(TEXT_COLOR);
    for (const [row, line] of lines.slice(first, first + perPage).entries()) {
      if (line) page.drawText(line, { x: MARGIN, y: height - MARGIN - FONT_SIZE - LINE_HEIGHT * row });
    }
  }
  return savePdf(doc);
}
