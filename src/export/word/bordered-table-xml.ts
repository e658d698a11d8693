/** A table that Word draws with its lines and colours: rows are as high as on the page, and grow with their texts. */

import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { paragraphBottom, paragraphLineHeight } from '../layout/paragraphs/paragraph-box.ts';
import type { Border, BorderedCell, BorderedTable, Side } from './bordered-tables.ts';
import { layoutParagraphXml, twips } from './paragraph-xml.ts';
import { cellXml, NO_MARGINS } from './table-xml.ts';

/** Word refuses any other order. */
const SIDES: readonly Side[] = ['top', 'left', 'bottom', 'right'];

/** In eighths of a point; Word draws none thinner or thicker. */
const [THINNEST, THICKEST] = [2, 96];

function borderXml(side: Side, border: Border | undefined): string {
  if (!border) return `<w:${side} w:val="nil"/>`;
  const size = Math.min(THICKEST, Math.max(THINNEST, Math.round(8 * border.width)));
  return `<w:${side} w:val="single" w:sz="${size}" w:space="0" w:color="${border.color}"/>`;
}

/** What stands in a cell without a text: so that one typed there looks like its neighbours. */
function emptyXml(like: LayoutParagraph, height: number): string {
  const lineHeight = Math.min(paragraphLineHeight({ ...like, lines: 1 }), height);
  const empty = { ...like, align: 'left', slack: 0, x: 0, first: 0, width: 0, lines: 1, runs: [], tabs: [] } as const;
  return layoutParagraphXml({ ...empty, runs: [], tabs: [] }, { left: 0, right: 0, before: 0, lineHeight });
}

interface TextArea {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Texts that reach a little below their row would make it higher, and all together the page longer. */
function withinRow(paragraphs: readonly LayoutParagraph[], { bottom }: TextArea): LayoutParagraph[] {
  const below = Math.max(0, ...paragraphs.map((paragraph) => paragraphBottom(paragraph) - bottom));
  return paragraphs.map((paragraph) => ({ ...paragraph, baseline: paragraph.baseline - below }));
}

/** `margin` is the left edge of the page's text. */
export function borderedTableXml({ xs, ys, cells }: BorderedTable, margin: number): string {
  const widthOf = (from: number, to: number) => twips(xs[to]) - twips(xs[from]);
  const texts = cells.flatMap(({ paragraphs }) => paragraphs);
  const smallest = texts.reduce((least, text) => (text.size < least.size ? text : least));
  const rows = ys.slice(1).map((end, row) => {
    const own = cells
      .filter((cell) => cell.row <= row && row < cell.row + cell.rows)
      .sort((a, b) => a.column - b.column);
    const height = end - ys[row];
    const cellOf = (cell: BorderedCell) => {
      const { borders, fill, column, columns } = cell;
      const isFirst = cell.row === row;
      const half = (side: Side) => (borders[side]?.width ?? 0) / 2;
      const area: TextArea = {
        left: xs[column],
        right: xs[column + columns],
        top: ys[cell.row] + half('top'),
        bottom: ys[cell.row + cell.rows] - half('bottom'),
      };
      const content =
        isFirst && cell.paragraphs.length > 0
          ? cellXml(withinRow(cell.paragraphs, area), area)
          : emptyXml(smallest, height - half('top') - half('bottom'));
      const merge = cell.rows > 1 ? `<w:vMerge${isFirst ? ' w:val="restart"' : ''}/>` : '';
      return `<w:tc><w:tcPr><w:tcW w:w="${widthOf(column, column + columns)}" w:type="dxa"/>\
${columns > 1 ? `<w:gridSpan w:val="${columns}"/>` : ''}${merge}\
<w:tcBorders>${SIDES.map((side) => borderXml(side, borders[side])).join('')}</w:tcBorders>\
${fill ? `<w:shd w:val="clear" w:color="auto" w:fill="${fill}"/>` : ''}</w:tcPr>${content}</w:tc>`;
    };
    return `<w:tr><w:trPr><w:cantSplit/><w:trHeight w:val="${twips(end) - twips(ys[row])}" w:hRule="atLeast"/></w:trPr>\
${own.map(cellOf).join('')}</w:tr>`;
  });
  return `<w:tbl><w:tblPr><w:tblW w:w="${widthOf(0, xs.length - 1)}" w:type="dxa"/>\
<w:tblInd w:w="${twips(xs[0]) - twips(margin)}" w:type="dxa"/><w:tblLayout w:type="fixed"/>\
<w:tblCellMar>${NO_MARGINS}</w:tblCellMar></w:tblPr>\
<w:tblGrid>${xs
    .slice(1)
    .map((_, index) => `<w:gridCol w:w="${widthOf(index, index + 1)}"/>`)
    .join('')}</w:tblGrid>${rows.join('')}</w:tbl>`;
}
