/** Embeds one of the program's font files with only the letters that are drawn. */

import { type PDFDocument, type PDFFont, type PDFObject, type PDFRef, PDFString } from '@cantoo/pdf-lib';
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

/** Reading these takes longer than all the rest of a short document. Glyphs aren't shared: they remember their letters. */
const LAYOUT_TABLES = ['GSUB', 'GPOS', 'GDEF'];
const firstReadings = new WeakMap<Uint8Array, object>();

function withKnownLayout<Font extends object>(font: Font, bytes: Uint8Array): Font {
  const first = firstReadings.get(bytes);
  if (!first) firstReadings.set(bytes, font);
  else for (const table of LAYOUT_TABLES) Object.defineProperty(font, table, { get: () => Reflect.get(first, table) });
  return font;
}

/** `earlier` come first, however long their files take: the library names the fonts by their order. */
async function embed(
  doc: PDFDocument,
  file: Promise<Uint8Array>,
  earlier: readonly Promise<PDFFont>[],
): Promise<PDFFont> {
  const [fontkit, bytes] = await Promise.all([import('@cantoo/fontkit'), file, Promise.allSettled(earlier)]);
  doc.registerFontkit({ create: (data) => withKnownLayout(fontkit.create(data), data) });
  // Ligatures change what is written: "(c)" would become "©", "--" a dash and "->" an arrow.
  return doc.embedFont(bytes, { subset: true, features: { liga: false } });
}

const lenders = new WeakMap<PDFDocument, PDFDocument>();
const standIns = new WeakMap<PDFObject, PDFRef>();

/**
 * For a document that is never saved, only copied into `lender`: its text is set in the lender's fonts, so that many
 * such documents share one subset. It holds stand-ins for them, which are to be replaced with the help of `lentFont`.
 */
export function borrowFonts(doc: PDFDocument, lender: PDFDocument): void {
  lenders.set(doc, lender);
}

/** The lender's font, when the object is its stand-in. */
export const lentFont = (object: PDFObject) => standIns.get(object);

async function borrow(doc: PDFDocument, lent: Promise<PDFFont>): Promise<PDFFont> {
  const font = await lent;
  // Copying takes a string along as the very same object.
  const standIn = PDFString.of(font.name);
  standIns.set(standIn, font.ref);
  return Object.create(font, { ref: { value: doc.context.register(standIn) } });
}

/** The file is loaded once, and each document holds the font of a name once. */
export async function embedSubset(doc: PDFDocument, name: string, load: Load): Promise<PDFFont> {
  const fonts = embedded.get(doc) ?? new Map<string, Promise<PDFFont>>();
  embedded.set(doc, fonts);
  const known = fonts.get(name);
  // A saved document has its subset written: letters drawn from now on need a new one.
  if (known && !isFontWritten(await known)) return known;
  const lender = lenders.get(doc);
  const font = lender
    ? borrow(doc, embedSubset(lender, name, load))
    : embed(doc, fontFile(name, load), [...fonts.values()]);
  fonts.set(name, font);
  font.catch(() => fonts.delete(name));
  return font;
}
