/** Makes a PDF of plain text: A4 pages with 45 lines. */

import { createPdf, savePdf } from '../document.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import { A4_SIZE } from '../geometry/page-size.ts';
import { breathe } from '../pause.ts';
import { wrapText } from '../text/wrap-text.ts';
import { Typesetter } from '../typesetting/typesetter.ts';

/** 20 mm. */
const MARGIN = 56.7;
const FONT_SIZE = 11;
const LINE_HEIGHT = 16;

export async function textToPdf(text: string, title?: string): Promise<Uint8Array> {
  const doc = await createPdf();
  if (title) doc.setTitle(title, { showInWindowTitleBar: true });
  const font = await embedAppFont(doc);
  const typesetter = new Typesetter(doc, font, font);
  const tokensOf = (part: string) => typesetter.tokens([{ text: part }], FONT_SIZE);
  // Widths at FONT_SIZE, filled by `measure` when a letter first turns up. One map serves the
  // whole call, since font and size stay the same throughout.
  const widths = new Map<string, number>();
  // Letter by letter, since every line is measured once for each of its words.
  const measure = (part: string) => {
    let sum = 0;
    for (const letter of part) {
      let known = widths.get(letter);
      if (known === undefined) {
        known = tokensOf(letter).reduce((total, token) => total + token.width + token.space, 0);
        widths.set(letter, known);
      }
      sum += known;
    }
    return sum;
  };
  const [width, height] = A4_SIZE;
  const lines = wrapText(text, measure, width - 2 * MARGIN);
  // Whole rows between the margins: about (842 − 113.4) / 16 = 45.5, so 45.
  const perPage = Math.floor((height - 2 * MARGIN) / LINE_HEIGHT);
  for (let first = 0; first < lines.length; first += perPage) {
    await breathe();
    typesetter.page = doc.addPage(A4_SIZE);
    for (const [row, line] of lines.slice(first, first + perPage).entries()) {
      // PDF counts y upwards from the foot of the page, so later rows subtract more. Row 0 stands
      // at about 842 − 56.7 − 11 = 774.3 and row 44 at 70.3, still above the margin of 56.7.
      const baseline = height - MARGIN - FONT_SIZE - LINE_HEIGHT * row;
      // An empty line draws nothing but keeps its row, so gaps between paragraphs stay.
      if (line) typesetter.showTokens(tokensOf(line), MARGIN, baseline, FONT_SIZE);
    }
  }
  return savePdf(doc);
}
