/** What the mark of PDF/UA demands beyond the other findings. Nobody sees it, and marking puts most of it in order. */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFHeader,
  PDFHexString,
  PDFInvalidObject,
  PDFNumber,
  type PDFObject,
  PDFString,
} from '@cantoo/pdf-lib';
import { inherited } from '../../forms/fields/form-fields.ts';
import { firstLineOf } from '../../pdf/document.ts';
import type { ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { indirectObjects } from '../../pdf/library/private-members.ts';
import { listedTitle } from '../../pdf/metadata/xmp-claims.ts';
import { readXmpPacket, type XmpPacket, xmpPropertyText } from '../../pdf/metadata/xmp-packet.ts';
import { XMP_NAMESPACES } from '../../pdf/metadata/xmp-tree.ts';
import {
  deleteEntries,
  dictAt,
  dictOf,
  entryAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
} from '../../pdf/objects/dict-entries.ts';
import { someDict } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { readStructAttribute, readXmpText, statedText } from '../catalog-readers.ts';
import { opensSequence } from '../marked-content.ts';
import { faultyFonts } from '../pdfa/mend-fonts.ts';
import { missingFontDicts } from '../pdfa/missing-fonts.ts';
import { readDrawings } from '../pdfa/rules/drawings.ts';
import { isSoundPacket } from '../pdfa/rules/xmp-form.ts';
import { STANDARD_STRUCTURE_TYPES } from '../structure-tables.ts';
import { hasRepeatedForms } from '../tagging/repeated-forms.ts';
import { isLanguageTag } from './language-tag.ts';
import { boxesWithoutDescription } from './links-and-fields.ts';
import { misnamesLanguage } from './mark-languages.ts';
import { isReadable } from './readable-fonts.ts';
import { elementsOfType, hangsInTree, type StructNode, type StructTree, walkStructTree } from './struct-tree.ts';

interface Marked {
  doc: PDFDocument;
  tree: StructTree;
  xmp: string;
  packet: XmpPacket;
}

const NEWEST_VERSION = 1.7;

const KNOWN_LANGUAGES = 'Gültige Sprachkürzel';

const entriesOfMark = ({ properties }: XmpPacket) =>
  properties.filter(({ namespace }) => namespace === XMP_NAMESPACES.pdfuaid);

/** Also under a prefix that only tolerant readers understand. */
export const namesPdfUa = (doc: PDFDocument) =>
  readXmpText(doc).includes('pdfuaid:part') || entriesOfMark(readXmpPacket(doc)).length > 0;

/** The entries of the mark stand under their usual prefix, and the part is nothing but its number. */
function isMarkClear({ xmp, packet }: Marked): boolean {
  const entries = entriesOfMark(packet).filter(({ name }) => ['part', 'amd', 'corr'].includes(name));
  const part = entries.find(({ name }) => name === 'part');
  const areKnown = entries.every(({ written, prefix }) => (written ?? prefix) === 'pdfuaid');
  return areKnown && part?.children.length === 0 && part.text === '1' && isSoundPacket(xmp);
}

/** Also under its usual prefix, as strict readers want it. */
export function hasXmpTitle(doc: PDFDocument): boolean {
  const title = listedTitle(readXmpPacket(doc));
  return title !== undefined && (title.written ?? 'dc') === 'dc';
}

/** Whether a role leads through a tag that has a meaning of its own, or in a circle. */
function isRemapped({ tree }: Marked): boolean {
  const roles = dictAt(tree.root, 'RoleMap');
  return [...new Set(tree.elems.map(({ raw }) => raw))].some((raw) => {
    const seen = new Set<string>();
    for (let type: string | undefined = raw; type; type = nameAt(roles, type)) {
      if (seen.has(type) || (STANDARD_STRUCTURE_TYPES.has(type) && nameAt(roles, type))) return true;
      seen.add(type);
    }
    return false;
  });
}

/** An element for a field that holds anything else than this has to say what the field is. */
export function isUnnamedField(doc: PDFDocument, { dict, type }: StructNode): boolean {
  const stored = entryAt(dict, 'K');
  const kids = stored instanceof PDFArray ? itemsOf(stored) : [stored];
  const isField = kids.length === 1 && hasName(dictAt(dictOf(kids[0]), 'Obj'), 'Subtype', 'Widget');
  return type === 'Form' && !isField && !readStructAttribute(doc, dict, 'Role', 'PrintField');
}

/** Also in a tag below; links and fields are no content of the page. */
function holdsContent({ dict, kids }: StructNode): boolean {
  const stored = entryAt(dict, 'K');
  const isContent = (kid: PDFObject | undefined) =>
    kid instanceof PDFNumber || numberAt(dictOf(kid), 'MCID') !== undefined;
  return (stored instanceof PDFArray ? itemsOf(stored) : [stored]).some(isContent) || kids.some(holdsContent);
}

function hasNamedNotes({ tree }: Marked): boolean {
  const ids = elementsOfType(tree, 'Note').map(({ dict }) => statedText(dict, 'ID'));
  return ids.every(Boolean) && new Set(ids).size === ids.length;
}

const isString = (value: PDFObject | undefined) => value instanceof PDFString || value instanceof PDFHexString;

/** Pairs of a language, which may be empty, and a text. */
function isDescribedClip(clip: PDFDict): boolean {
  const texts = entryAt(clip, 'Alt');
  const isPaired = texts instanceof PDFArray && texts.size() % 2 === 0;
  const isText = (text: PDFObject | undefined, index: number) =>
    isString(text) && (index % 2 === 0 || decodePdfText(text) !== '');
  return isPaired && itemsOf(texts).every(isText) && isString(entryAt(clip, 'CT'));
}

/** A whole recording, or a section of one. */
const isClip = (dict: PDFDict) => hasName(dict, 'S', 'MCD') || (hasName(dict, 'S', 'MCS') && dictAt(dict, 'D'));

const DEMANDS: { name: string; isMet(marked: Marked): boolean }[] = [
  { name: 'Kennzeichen in den Metadaten', isMet: isMarkClear },
  {
    name: 'Art der Metadaten',
    isMet({ doc }) {
      const metadata = dictAt(doc.catalog, 'Metadata');
      return hasName(metadata, 'Type', 'Metadata') && hasName(metadata, 'Subtype', 'XML');
    },
  },
  {
    name: 'PDF-Version bis 1.7',
    isMet: ({ doc }) => Number(doc.context.header.getVersionString()) <= NEWEST_VERSION,
  },
  { name: 'Standard-Tags in ihrer eigenen Bedeutung', isMet: (marked) => !isRemapped(marked) },
  {
    name: 'Tags mit übergeordnetem Tag',
    isMet: ({ tree }) => tree.elems.every((node) => hangsInTree(node.dict) || !holdsContent(node)),
  },
  { name: 'Verweise mit ihrer Art', isMet: ({ tree }) => tree.untypedMarks.length === 0 },
  {
    name: KNOWN_LANGUAGES,
    isMet: ({ doc, tree }) =>
      [doc.catalog, ...tree.elems.map(({ dict }) => dict)].every(
        (dict) => entryAt(dict, 'Lang') === undefined || isLanguageTag(decodePdfText(entryAt(dict, 'Lang'))),
      ),
  },
  { name: 'Kennungen der Fußnoten', isMet: hasNamedNotes },
  {
    name: 'Rollen der Formularfelder',
    isMet: ({ doc, tree }) => !tree.elems.some((node) => isUnnamedField(doc, node)),
  },
  {
    name: 'Beschreibung der Formularfelder',
    isMet: ({ doc }) => boxesWithoutDescription(doc).every((box) => decodePdfText(inherited(box, 'TU'))),
  },
  {
    name: 'Beschreibung von Filmen und Tönen',
    isMet: ({ doc }) => !someDict(doc, (dict) => !!isClip(dict) && !isDescribedClip(dict)),
  },
  {
    name: 'Keine Seiten aus anderen Dateien',
    isMet: ({ doc }) =>
      !someDict(doc, (dict) => hasName(dict, 'Subtype', 'Form') && entryAt(dict, 'Ref') !== undefined),
  },
  {
    name: 'Lesbare Objekte',
    isMet: ({ doc }) => ![...indirectObjects(doc).values()].some((object) => object instanceof PDFInvalidObject),
  },
  { name: 'Jeder getaggte Inhalt nur einmal', isMet: ({ doc }) => !hasRepeatedForms(doc) },
];

/** It has rules of its own, and is only for newer files. */
const followsPart2 = (doc: PDFDocument) =>
  xmpPropertyText(readXmpPacket(doc), 'pdfuaid:part') === '2' &&
  Number(doc.context.header.getVersionString()) > NEWEST_VERSION;

/** The names of what isn't met, the fonts left aside. */
export function unmetDemands(doc: PDFDocument, tree = walkStructTree(doc)): string[] {
  if (followsPart2(doc)) return [];
  const marked = { doc, tree, xmp: readXmpText(doc), packet: readXmpPacket(doc) };
  return DEMANDS.flatMap(({ name, isMet }) => (isMet(marked) ? [] : [name]));
}

/** What only shows in the pages' content, and in everything else that is drawn. */
export async function unmetByDrawings(doc: PDFDocument): Promise<string[]> {
  const unmet = new Set<string>();
  const idle = await readDrawings(doc, ({ own, around }) => {
    const named = dictAt(own ?? around, 'Properties');
    return (op) => {
      if (opensSequence(op) && misnamesLanguage(op, named)) unmet.add(KNOWN_LANGUAGES);
    };
  });
  const missing = missingFontDicts(doc);
  // Nobody sees the recognised text over a scan, and so it needs no letters.
  const isGood = (shown: ShownFont) => !(missing.has(shown.font) && shown.drawn.size > 0) && isReadable(doc, shown);
  if ((await faultyFonts(doc, 2, isGood, idle)).length > 0) unmet.add('Vollständig eingebettete Schriften');
  return [...unmet];
}

/** What only shows in the file as it was read: saving it writes a proper first line. */
export function unmetByFile(doc: PDFDocument): string[] {
  const isNewer = Number(doc.context.header.getVersionString()) > NEWEST_VERSION;
  return isNewer || /^%PDF-1\.[0-7]$/.test(firstLineOf(doc) ?? '') ? [] : ['Erste Zeile der Datei'];
}

/** The mark is for files of PDF 1.7 and older; what is written for it uses nothing newer. */
export function lowerVersion(doc: PDFDocument): void {
  const { context, catalog } = doc;
  if (followsPart2(doc) || Number(context.header.getVersionString()) <= NEWEST_VERSION) return;
  context.header = PDFHeader.forVersion(1, 7);
  deleteEntries(catalog, 'Version');
}
