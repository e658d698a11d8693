/** The Word file that looks like the PDF: one section per page. */

import { escapeXml } from '../../formats/xml.ts';
import { breathe } from '../../pdf/pause.ts';
import { fontFamilyClass } from '../layout/fonts/export-fonts.ts';
import type { LayoutPage } from '../layout/paragraphs/layout-paragraphs.ts';
import {
  corePart,
  DRAWING_NS,
  RELATIONS_NS,
  type Relationship,
  relationshipsPart,
  writeOoxmlPackage,
} from '../ooxml-package.ts';
import { PICTURE_NS, SHAPE_NS } from './anchor-xml.ts';
import { pageBodyXml } from './page-xml.ts';
import { DOCUMENT_PATH, WORD_NS, wordStylesPart } from './word-styles.ts';

interface LayoutDocument {
  title: string;
  lang: string;
  pages: readonly LayoutPage[];
}

/**
 * Declared once on the root element, so the XML of the pages can use these prefixes without
 * declaring them again.
 */
const DOCX_NAMESPACES = `xmlns:w="${WORD_NS}" xmlns:r="${RELATIONS_NS}" \
xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" \
xmlns:a="${DRAWING_NS}" xmlns:pic="${PICTURE_NS}" xmlns:wps="${SHAPE_NS}"`;

/**
 * Word would otherwise move single lines to the next page and widen the places where East Asian
 * text meets Latin letters or digits. With `auto`, 240 is single line spacing.
 */
const PARAGRAPH_DEFAULTS = `<w:widowControl w:val="0"/><w:autoSpaceDE w:val="0"/><w:autoSpaceDN w:val="0"/>\
<w:spacing w:after="0" w:line="240" w:lineRule="auto"/>`;

/**
 * Mode 15 keeps Word from laying the file out by the rules of older versions. The tab stop is in
 * twentieths of a point, so 709 is about 1.25 cm.
 */
const SETTINGS_XML = `<w:settings xmlns:w="${WORD_NS}"><w:defaultTabStop w:val="709"/><w:autoHyphenation w:val="false"/>\
<w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/>\
</w:compat></w:settings>`;

async function documentXml(pages: readonly LayoutPage[]): Promise<string[]> {
  let lastId = 0;
  const body: string[] = [];
  for (const page of pages) {
    // The arguments are read before the push, so `body.length` still counts the finished pages:
    // the third of three gets number 3 and `true` for being the last. The counter lives outside
    // the loop, so IDs go on from page to page and none comes twice.
    body.push(pageBodyXml(page, body.length + 1, body.length === pages.length - 1, () => ++lastId));
    await breathe();
  }
  return [`<w:document ${DOCX_NAMESPACES}><w:body>`, ...body, '</w:body></w:document>'];
}

/**
 * A family is listed once, however many runs use it.
 */
function fontTableXml(pages: readonly LayoutPage[]): string {
  const families = new Set(pages.flatMap(({ paras }) => paras.flatMap(({ runs }) => runs.map(({ font }) => font))));
  const fonts = [...families].map((family) => {
    const kind = fontFamilyClass(family);
    const pitch = kind === 'modern' ? 'fixed' : 'variable';
    return `<w:font w:name="${escapeXml(family)}"><w:family w:val="${kind}"/><w:pitch w:val="${pitch}"/></w:font>`;
  });
  return `<w:fonts xmlns:w="${WORD_NS}">${fonts.join('')}</w:fonts>`;
}

export async function writeDocxLayout({ title, lang, pages }: LayoutDocument, created?: Date): Promise<Uint8Array> {
  // Numbers count pages, not pictures: with backgrounds on pages 1 and 3 only, the IDs are `page1`
  // and `page3`, in step with the number that `documentXml` hands to each page.
  const pictures = pages.flatMap(({ background }, index) =>
    background ? [{ id: `page${index + 1}`, target: `media/seite${index + 1}.png`, background }] : [],
  );
  // Relationship targets are relative to the folder of the document, hence `media/…` there but
  // `word/media/…` as the path of the part.
  return writeOoxmlPackage(DOCUMENT_PATH, [
    relationshipsPart(DOCUMENT_PATH, [
      ['rId1', 'styles', 'styles.xml'],
      ['rId2', 'settings', 'settings.xml'],
      ['rId3', 'fontTable', 'fontTable.xml'],
      ...pictures.map(({ id, target }): Relationship => [id, 'image', target]),
    ]),
    { path: DOCUMENT_PATH, type: 'wordprocessingml.document.main', content: await documentXml(pages) },
    wordStylesPart(lang, PARAGRAPH_DEFAULTS),
    { path: 'word/settings.xml', type: 'wordprocessingml.settings', content: SETTINGS_XML },
    { path: 'word/fontTable.xml', type: 'wordprocessingml.fontTable', content: fontTableXml(pages) },
    corePart(title, created, lang),
    ...pictures.map(({ target, background }) => ({ path: `word/${target}`, content: background })),
  ]);
}
