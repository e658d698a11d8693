/** Makes a PDF of plain text: A4 pages with 45 lines. */

import { createPdf, savePdf } from '../document.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import { letterMeasure } from '../fonts/letter-widths.ts';
import { breathe } from '../pause.ts';
import { wrapText } from '../text/wrap-text.ts';
import { Typesetter } from '../typesetting/typesetter.ts';
import { A4_SIZE } from './report-text.ts';

/** 20 mm. */
const MARGIN = 56.7;
const FONT_SIZE = 11;
const LINE_HEIGHT = 16;

/** Measuring letter by letter is much faster, and right for these. */
const USUAL = /^[ -~\u00a0-\u00ff]*$/;

export async function textToPdf(text: string, title?: string): Promise<Uint8Array> {
  const doc = await createPdf();
  if (title) doc.setTitle(title, { showInWindowTitleBar: true });
  const font = await embedAppFont(doc);
  const typesetter = new Typesetter(doc, font, font);
  const tokensOf = (part: string) => typesetter.tokens([{ text: part }], FONT_SIZE);
  const letters = letterMeasure(font);
  const measure = (part: string) =>
    USUAL.test(part)
      ? letters(part) * FONT_SIZE
      : tokensOf(part).reduce((sum, { width, space }) => sum + width + space, 0);
  const [width, height] = A4_SIZE;
  const lines = wrapText(text, measure, width - 2 * MARGIN);
  const perPage = Math.floor((height - 2 * MARGIN) / LINE_HEIGHT);
  for (let first = 0; first < lines.length; first += perPage) {
    await breathe();
    typesetter.page = doc.addPage(A4_SIZE);
    for (const [row, line] of lines.slice(first, first + perPage).entries()) {
      const baseline = height - MARGIN - FONT_SIZE - LINE_HEIGHT * row;
      if (line) typesetter.showTokens(tokensOf(line), MARGIN, baseline, FONT_SIZE);
    }
  }
  return savePdf(doc);
}
