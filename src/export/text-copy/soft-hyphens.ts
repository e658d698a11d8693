/**
 * Typesetting programs call the hyphen that divides a word a soft hyphen, and some fonts call every hyphen so. The engine
 * passes over these, which would leave "Ver träge" and "EMail".
 */

import { type PDFDict, type PDFDocument, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1, encodeLatin1, toHex } from '../../formats/bytes.ts';
import { readSimpleFont, readType0Font } from '../../pdf/fonts/font-info.ts';
import { parseToUnicodeCMap } from '../../pdf/fonts/to-unicode.ts';
import { hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../pdf/pause.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

function showSoftHyphen(doc: PDFDocument, font: PDFDict): boolean {
  const ref = font.get(pdfName('ToUnicode'));
  const stream = doc.context.lookup(ref);
  if (!(ref instanceof PDFRef && stream instanceof PDFStream)) return false;
  const map = decodeLatin1(tryDecodeStream(doc, stream) ?? new Uint8Array());
  const code = /00ad\s*>/i.test(map) && parseToUnicodeCMap(map).get('\u00ad');
  if (!code) return false;
  const digits = toHex(code);
  const { width } = (hasName(font, 'Subtype', 'Type0') ? readType0Font : readSimpleFont)(doc, font);
  // Without a width it only marks where a word could be divided.
  if (!width(Number.parseInt(digits, 16))) return false;
  const mended = map.replace(/endcmap|$/, `\n1 beginbfchar <${digits}> <002D> endbfchar\n$&`);
  replaceStreamContent(doc, ref, stream, encodeLatin1(mended));
  return true;
}

/** True when a font was changed. */
export async function showSoftHyphens(doc: PDFDocument): Promise<boolean> {
  const fonts: PDFDict[] = [];
  walkDicts(doc, (dict) => void (dict.has(pdfName('ToUnicode')) && fonts.push(dict)));
  let isChanged = false;
  for (const font of fonts) {
    if (showSoftHyphen(doc, font)) isChanged = true;
    await breathe();
  }
  return isChanged;
}
