/**
 * Names that only programs read may hold a word as well: "Huber Rot" of an ink and of the colour space made with it,
 * "HuberSans" of a typeface.
 */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { dictAt, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { visitGivenNames, visitKeys } from '../../pdf/objects/given-names.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { readableText } from '../../pdf/pdf-strings.ts';
import { innerContents } from '../../pdf/resources/inner-contents.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** Drawings call their resources by the keys of these. */
const RESOURCE_LISTS = ['ColorSpace', 'ExtGState', 'Font', 'Pattern', 'Properties', 'Shading', 'XObject'];
/** Inks and colour spaces that mean something by their name alone. */
const FIXED = /^(?:All|None|Cyan|Magenta|Yellow|Black|Red|Green|Blue|Gray|Default(?:Gray|RGB|CMYK))$/;
/** Also names and words of any text, but in the typefaces of every other document. */
const EVERYDAY_FONTS =
  /(?:Times|New|Neue|Roman|Georgia|Arial|Helvetica|Courier|Century|Gothic|Liberation|Source|Open|Noto|Pro|Next|Text|Display|Old|Style|Modern|Sans|Serif|Mono|Symbol|Standard|Normal|Regular|Book|Medium|Bold|Black|Heavy|Light|Thin|Semi|Demi|Extra|Italic|Oblique|Narrow|Condensed|PS|MT)(?!\p{Ll})/gu;
const NAME_IN_CONTENT = /\/([^\s/<>[\](){}%]+)/g;

type Replace = (by: PDFName) => void;

function visitResourceNames(doc: PDFDocument, visit: (name: PDFName, replace: Replace) => void): void {
  walkDicts(doc, (dict) => {
    for (const key of RESOURCE_LISTS) visitKeys(entryAt(dict, key), visit);
    // Older files repeat the key in the resource itself; annotations have their icon there.
    const own = dict.has(pdfName('Rect')) ? undefined : entryAt(dict, 'Name');
    if (own instanceof PDFName) visit(own, (by) => dict.set(pdfName('Name'), by));
  });
}

/** Fields call the fonts of their form by name in texts of their own. */
const formFonts = (doc: PDFDocument) =>
  new Set(dictAt(dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR'), 'Font')?.keys() ?? []);

/** `fonts` can't go by another name, as it also stands in the font itself. */
export function programNames(doc: PDFDocument): { fonts: string[]; others: string[] } {
  const fonts = formFonts(doc);
  const others = new Set<PDFName>();
  visitGivenNames(doc, (name, _, kind) => {
    if (kind === 'font') fonts.add(name);
    else if (kind === 'ink') others.add(name);
  });
  visitResourceNames(doc, (name) => others.add(name));
  return {
    fonts: [...fonts].map((name) => readableText(name).replace(EVERYDAY_FONTS, ' ')),
    others: [...others].map(readableText),
  };
}

/** Gives each lost name a new one that nothing in the file has yet. */
function renamer(names: ReadonlySet<PDFName>, kept: ReadonlySet<PDFName>, isLost: (text: string) => boolean) {
  const newNames = new Map<PDFName, PDFName>();
  let number = 0;
  for (const name of names) {
    if (kept.has(name) || FIXED.test(name.decodeText()) || !isLost(readableText(name))) continue;
    do number++;
    while (names.has(pdfName(`Name${number}`)));
    newNames.set(name, pdfName(`Name${number}`));
  }
  return newNames;
}

/** Everything looks as before. */
export function renameInksAndResources(doc: PDFDocument, isLost: (text: string) => boolean): void {
  const names = new Set<PDFName>();
  visitGivenNames(doc, (name, _, kind) => kind === 'ink' && names.add(name));
  visitResourceNames(doc, (name) => names.add(name));
  const newNames = renamer(names, formFonts(doc), isLost);
  if (newNames.size === 0) return;
  const rename = (name: PDFName, replace: Replace) => {
    const newName = newNames.get(name);
    if (newName) replace(newName);
  };
  visitGivenNames(doc, (name, replace, kind) => kind === 'ink' && rename(name, replace));
  visitResourceNames(doc, rename);

  const renamed = (content: Uint8Array | undefined) => {
    const text = decodeLatin1(content ?? new Uint8Array());
    const changed = text.replace(NAME_IN_CONTENT, (name, raw) => `${newNames.get(PDFName.of(raw)) ?? name}`);
    return changed === text ? undefined : encodeLatin1(changed);
  };
  for (const { ref, stream } of innerContents(doc)) {
    const changed = renamed(tryDecodeStream(doc, stream));
    if (changed) replaceStreamContent(doc, ref, stream, changed);
  }
  for (const page of doc.getPages()) {
    const changed = renamed(readPageContent(doc, page));
    if (changed) writePageContent(doc, page, changed);
  }
}
