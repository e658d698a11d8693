/** Embeds one of the program's font files with only the letters that are drawn. */

import type { PDFDocument, PDFFont } from '@cantoo/pdf-lib';
import { isFontWritten } from '../library/private-members.ts';

type Load = () => Promise<Uint8Array>;

const fontFiles = new Map<string, Promise<Uint8Array>>();
const embedded = new WeakMap<PDFDocument, Map<string, Promise<PDFFont>>>();

function fontFile(name: string, load: Load): Promise<Uint8Array> {
  const known = fontFiles.get(name);
  if (known) return known;
  const loading = load();
  fontFiles.set(name, loading);
  loading.catch(() => fontFiles.delete(name));
  return loading;
}

async function embed(doc: PDFDocument, file: Promise<Uint8Array>): Promise<PDFFont> {
  const [fontkit, bytes] = await Promise.all([import('@cantoo/fontkit'), file]);
  doc.registerFontkit(fontkit);
  // Ligatures change what is written: "(c)" would become "©", "--" a dash and "->" an arrow.
  return doc.embedFont(bytes, { subset: true, features: { liga: false } });
}

/** The file is loaded once, and each document holds the font of a name once. */
export async function embedSubset(doc: PDFDocument, name: string, load: Load): Promise<PDFFont> {
  const fonts = embedded.get(doc) ?? new Map<string, Promise<PDFFont>>();
  embedded.set(doc, fonts);
  const known = fonts.get(name);
  // A saved document has its subset written: letters drawn from now on need a new one.
  if (known && !isFontWritten(await known)) return known;
  const font = embed(doc, fontFile(name, load));
  fonts.set(name, font);
  font.catch(() => fonts.delete(name));
  return font;
}
