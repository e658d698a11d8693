/** Documents and readers for the tests of the exports. */

import { degrees, type PDFDocument, type PDFPage, StandardFonts } from '@cantoo/pdf-lib';
import { strFromU8, unzipSync } from 'fflate';
import { createPdf, savePdf } from '../pdf/document.ts';

interface PageSource {
  /** Operators; the fonts are /F (Helvetica) and /B (Times Bold). */
  content: string;
  size?: [number, number];
  rotate?: number;
  crop?: [x: number, y: number, width: number, height: number];
}

/**
 * The text goes between the parentheses unescaped. Tests use this to write octal codes such as
 * \201, but a single parenthesis or backslash in a text would break the operators.
 */
export const textAt = (text: string, x: number, y: number, size = 12, font = 'F') =>
  `BT /${font} ${size} Tf ${x} ${y} Td (${text}) Tj ET\n`;

function addPage(doc: PDFDocument, { content, size = [595, 842], rotate = 0, crop }: PageSource): PDFPage {
  const page = doc.addPage(size);
  const font = (name: StandardFonts) => doc.embedStandardFont(name).ref;
  const resources = { Font: { F: font(StandardFonts.Helvetica), B: font(StandardFonts.TimesRomanBold) } };
  // The content stream is registered exactly as given, with no q and Q around it, so a matrix or
  // colour set at its start holds to the end of the page.
  const entries = doc.context.obj({
    Resources: resources,
    Contents: doc.context.register(doc.context.stream(content)),
  });
  for (const [key, value] of entries.entries()) page.node.set(key, value);
  page.setRotation(degrees(rotate));
  if (crop) page.setCropBox(...crop);
  return page;
}

/**
 * `change` runs once the pages exist and before saving, so it can reach them by index. It is
 * awaited because some tests embed fonts or flush the document in it.
 */
export async function pdfOf(pages: PageSource[], change?: (doc: PDFDocument) => unknown): Promise<Uint8Array> {
  const doc = await createPdf();
  for (const page of pages) addPage(doc, page);
  await change?.(doc);
  return savePdf(doc);
}

export const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());

export const partOf = (zip: Uint8Array, path: string) => strFromU8(unzipSync(zip)[path]);
