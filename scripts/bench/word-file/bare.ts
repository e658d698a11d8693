/** Only the text, line after line, without structure: unpack, parse, measure, draw, save. */

import * as fontkit from '@cantoo/fontkit';
import { PDFDocument } from '@cantoo/pdf-lib';
import fontUrl from '@expo-google-fonts/manrope/400Regular/Manrope_400Regular.ttf?url';
import { strFromU8, unzipSync } from 'fflate';
import { wordFile } from './document.ts';

const MARGIN = 71;
/**
 * What two margins of 71 leave of a page 595 points wide.
 */
const WIDTH = 453;
const SIZE = 10.5;
const LEADING = 15;

async function convert(bytes: Uint8Array, fontFile: ArrayBuffer): Promise<Uint8Array> {
  // A Word file is a zip archive, with its running text in this one part.
  const xml = strFromU8(unzipSync(bytes)['word/document.xml']);
  const source = new DOMParser().parseFromString(xml, 'application/xml');
  const doc = await PDFDocument.create();
  doc.registerFontkit(fontkit);
  const font = await doc.embedFont(fontFile, { subset: true });
  const newPage = () => {
    const added = doc.addPage([595, 842]);
    added.setFont(font);
    return added;
  };
  let page = newPage();
  let y = 842 - MARGIN;
  const draw = (line: string) => {
    // The first baseline is at 771, and with steps of 15 a page takes 47 lines.
    if (y < MARGIN) {
      page = newPage();
      y = 842 - MARGIN;
    }
    page.drawText(line, { x: MARGIN, y, size: SIZE });
    y -= LEADING;
  };
  // Remembers each word's width with its space, so repeated words are measured once.
  const widths = new Map<string, number>();
  // Matches the full name, so w:pPr stays out, while paragraphs in table cells come along in
  // document order.
  for (const paragraph of source.getElementsByTagName('w:p')) {
    let line = '';
    let used = 0;
    for (const word of (paragraph.textContent ?? '').split(' ')) {
      const width = widths.get(word) ?? font.widthOfTextAtSize(`${word} `, SIZE);
      widths.set(word, width);
      if (used + width > WIDTH) {
        draw(line);
        line = '';
        used = 0;
      }
      line += `${word} `;
      used += width;
    }
    // Draws the rest of the paragraph; an empty one still takes up a line.
    draw(line);
  }
  // Saves without pausing for other tasks in between.
  return doc.save({ objectsPerTick: Number.POSITIVE_INFINITY });
}

export async function prepare() {
  const bytes = wordFile();
  const fontFile = await (await fetch(fontUrl)).arrayBuffer();
  return () => convert(bytes, fontFile);
}
