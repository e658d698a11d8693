/** The repairs that need no judgement. Building tags is left to `tagging/`. */

import { PDFBool, type PDFDocument } from '@cantoo/pdf-lib';
import { readXmpPacket, setXmpProperty, writeXmpPacket, xmpPropertyText } from '../../pdf/metadata/xmp-packet.ts';
import { ensureDict, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { readDocumentTitle, textAt } from '../catalog-readers.ts';
import { completeLayerConfigs } from '../pdfa/forbidden-keys.ts';
import { HeadingLevels } from '../tagging/heading-levels.ts';
import { tagLooseAnnotations } from '../tagging/tag-loose-annotations.ts';
import { isLanguageTag } from './language-tag.ts';
import { annotationsOf, describeLink, listLinks, listTerminalFields } from './links-and-fields.ts';
import { linkTags, mapOwnTypes, nameFiles, repairNesting, scopeHeads } from './repair-structure.ts';
import { elementsOfType, isHeadingLevel, ownerOf, type StructNode, walkStructTree } from './struct-tree.ts';

interface Defaults {
  /** For a document without one. */
  title: string;
  /** The one that the document should name, also where it names another. */
  lang: string;
}

export const FALLBACK_LANGUAGE = 'de-DE';

/** Where the document has XMP, the title stands there too: PDF/A wants both to agree, and PDF/UA reads only that one. */
function fixTitle(doc: PDFDocument, defaults: Defaults): void {
  const packet = readXmpPacket(doc);
  const described = xmpPropertyText(packet, 'dc:title')?.trim();
  const title = readDocumentTitle(doc).trim() || described || defaults.title.trim() || 'Dokument';
  doc.setTitle(title);
  ensureDict(doc.catalog, 'ViewerPreferences').set(pdfName('DisplayDocTitle'), PDFBool.True);
  if (described || packet.properties.length === 0) return;
  setXmpProperty(packet, 'dc:title', title, 'Alt');
  writeXmpPacket(doc, packet);
}

/** Each heading stands one level below the last higher one, as the document's own levels say: they stand for sizes of type. */
function closeHeadingGaps(doc: PDFDocument): void {
  const levels = new HeadingLevels();
  for (const { dict, type } of walkStructTree(doc).elems)
    if (isHeadingLevel(type)) dict.set(pdfName('S'), pdfName(`H${levels.next(1 / Number(type[1]))}`));
}

/** Headings without a level of their own get one from the sections around them. */
function levelHeadings(doc: PDFDocument): void {
  const tree = walkStructTree(doc);
  const headings = elementsOfType(tree, 'H');
  const titled = new Set(headings.map(ownerOf));
  const levelBelow = (section: StructNode | undefined): number =>
    section ? levelBelow(ownerOf(section)) + Number(titled.has(section)) : 0;
  for (const heading of headings)
    heading.dict.set(pdfName('S'), pdfName(`H${Math.min(Math.max(levelBelow(ownerOf(heading)), 1), 6)}`));
  closeHeadingGaps(doc);
}

const FIXES: Record<string, (doc: PDFDocument, defaults: Defaults) => void> = {
  title: fixTitle,
  lang(doc, { lang }) {
    // The library writes a language into the file without escaping it.
    doc.setLanguage(isLanguageTag(lang) ? lang : FALLBACK_LANGUAGE);
  },
  tagged: (doc) => ensureDict(doc.catalog, 'MarkInfo').set(pdfName('Marked'), PDFBool.True),
  'ua-content': linkTags,
  'ua-heading-kinds': levelHeadings,
  'ua-headings': closeHeadingGaps,
  'ua-layers': completeLayerConfigs,
  'ua-annotations': tagLooseAnnotations,
  'ua-types': mapOwnTypes,
  'ua-nesting': repairNesting,
  'ua-scope': scopeHeads,
  'ua-files': nameFiles,
  tabs(doc) {
    for (const page of doc.getPages()) if (annotationsOf(page).length > 0) page.node.set(pdfName('Tabs'), pdfName('S'));
  },
  links(doc) {
    for (const link of listLinks(doc)) {
      if (!textAt(link, 'Contents')) link.set(pdfName('Contents'), pdfText(describeLink(link)));
    }
  },
  fields(doc) {
    for (const { dict, name } of listTerminalFields(doc)) {
      if (!textAt(dict, 'TU')) dict.set(pdfName('TU'), pdfText(name.replace(/[_.]+/g, ' ').trim() || 'Formularfeld'));
    }
  },
};

/** `ids` are those of the findings to repair. */
export function fixAccessibility(doc: PDFDocument, ids: readonly string[], defaults: Defaults): void {
  for (const [id, fix] of Object.entries(FIXES)) if (ids.includes(id)) fix(doc, defaults);
}
