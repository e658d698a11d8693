/** The reading text as a Word file to go on writing in. */

import { mapBreathing } from '../../pdf/pause.ts';
import { corePart, relationshipsPart, writeOoxmlPackage } from '../ooxml-package.ts';
import { signedTextXml } from '../word/paragraph-xml.ts';
import { DOCUMENT_PATH, WORD_NS, wordStylesPart } from '../word/word-styles.ts';
import {
  cellsOfRow,
  type FlowBlock,
  type FlowPage,
  type FlowTable,
  type FlowTextDocument,
  flowPageFor,
  HEADING_SIZES,
  TEXT_SIZE,
  tableMeasures,
} from './flow-text.ts';
import { struckPieces } from './struck-rows.ts';

/**
 * Measures are in twentieths of a point. A landscape page needs its sides swapped as well as the
 * `orient` attribute, which doesn't turn the page by itself.
 */
const sectionXml = ({ isLandscape }: FlowPage) => `<w:sectPr>\
<w:pgSz ${isLandscape ? 'w:w="16838" w:h="11906" w:orient="landscape"' : 'w:w="11906" w:h="16838"'}/>\
<w:pgMar w:top="1417" w:right="1417" w:bottom="1134" w:left="1417" w:header="709" w:footer="709" w:gutter="0"/></w:sectPr>`;

/**
 * The ids "Heading1" and so on are those that `flowBlockXml` refers to. Word takes sizes in half
 * points, hence the doubling, and counts outline levels from 0, so "Heading1" has level 0.
 */
const HEADING_STYLES = HEADING_SIZES.map(
  (size, index) => `<w:style w:type="paragraph" w:styleId="Heading${index + 1}"><w:name w:val="heading ${index + 1}"/>\
<w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:qFormat/>\
<w:pPr><w:keepNext/><w:spacing w:before="${index === 0 ? 360 : 240}" w:after="120"/><w:outlineLvl w:val="${index}"/></w:pPr>\
<w:rPr><w:b/><w:sz w:val="${2 * size}"/></w:rPr></w:style>`,
).join('');

/**
 * The hanging indent pulls the first line back by 360, so the bullet stands at the margin and
 * further lines align behind it.
 */
const ITEM_STYLE = `<w:style w:type="paragraph" w:styleId="ListItem"><w:name w:val="List Paragraph"/>\
<w:basedOn w:val="Normal"/><w:pPr><w:spacing w:after="80"/><w:ind w:left="360" w:hanging="360"/></w:pPr></w:style>`;

const TABLE_BORDERS = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV']
  .map((side) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="BCC4D2"/>`)
  .join('');

/**
 * The parts of `look` stand in the order the schema asks for within `w:rPr`: bold, strike, size.
 * Without any of them the element is left out.
 */
function runsXml(text: string, { bold = '', size = '' } = {}): string {
  const runs = struckPieces(text).map(({ text: piece, isStruck }) => {
    const look = `${bold}${isStruck ? '<w:strike/>' : ''}${size}`;
    return `<w:r>${look && `<w:rPr>${look}</w:rPr>`}${signedTextXml(piece)}</w:r>`;
  });
  return runs.join('');
}

/** Word needs a paragraph behind a table, or it joins the next one to it. */
function tableXml(table: FlowTable, page: FlowPage): string {
  const { shares, size } = tableMeasures(table, page);
  const smaller = size < TEXT_SIZE ? `<w:sz w:val="${2 * size}"/>` : '';
  // Shares are thousandths of the page's width: 250 of a width of 9000 gives 2250.
  const widths = shares.map((share) => Math.round((share * page.width) / 1000));
  const rows = table.rows.map((_, index) => {
    const isHeader = index < table.headerRows;
    const look = { bold: isHeader ? '<w:b/>' : '', size: smaller };
    const cells = cellsOfRow(table, index).flatMap(({ text, column, coveredBy, ...own }) => {
      // A grid span already takes the place of the cells to its right, so these are dropped. In
      // the rows below, only the cell in the first column of a merged one stays, to carry on the
      // vertical merge. A cell over two rows and three columns is thus written once in each row.
      if (coveredBy && (coveredBy.row === index || coveredBy.column !== column)) return [];
      // A cell that goes on with a merge must span as many columns as the one that began it, or
      // the rows no longer fit the grid.
      const { rows: down, columns } = coveredBy ?? own;
      const width = widths.slice(column, column + columns).reduce((sum, part) => sum + part, 0);
      const merge = `${columns > 1 ? `<w:gridSpan w:val="${columns}"/>` : ''}\
${down > 1 ? `<w:vMerge w:val="${coveredBy ? 'continue' : 'restart'}"/>` : ''}`;
      return `<w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/>${merge}</w:tcPr>\
<w:p><w:pPr><w:spacing w:before="40" w:after="40" w:line="240" w:lineRule="auto"/></w:pPr>\
${runsXml(text, look)}</w:p></w:tc>`;
    });
    // Word repeats rows marked as header at the top of each page the table runs on to.
    return `<w:tr>${isHeader ? '<w:trPr><w:tblHeader/></w:trPr>' : ''}${cells.join('')}</w:tr>`;
  });
  return `<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${TABLE_BORDERS}</w:tblBorders></w:tblPr>\
<w:tblGrid>${widths.map((width) => `<w:gridCol w:w="${width}"/>`).join('')}</w:tblGrid>${rows.join('')}</w:tbl>\
<w:p><w:pPr><w:spacing w:after="0"/></w:pPr></w:p>`;
}

function flowBlockXml(block: FlowBlock, page: FlowPage): string {
  if (block.kind === 'table') return tableXml(block, page);
  const { kind, level = 1, depth = 0, text } = block;
  const style = { heading: `Heading${level}`, item: 'ListItem', paragraph: '' }[kind];
  // Depth 1 gives a left indent of 720 and depth 2 one of 1080; at depth 0 the indent of the style
  // holds. It replaces that of the style, so the hanging part is repeated.
  const indent = depth > 0 ? `<w:ind w:left="${360 * (depth + 1)}" w:hanging="360"/>` : '';
  return `<w:p>${style && `<w:pPr><w:pStyle w:val="${style}"/>${indent}</w:pPr>`}${runsXml(text)}</w:p>`;
}

export async function writeDocxFlow({ title, lang, blocks }: FlowTextDocument, created?: Date): Promise<Uint8Array> {
  // The page is settled from all blocks first, since the widths of the tables and the section at
  // the end of the body must agree on it.
  const page = flowPageFor(blocks);
  const body = await mapBreathing(blocks, (block) => flowBlockXml(block, page));
  return writeOoxmlPackage(DOCUMENT_PATH, [
    relationshipsPart(DOCUMENT_PATH, [['rId1', 'styles', 'styles.xml']]),
    {
      path: DOCUMENT_PATH,
      type: 'wordprocessingml.document.main',
      content: [`<w:document xmlns:w="${WORD_NS}"><w:body>`, ...body, `${sectionXml(page)}</w:body></w:document>`],
    },
    wordStylesPart(lang, '<w:spacing w:after="160" w:line="276" w:lineRule="auto"/>', HEADING_STYLES + ITEM_STYLE),
    corePart(title, created, lang),
  ]);
}
