/** Fonts name the variants of a letter after it, such as "one.os" for an old-style 1. The engine has no text for these. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { fontEncodingMap, readSimpleFont } from '../../pdf/fonts/font-info.ts';
import { writeToUnicode } from '../../pdf/fonts/to-unicode.ts';
import { dictAt, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../pdf/pause.ts';

const VARIANT = /^[^.]+\../;

function nameVariants(doc: PDFDocument, font: PDFDict): boolean {
  const codes = [...fontEncodingMap(font)].filter(([, name]) => VARIANT.test(name)).map(([code]) => code);
  if (codes.length === 0) return false;
  const { decode } = readSimpleFont(doc, font);
  const texts = new Map(codes.flatMap((code) => [[code, decode(code) ?? ''] as const]).filter(([, text]) => text));
  if (texts.size > 0) font.set(pdfName('ToUnicode'), writeToUnicode(doc, texts, 2));
  return texts.size > 0;
}

/** True when a font was changed. */
export async function nameLetterVariants(doc: PDFDocument): Promise<boolean> {
  const fonts: PDFDict[] = [];
  walkDicts(doc, (dict) => {
    const isNamed = hasName(dict, 'Type', 'Font') && entryAt(dictAt(dict, 'Encoding'), 'Differences');
    if (isNamed && !dict.has(pdfName('ToUnicode')) && !hasName(dict, 'Subtype', 'Type3')) fonts.push(dict);
  });
  let isChanged = false;
  for (const font of fonts) {
    if (nameVariants(doc, font)) isChanged = true;
    await breathe();
  }
  return isChanged;
}
