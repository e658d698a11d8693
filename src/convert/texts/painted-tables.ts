/** Rosters and timetables in text documents. The PDF has no coloured grounds, so what only empty cells' colours say is missing. */

import type { Gaps } from '../gaps.ts';
import { readColors } from '../package/odf-colors.ts';
import { allBelow, attribute, below, child, type OfficePackage, type XmlName } from '../package/office-package.ts';
import { PaintedCells } from '../sheets/painted-cells.ts';

/** What a cell can show beside its text. */
const SHOWN = ['w:drawing', 'w:pict', 'w:sym', 'w:object', 'draw:frame'] as const;

/**
 * Spaces and line breaks count as empty too. A picture may leave no text behind, so without the
 * look at SHOWN its cell would pass for one that has nothing but a colour.
 */
const isEmpty = (cell: Element) => !cell.textContent?.trim() && !SHOWN.some((name) => below(cell, name));

/**
 * The parts in which Word and OpenDocument tables differ, so that one walk serves both. No result
 * from `colorOf` means no ground, none from `spanOf` means one column.
 */
interface Kind {
  table: XmlName;
  row: XmlName;
  cell: XmlName;
  colorOf: (cell: Element) => string | undefined;
  spanOf: (cell: Element) => string | undefined;
}

function noteTables(gaps: Gaps, body: Element | undefined, { table, row, cell, colorOf, spanOf }: Kind): void {
  for (const one of allBelow(body, table)) {
    const painted = new PaintedCells();
    for (const [index, line] of allBelow(one, row).entries()) {
      let column = 0;
      for (const part of allBelow(line, cell)) {
        const color = colorOf(part);
        if (color) painted.add(index, column, color, isEmpty(part));
        // Uncoloured cells move the column on as well, or those behind them would land too far
        // left. With spans of 2, none and 3, the cells begin at columns 0, 2 and 3.
        column += Number(spanOf(part) ?? 1);
      }
    }
    painted.noteIn(gaps);
  }
}

export function noteWordColors(gaps: Gaps, body: Element): void {
  noteTables(gaps, body, {
    table: 'w:tbl',
    row: 'w:tr',
    cell: 'w:tc',
    colorOf(cell) {
      const look = child(cell, 'w:tcPr');
      const merge = child(look, 'w:vMerge');
      // Of merged cells only the first counts.
      if (merge && attribute(merge, 'w:val') !== 'restart') return;
      const shading = child(look, 'w:shd');
      // A theme's fill goes before the plain one, and no fill at all counts as `auto`. White and
      // `background1` look like paper, so they yield nothing. What comes back may be a name such
      // as `accent1` instead of hex digits.
      const fill = attribute(shading, 'w:themeFill') ?? attribute(shading, 'w:fill') ?? 'auto';
      return /^(auto|ffffff|background1)$/i.test(fill) ? undefined : fill;
    },
    spanOf: (cell) => attribute(child(child(cell, 'w:tcPr'), 'w:gridSpan'), 'w:val'),
  });
}

export function noteOdtColors(opened: OfficePackage, body: Element | undefined): void {
  const styles = allBelow(opened.part('content.xml'), 'style:style');
  // Built once for all cells. A cell whose style is not among those of content.xml finds no entry
  // and counts as uncoloured.
  const colors = new Map(styles.map((style) => [attribute(style, 'style:name'), readColors(style).cellColor]));
  noteTables(opened.gaps, body, {
    table: 'table:table',
    row: 'table:table-row',
    cell: 'table:table-cell',
    colorOf: (cell) => colors.get(attribute(cell, 'table:style-name')),
    spanOf: (cell) => attribute(cell, 'table:number-columns-spanned'),
  });
}
