/** Takes out of a font's dictionary what it says of letters that nothing shows: texts, widths and names. */

import { PDFArray, type PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { deleteEntries, dictAt, dictsAt, entryAt, numberAt, pdfName } from '../../objects/dict-entries.ts';
import { fontDifferences, readType0Font } from '../font-info.ts';
import { readCodeTexts, writeToUnicode } from '../to-unicode.ts';

function dropNames(doc: PDFDocument, font: PDFDict, shown: ReadonlySet<number>): void {
  const names = fontDifferences(font);
  if (names.size === 0) return;
  const kept = [...names].filter(([code]) => shown.has(code));
  // The encoding and the drawings are changed as copies, since other fonts may refer to the same
  // dictionaries.
  const encoding = dictAt(font, 'Encoding')!.clone();
  // Each name gets its code in front, so gaps do no harm: with 66 gone, 65 and 67 still stand
  // before their own names.
  encoding.set(pdfName('Differences'), doc.context.obj(kept.flatMap(([code, name]) => [code, pdfName(name)])));
  font.set(pdfName('Encoding'), encoding);
  const drawn = dictAt(font, 'CharProcs')?.clone();
  if (!drawn) return;
  // Equal names are one object in the PDF library, so `===` will do. A drawing stays as long as
  // one kept code has its name.
  for (const key of drawn.keys()) if (!kept.some(([, name]) => pdfName(name) === key)) drawn.delete(key);
  font.set(pdfName('CharProcs'), drawn);
}

function dropCompositeWidths(doc: PDFDocument, font: PDFDict, inner: PDFDict, shown: ReadonlySet<number>): void {
  if (!(entryAt(inner, 'W') instanceof PDFArray)) return;
  // The old widths have to be read before `W` is replaced. Each code then gets a list of its own:
  // 3 and 7 become 3 [width] 7 [width].
  const { width } = readType0Font(doc, font);
  const widths = [...shown].sort((a, b) => a - b).flatMap((code) => [code, [width(code)]]);
  inner.set(pdfName('W'), doc.context.obj(widths));
}

function dropSimpleWidths(doc: PDFDocument, font: PDFDict, shown: ReadonlySet<number>): void {
  const widths = entryAt(font, 'Widths');
  if (!(widths instanceof PDFArray)) return;
  const first = numberAt(font, 'FirstChar') ?? 0;
  // Dropped codes get 0 and aren't removed, because a width is found by its place: with a
  // `FirstChar` of 32, code 65 is at index 33.
  const kept = widths.asArray().map((width, index) => (shown.has(first + index) ? width : 0));
  font.set(pdfName('Widths'), doc.context.obj(kept));
}

/** `shown` holds the codes that stay. The codes of a composite font have to be its CIDs. */
export function dropLetters(doc: PDFDocument, font: PDFDict, shown: ReadonlySet<number>): void {
  // Only composite fonts have a descendant, so its presence decides between the two ways. A font
  // without a code map of texts doesn't get one.
  const [inner] = dictsAt(font, 'DescendantFonts');
  const texts = readCodeTexts(doc, font);
  const kept = new Map([...(texts ?? [])].filter(([code]) => shown.has(code)));
  if (texts) font.set(pdfName('ToUnicode'), writeToUnicode(doc, kept, inner ? 4 : 2));
  if (inner) dropCompositeWidths(doc, font, inner, shown);
  else {
    dropSimpleWidths(doc, font, shown);
    dropNames(doc, font, shown);
  }
  // Both entries are lists of the letters in the font file, and would go on naming the dropped
  // ones.
  deleteEntries(dictAt(inner ?? font, 'FontDescriptor'), 'CIDSet', 'CharSet');
}
