/** The reading text as a Word file to go on writing in. */

import { corePart, relationshipsPart, writeOoxmlPackage } from '../ooxml-package.ts';
import { textXml } from '../word/paragraph-xml.ts';
import { DOCUMENT_PATH, WORD_NS, wordStylesPart } from '../word/word-styles.ts';
import { type FlowTextBlock, type FlowTextDocument, HEADING_SIZES } from './flow-text.ts';

const A4_SECTION = `<w:sectPr><w:pgSz w:w="11906" w:h="16838"/>\
<w:pgMar w:top="1417" w:right="1417" w:bottom="1134" w:left="1417" w:header="709" w:footer="709" w:gutter="0"/></w:sectPr>`;

const HEADING_STYLES = HEADING_SIZES.map(
  (size, index) => `<w:style w:type="paragraph" w:styleId="Heading${index + 1}"><w:name w:val="heading ${index + 1}"/>\
<w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:qFormat/>\
<w:pPr><w:keepNext/><w:spacing w:before="${index === 0 ? 360 : 240}" w:after="120"/><w:outlineLvl w:val="${index}"/></w:pPr>\
<w:rPr><w:b/><w:sz w:val="${2 * size}"/></w:rPr></w:style>`,
).join('');

const ITEM_STYLE = `<w:style w:type="paragraph" w:styleId="ListItem"><w:name w:val="List Paragraph"/>\
<w:basedOn w:val="Normal"/><w:pPr><w:spacing w:after="80"/><w:ind w:left="360" w:hanging="360"/></w:pPr></w:style>`;

function flowParagraphXml({ kind, level = 1, text }: FlowTextBlock): string {
  const style = { heading: `Heading${level}`, item: 'ListItem', paragraph: '' }[kind];
  return `<w:p>${style && `<w:pPr><w:pStyle w:val="${style}"/></w:pPr>`}<w:r>${textXml(text)}</w:r></w:p>`;
}

export function writeDocxFlow({ title, lang, pages }: FlowTextDocument, created?: Date): Uint8Array {
  const body = pages.flat().map(flowParagraphXml).join('') + A4_SECTION;
  return writeOoxmlPackage(DOCUMENT_PATH, [
    relationshipsPart(DOCUMENT_PATH, [['rId1', 'styles', 'styles.xml']]),
    {
      path: DOCUMENT_PATH,
      type: 'wordprocessingml.document.main',
      content: `<w:document xmlns:w="${WORD_NS}"><w:body>${body}</w:body></w:document>`,
    },
    wordStylesPart(lang, '<w:spacing w:after="160" w:line="276" w:lineRule="auto"/>', HEADING_STYLES + ITEM_STYLE),
    corePart(title, created, lang),
  ]);
}
