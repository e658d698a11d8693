/** In PDF/A one name stands for one ink. A document merged from several may give it to inks that look different. */

import { PDFArray, type PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { dictAt, dictOf, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { inkLook } from './rules/ink-look.ts';

/** The spaces of single inks, and those that only explain a part of a mixed colour. */
function singleInks(doc: PDFDocument) {
  const inks = new Set<PDFArray>();
  const parts = new Set<PDFArray>();
  const visit = (value: PDFObject | undefined, depth = 0) => {
    if (!(value instanceof PDFArray) || depth > 4) return;
    const family = value.size() > 3 ? value.get(0) : undefined;
    if (family === pdfName('Separation') && value.lookup(1) instanceof PDFName) inks.add(value);
    const colorants = family === pdfName('DeviceN') && dictAt(dictOf(itemsOf(value)[4]), 'Colorants');
    for (const part of colorants ? itemsOfDict(colorants) : []) if (part instanceof PDFArray) parts.add(part);
    for (const item of value.asArray()) visit(item, depth + 1);
  };
  for (const object of indirectObjects(doc).values()) visit(object);
  walkDicts(doc, (dict) => {
    for (const value of dict.values()) visit(value);
  });
  const isOwn = (ink: PDFArray) => !parts.has(ink) && !GENERAL.includes(ink.lookup(1));
  return {
    inks: [...inks].filter(isOwn),
    parts: [...inks, ...parts].filter((ink) => !isOwn(ink) && ink.size() > 3),
  };
}

const itemsOfDict = (dict: PDFDict) => dict.keys().map((key) => dict.lookup(key));

/** Marks on every plate, and nothing: no inks that could have another name. */
const GENERAL: readonly (PDFObject | undefined)[] = ['All', 'None'].map(pdfName);

/** The later ones get names of their own, and look as before. Gives the note. */
export function tellInksApart(doc: PDFDocument): string | undefined {
  const { inks, parts } = singleInks(doc);
  /** By name: how each ink that has borne it looks, with the name that it bears now. */
  const known = new Map<PDFName, Map<string, PDFName>>();
  const taken = new Set([...inks, ...parts].map((ink) => ink.lookup(1)));
  const renamed: string[] = [];
  for (const ink of inks) {
    const name = ink.lookup(1, PDFName);
    const looks = known.get(name) ?? new Map<string, PDFName>();
    known.set(name, looks);
    const look = inkLook(doc, ink);
    if (!looks.has(look)) looks.set(look, looks.size === 0 ? name : freeName(name, taken));
    const own = looks.get(look)!;
    if (own === name) continue;
    ink.set(1, own);
    if (!renamed.includes(own.decodeText())) renamed.push(own.decodeText());
  }
  // The mixed colour says itself how it looks; its parts only have to agree with the inks.
  const first = new Map(inks.toReversed().map((ink) => [ink.lookup(1), ink]));
  for (const part of parts) {
    const ink = first.get(part.lookup(1));
    if (!ink) first.set(part.lookup(1), part);
    else for (const index of [2, 3]) part.set(index, ink.get(index));
  }
  return renamed.length > 0
    ? `Gleichnamige Sonderfarben, die verschieden aussehen, haben jetzt eigene Namen: ${renamed.join(', ')}.`
    : undefined;
}

function freeName(name: PDFName, taken: Set<PDFObject | undefined>): PDFName {
  for (let number = 2; ; number++) {
    const next = pdfName(`${name.decodeText()} ${number}`);
    if (taken.has(next)) continue;
    taken.add(next);
    return next;
  }
}
