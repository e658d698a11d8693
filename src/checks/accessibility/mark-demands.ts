/** What the mark of PDF/UA demands beyond the other findings. Nobody sees it, and marking puts most of it in order. */

import { PDFArray, type PDFDict, type PDFDocument, PDFHeader, PDFHexString, PDFString } from '@cantoo/pdf-lib';
import type { ShownFont } from '../../pdf/fonts/shown-fonts.ts';
import { readXmpPacket, type XmpPacket, xmpPropertyText } from '../../pdf/metadata/xmp-packet.ts';
import { isNamed, XMP_NAMESPACES } from '../../pdf/metadata/xmp-tree.ts';
import { deleteEntries, dictAt, dictOf, entryAt, hasName, itemsOf, nameAt } from '../../pdf/objects/dict-entries.ts';
import { someDict } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { readStructAttribute, readXmpText } from '../catalog-readers.ts';
import { faultyFonts } from '../pdfa/mend-fonts.ts';
import { missingFontDicts } from '../pdfa/missing-fonts.ts';
import { STANDARD_STRUCTURE_TYPES } from '../structure-tables.ts';
import { hasRepeatedForms } from '../tagging/repeated-forms.ts';
import { isLanguageTag } from './language-tag.ts';
import { isReadable } from './readable-fonts.ts';
import { elementsOfType, type StructNode, type StructTree, walkStructTree } from './struct-tree.ts';

interface Marked {
  doc: PDFDocument;
  tree: StructTree;
  xmp: string;
  packet: XmpPacket;
}

const NEWEST_VERSION = 1.7;

const textOf = (dict: PDFDict, key: string) => {
  const value = entryAt(dict, key);
  return value instanceof PDFString || value instanceof PDFHexString ? decodePdfText(value) : '';
};

const PREFIXES_OF_MARK = new RegExp(`xmlns:([\\w.-]+)\\s*=\\s*["']${XMP_NAMESPACES.pdfuaid}["']`, 'g');

/** The entries of the mark stand under their usual prefix, and the part is nothing but its number. */
function isMarkClear({ xmp, packet }: Marked): boolean {
  const prefixes = Array.from(xmp.matchAll(PREFIXES_OF_MARK), ([, prefix]) => prefix);
  return prefixes.every((prefix) => prefix === 'pdfuaid') && /^\d$/.test(xmpPropertyText(packet, 'pdfuaid:part') ?? '');
}

/** Strict readers take the title only as a list of languages, and under its usual prefix. */
export function hasXmpTitle(doc: PDFDocument): boolean {
  const title = readXmpPacket(doc).properties.find((property) => isNamed(property, 'dc:title'));
  return title !== undefined && title.children.length > 0 && readXmpText(doc).includes('dc:title');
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
  const isField = kids.length === 1 && entryAt(dictOf(kids[0]), 'Obj') !== undefined;
  return type === 'Form' && !isField && !readStructAttribute(doc, dict, 'Role');
}

function hasNamedNotes({ tree }: Marked): boolean {
  const ids = elementsOfType(tree, 'Note').map(({ dict }) => textOf(dict, 'ID'));
  return ids.every(Boolean) && new Set(ids).size === ids.length;
}

/** Pairs of a language, which may be empty, and a text. */
function isDescribedClip(clip: PDFDict): boolean {
  const texts = itemsOf(entryAt(clip, 'Alt')).map(decodePdfText);
  const isPaired = texts.length > 0 && texts.length % 2 === 0 && texts.every((text, index) => index % 2 === 0 || text);
  return isPaired && entryAt(clip, 'CT') !== undefined;
}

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
  { name: 'Tags mit übergeordnetem Tag', isMet: ({ tree }) => tree.elems.every(({ dict }) => entryAt(dict, 'P')) },
  {
    name: 'Gültige Sprachkürzel',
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
    name: 'Beschreibung von Filmen und Tönen',
    isMet: ({ doc }) => !someDict(doc, (dict) => hasName(dict, 'S', 'MCD') && !isDescribedClip(dict)),
  },
  {
    name: 'Keine Seiten aus anderen Dateien',
    isMet: ({ doc }) => !someDict(doc, (dict) => hasName(dict, 'Subtype', 'Form') && dictAt(dict, 'Ref') !== undefined),
  },
  { name: 'Jeder getaggte Inhalt nur einmal', isMet: ({ doc }) => !hasRepeatedForms(doc) },
];

/** It has rules of its own. */
const followsPart2 = (packet: XmpPacket) => xmpPropertyText(packet, 'pdfuaid:part') === '2';

/** The names of what isn't met, the fonts left aside. */
export function unmetDemands(doc: PDFDocument, tree = walkStructTree(doc)): string[] {
  const packet = readXmpPacket(doc);
  if (followsPart2(packet)) return [];
  const marked = { doc, tree, xmp: readXmpText(doc), packet };
  return DEMANDS.flatMap(({ name, isMet }) => (isMet(marked) ? [] : [name]));
}

export async function unmetByFonts(doc: PDFDocument): Promise<string[]> {
  const missing = missingFontDicts(doc);
  // Nobody sees the recognised text over a scan, and so it needs no letters.
  const isGood = (shown: ShownFont) => !(missing.has(shown.font) && shown.drawn.size > 0) && isReadable(doc, shown);
  return (await faultyFonts(doc, 2, isGood)).length > 0 ? ['Vollständig eingebettete Schriften'] : [];
}

/** The mark is for files of PDF 1.7 and older; what is written for it uses nothing newer. */
export function lowerVersion(doc: PDFDocument): void {
  const { context, catalog } = doc;
  if (followsPart2(readXmpPacket(doc)) || Number(context.header.getVersionString()) <= NEWEST_VERSION) return;
  context.header = PDFHeader.forVersion(1, 7);
  deleteEntries(catalog, 'Version');
}
