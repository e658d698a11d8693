/** Flat forms for tests: content written by hand, with the text items that the rendering engine would report. */

import { degrees, type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { createPdf } from '../../pdf/document.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { type PageTurn, TURN_MATRICES, turnItem } from '../../pdf/text/page-turn.ts';

/** Text that is half as wide as it is high. */
export function formText(str: string, x: number, y: number, size = 10, width = str.length * size * 0.5): PageTextItem {
  return { str, transform: [size, 0, 0, size, x, y], width, height: size, fontName: 'f' };
}

/** A page of 600 × 800. With a turn it looks the same, but is written sideways and shown turned. */
export async function formPage(
  content: string,
  items: PageTextItem[],
  turn: PageTurn = 0,
): Promise<{ pdf: PDFDocument; items: PageTextItem[] }> {
  const pdf = await createPdf();
  const page = pdf.addPage([600, 800]);
  const back = ((360 - turn) % 360) as PageTurn;
  const drawn = `q ${TURN_MATRICES[back].join(' ')} cm ${content} Q`;
  page.node.set(PDFName.Contents, pdf.context.register(pdf.context.stream(drawn)));
  page.setRotation(degrees(turn));
  if (turn === 90) page.setMediaBox(-800, 0, 800, 600);
  if (turn === 180) page.setMediaBox(-600, -800, 600, 800);
  if (turn === 270) page.setMediaBox(0, -600, 800, 600);
  return { pdf, items: items.map((item) => turnItem(item, back)) };
}
