/** The reading text as Rich Text. */

import { mapBreathing } from '../../pdf/pause.ts';
import {
  cellsOfRow,
  type FlowBlock,
  type FlowPage,
  type FlowTable,
  type FlowTextBlock,
  type FlowTextDocument,
  flowPageFor,
  HEADING_SIZES,
  TEXT_SIZE,
  tableMeasures,
  withSigns,
} from './flow-text.ts';
import { struckPieces } from './struck-rows.ts';

/**
 * In twentieths of a point. The sides are given already swapped, as `\landscape` alone doesn't
 * swap them.
 */
const LANDSCAPE = '\\paperw16838\\paperh11906\\landscape\\margl1417\\margr1417';

/** Other characters than ASCII go as signed 16-bit numbers, one per UTF-16 unit. */
function escapeRtf(text: string): string {
  return text.replace(/[\\{}]/g, '\\$&').replace(/[\x80-\uffff]/g, (unit) => `\\u${(unit.charCodeAt(0) << 16) >> 16}?`);
}

/**
 * Levels begin at 1, the array of sizes at 0. Sizes go in half points, and an item at depth 1 is
 * indented by 720.
 */
function formatOf({ kind, level = 1, depth = 0 }: FlowTextBlock): string {
  if (kind === 'heading') return `\\sb360\\sa120\\b\\fs${2 * HEADING_SIZES[level - 1]}`;
  return kind === 'item' ? `\\li${360 * (depth + 1)}\\fi-360\\sa80` : '\\sa180';
}

const textRtf = (text: string) =>
  struckPieces(text)
    .map(({ text: piece, isStruck }) => {
      // Escaped before the control words are put in, whose backslashes would otherwise be doubled.
      const rtf = withSigns(escapeRtf(piece), '\\tab ', '\\line ');
      return isStruck ? `{\\strike ${rtf}}` : rtf;
    })
    .join('');

/** Every cell of a merged one says whether it begins it or goes on with it, across and down. */
function mergeRtf({ column, rows, columns, coveredBy }: ReturnType<typeof cellsOfRow>[number], row: number): string {
  const across = coveredBy ? coveredBy.columns : columns;
  const down = coveredBy ? coveredBy.rows : rows;
  // In a cell merged over two rows and columns, the top right place goes on across but begins
  // downwards: `\clmrg\clvmgf`.
  const isFirst = { column: !coveredBy || coveredBy.column === column, row: !coveredBy || coveredBy.row === row };
  return `${across > 1 ? `\\clm${isFirst.column ? 'gf' : 'rg'}` : ''}${down > 1 ? `\\clvm${isFirst.row ? 'gf' : 'rg'}` : ''}`;
}

function tableRtf(table: FlowTable, page: FlowPage): string {
  const { shares, size } = tableMeasures(table, page);
  const smaller = size < TEXT_SIZE ? `\\fs${2 * size} ` : '';
  // `\cellx` takes the right edge of a cell, not its width, so the widths are added up: 2700 and
  // 6300 give 2700 and 9000.
  let right = 0;
  const borders = ['t', 'l', 'b', 'r'].map((side) => `\\clbrdr${side}\\brdrs\\brdrw10`).join('');
  const ends = shares.map((share) => {
    right += Math.round((share * page.width) / 1000);
    return `${borders}\\cellx${right}`;
  });
  const rows = table.rows.map((_, index) => {
    const isHeader = index < table.headerRows;
    const cells = cellsOfRow(table, index);
    // The merge words must stand before `\cellx`, which closes the definition of its cell. Covered
    // cells keep their place here and their `\cell` below, as both must be equal in number.
    const places = cells.map((cell) => `${mergeRtf(cell, index)}${ends[cell.column]}`);
    const texts = cells.map(({ text }) => `{${isHeader ? '\\b ' : ''}${smaller}${textRtf(text)}\\cell}`);
    return `{\\trowd\\trgaph80${isHeader ? '\\trhdr' : ''}${places.join('')}\\pard\\intbl ${texts.join('')}\\row}`;
  });
  return `${rows.join('\n')}\n{\\pard\\par}`;
}

function blockRtf(block: FlowBlock, page: FlowPage): string {
  // The braces keep bold and size within the block. The blank ends the last control word, or a
  // text beginning with a digit would change its number.
  return block.kind === 'table' ? tableRtf(block, page) : `{\\pard${formatOf(block)} ${textRtf(block.text)}\\par}`;
}

export async function writeRtf({ title, blocks }: FlowTextDocument): Promise<string> {
  const page = flowPageFor(blocks);
  return [
    '{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl{\\f0\\fswiss Arial;}}\\f0\\fs22',
    `{\\info{\\title ${escapeRtf(title)}}}${page.isLandscape ? LANDSCAPE : ''}`,
    ...(await mapBreathing(blocks, (block) => blockRtf(block, page))),
    '}\n',
  ].join('\n');
}
