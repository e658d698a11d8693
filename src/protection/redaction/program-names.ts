/** Names that only programs read may hold a word as well: "Huber Rot" of an ink, "HuberSans" of a typeface. */

import { PDFDict, type PDFDocument, type PDFName } from '@cantoo/pdf-lib';
import { entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { visitGivenNames } from '../../pdf/objects/given-names.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { readableText } from '../../pdf/pdf-strings.ts';

const FONTS = 'Namen von Schriften';
const RESOURCES = 'internen Namen der Datei';
/** Pages call their resources by the keys of these. */
const RESOURCE_LISTS = ['ColorSpace', 'ExtGState', 'Font', 'Pattern', 'Properties', 'Shading', 'XObject'];
/** Inks that printing itself needs by name. */
const PROCESS_INKS = /^(?:All|None|Cyan|Magenta|Yellow|Black|Red|Green|Blue|Gray)$/;
/** Also surnames and given names, but in every other document. */
const EVERYDAY_FONTS =
  /Times|Roman|Georgia|Arial|Black|Light|Bold|Book|Medium|Regular|Italic|Sans|Serif|Courier|Helvetica|Symbol|Gothic|Century/gi;

interface ProgramName {
  text: string;
  /** Where it stays, as the notice names it; undefined for what can go by another name. */
  place?: string;
}

export function programNames(doc: PDFDocument): ProgramName[] {
  const names = new Map<PDFName, ProgramName>();
  const note = (name: PDFName, place?: string) => {
    if (names.has(name)) return;
    const text = readableText(name);
    names.set(name, { text: place ? text.replace(EVERYDAY_FONTS, ' ') : text, place });
  };
  visitGivenNames(doc, (name, _, kind) => {
    if (kind === 'font') note(name, FONTS);
    else if (kind === 'ink' && !PROCESS_INKS.test(name.decodeText())) note(name);
  });
  walkDicts(doc, (dict) => {
    for (const list of RESOURCE_LISTS.map((key) => entryAt(dict, key)))
      if (list instanceof PDFDict) for (const name of list.keys()) note(name, RESOURCES);
  });
  return [...names.values()];
}

/** What is printed in these inks looks the same. */
export function renameInks(doc: PDFDocument, isLost: (text: string) => boolean): void {
  const newNames = new Map<PDFName, PDFName>();
  visitGivenNames(doc, (name, replace, kind) => {
    if (kind !== 'ink' || PROCESS_INKS.test(name.decodeText()) || !isLost(readableText(name))) return;
    const newName = newNames.get(name) ?? pdfName(`Sonderfarbe${newNames.size + 1}`);
    newNames.set(name, newName);
    replace(newName);
  });
}
