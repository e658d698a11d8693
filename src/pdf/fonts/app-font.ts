/** The interface's own typeface for every text the program writes into a document. There is no italic. */

import type { PDFDocument, PDFFont } from '@cantoo/pdf-lib';
import { readAsset } from '../../formats/read-asset.ts';
import { isFontWritten } from '../library/private-members.ts';

type AppFontWeight = 'regular' | 'semibold' | 'bold';

const FONT_URLS: Record<AppFontWeight, () => Promise<{ default: string }>> = {
  regular: () => import('@expo-google-fonts/manrope/400Regular/Manrope_400Regular.ttf?url'),
  semibold: () => import('@expo-google-fonts/manrope/600SemiBold/Manrope_600SemiBold.ttf?url'),
  bold: () => import('@expo-google-fonts/manrope/700Bold/Manrope_700Bold.ttf?url'),
};

const fontFiles = new Map<AppFontWeight, Promise<Uint8Array>>();
const embedded = new WeakMap<PDFDocument, Map<AppFontWeight, Promise<PDFFont>>>();

function fontFile(weight: AppFontWeight): Promise<Uint8Array> {
  const known = fontFiles.get(weight);
  if (known) return known;
  const loading = FONT_URLS[weight]().then(({ default: url }) => readAsset(url, 'Die Schrift des Programms'));
  fontFiles.set(weight, loading);
  loading.catch(() => fontFiles.delete(weight));
  return loading;
}

async function embed(doc: PDFDocument, weight: AppFontWeight): Promise<PDFFont> {
  const [fontkit, bytes] = await Promise.all([import('@cantoo/fontkit'), fontFile(weight)]);
  doc.registerFontkit(fontkit);
  // The typeface's ligatures change what is written: "(c)" would become "©", "--" a dash and "->" an arrow.
  return doc.embedFont(bytes, { subset: true, features: { liga: false } });
}

/** Only the letters used are written. Each document holds a weight once, however often it is asked for. */
export async function embedAppFont(doc: PDFDocument, weight: AppFontWeight = 'regular'): Promise<PDFFont> {
  let fonts = embedded.get(doc);
  if (!fonts) {
    fonts = new Map();
    embedded.set(doc, fonts);
  }
  const known = fonts.get(weight);
  // A saved document has its subset written: letters drawn from now on need a new one.
  if (known && !isFontWritten(await known)) return known;
  const font = embed(doc, weight);
  fonts.set(weight, font);
  font.catch(() => fonts.delete(weight));
  return font;
}
