/** Reads what an OpenDocument spreadsheet shows. Repeated cells and rows are kept short where they are empty. */

import { breathe, isPauseDue } from '../../pdf/pause.ts';
import { ConversionError, type FlowRun } from '../flow-document.ts';
import { normalizeRuns, shifted } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import { isHiddenShape, readFrame } from '../package/odf-frames.ts';
import { embeddedChart } from '../package/odf-objects.ts';
import { type OdfStyles, readOdfStyles } from '../package/odf-styles.ts';
import {
  allBelow,
  attribute,
  child,
  isElement,
  isIn,
  isNamed,
  type OfficePackage,
  openLargePackage,
  type XmlName,
} from '../package/office-package.ts';
import { withTypedSigns } from '../package/symbol-fonts.ts';
import { type NumberFormats, readNumberFormats, withMinus } from '../package/unmarked-minus.ts';
import { joinMerged, type MergedArea } from './merged-cells.ts';
import { valueText } from './ods-values.ts';
import { PaintedCells } from './painted-cells.ts';
import { printedCells } from './print-areas.ts';
import { marginParagraphs, type SheetMargins } from './sheet-margins.ts';
import {
  EMPTY_CELL,
  isFilled,
  longestLine,
  MOST_CELLS,
  SHEET_TOO_LARGE,
  type SourceCell,
  type SourceSheet,
} from './source-sheet.ts';
import { noteOpenDocumentRules } from './told-by-rules.ts';
import { COLUMN_LIMIT } from './xlsx-package.ts';

const NO_ODS = 'Die Datei ist keine OpenDocument-Tabelle (.ods).';

/**
 * Limits for one filled cell or row that is repeated: a short attribute may ask for very many
 * copies. Empty ones are shortened separately.
 */
const MOST_FILLED_CELLS = 1024;
const MOST_ROWS = 10_000;

/** Longer than any planner; a whole row may be coloured to its end. */
const MOST_PAINTED = 400;

/**
 * Dates, times and booleans count as text here, so they get a reach and no treatment of their
 * minus sign.
 */
const NUMERIC_TYPES = new Set(['float', 'currency', 'percentage']);

/**
 * Collects text in document order, calling itself for nested elements so that each piece gets the
 * offset and font of its own style. Elements of the `office` namespace, such as annotations, are
 * left out with all they contain. Without `styles` the plain characters remain.
 */
function inlineText(node: Node, styles?: OdfStyles): string {
  let text = '';
  for (const inner of node.childNodes) {
    if (inner.nodeType === 3) text += inner.nodeValue;
    else if (!isElement(inner)) continue;
    else if (isNamed(inner, 'text:s')) text += ' '.repeat(Math.min(1000, Number(attribute(inner, 'text:c') ?? 1) || 1));
    else if (isNamed(inner, 'text:line-break')) text += '\n';
    else if (isNamed(inner, 'text:tab')) text += '\t';
    else if (!isIn(inner, 'office')) {
      // The inner call comes first, so signs are replaced in the finished piece and the shift is
      // applied last, around the whole of it.
      const { offset = 0, font = '' } = styles?.byName.get(attribute(inner, 'text:style-name') ?? '') ?? {};
      text += shifted(withTypedSigns(inlineText(inner, styles), font), offset);
    }
  }
  return text;
}

/**
 * Missing, unreadable, zero and negative counts all become 1, so callers that add the result to a
 * position move forward with each element.
 */
function repeated(element: Element, name: XmlName): number {
  return Math.max(1, Number.parseInt(attribute(element, name) ?? '1', 10) || 1);
}

const FIELDS = new Set(['page-number', 'page-count', 'sheet-name', 'title', 'file-name', 'date', 'time']);
const ROW_GROUPS = new Set(['table-header-rows', 'table-rows', 'table-row-group']);
const COLUMN_GROUPS = new Set(['table-header-columns', 'table-columns', 'table-column-group']);

/**
 * Goes down only through the named groups, which may be nested. Rows or columns of a table inside
 * a cell are therefore not mixed with those of the sheet, and the order stays that of the
 * document.
 */
function collect(table: Element, name: 'table:table-row' | 'table:table-column', groups: Set<string>): Element[] {
  return Array.from(table.children).flatMap((inner) => {
    if (isNamed(inner, name)) return [inner];
    return isIn(inner, 'table') && groups.has(inner.localName) ? collect(inner, name, groups) : [];
  });
}

const isCollapsed = (element: Element) => /^(collapse|filter)$/.test(attribute(element, 'table:visibility') ?? '');

/**
 * Gives places counted from 0. A shown column repeated 3 times, followed by a collapsed one
 * repeated twice, yields 3 and 4. Cutting at `COLUMN_LIMIT` keeps a huge repeat count from filling
 * the set.
 */
function hiddenColumns(table: Element): Set<number> {
  const hidden = new Set<number>();
  let at = 0;
  for (const column of collect(table, 'table:table-column', COLUMN_GROUPS)) {
    const end = Math.min(COLUMN_LIMIT, at + repeated(column, 'table:number-columns-repeated'));
    if (isCollapsed(column)) for (let index = at; index < end; index++) hidden.add(index);
    at = end;
  }
  return hidden;
}

/** In letters. Columns are about as wide unless somebody drew them wider. */
const USUAL_WIDTH = 12;

/** `top` is the row's place in the sheet. Merged cells are added to `merged`. */
function readRow(
  row: Element,
  top: number,
  merged: MergedArea[],
  styles: OdfStyles,
  formats: NumberFormats,
  mayBeUnseen: boolean,
  painted: PaintedCells,
): SourceCell[] {
  // Filled only where a cell has something to show, so it may have holes until the return.
  // `column` is the place in the sheet, hidden columns included.
  const cells: SourceCell[] = [];
  let column = 0;
  for (const cell of row.children) {
    if (!isNamed(cell, 'table:table-cell') && !isNamed(cell, 'table:covered-table-cell')) continue;
    const paragraphs = Array.from(cell.children).filter((inner) => isNamed(inner, 'text:p'));
    // A format that hides its number leaves an empty paragraph.
    const shown =
      paragraphs.length > 0 ? paragraphs.map((paragraph) => inlineText(paragraph, styles)).join('\n') : valueText(cell);
    const numeric = NUMERIC_TYPES.has(attribute(cell, 'office:value-type') ?? '');
    const { strike, white, grounded, font, numberFormat, cellColor } =
      styles.byName.get(attribute(cell, 'table:style-name') ?? '') ?? {};
    // Pieces in other fonts stand in elements of their own.
    const inSigns = font && !numeric && !paragraphs.some(({ children }) => children.length > 0);
    // A cell's own font is applied only if no paragraph has child elements, because `inlineText`
    // has already treated those pieces by their own styles.
    const text = numeric
      ? withMinus(shown, cell, numberFormat, formats)
      : inSigns
        ? withTypedSigns(shown, font)
        : shown;
    // Estimates how many usual columns the longest line takes: 30 letters give 3. Numbers stay at
    // 1, and a reach of 1 isn't stored.
    const reach = numeric ? 1 : Math.ceil(longestLine(text) / USUAL_WIDTH);
    const read: SourceCell = {
      text,
      numeric,
      ...(reach > 1 && { reach }),
      ...(strike && { strike }),
      ...(white && !grounded && mayBeUnseen && { unseen: true }),
    };
    // Both ends are included, as `MergedArea` wants: a cell in column 2 that spans 3 columns ends
    // at 4. Without spans both ends equal the start and no area is added.
    const right = column + repeated(cell, 'table:number-columns-spanned') - 1;
    const bottom = top + repeated(cell, 'table:number-rows-spanned') - 1;
    if (right > column || bottom > top) merged.push({ left: column, top, right, bottom });
    const count = repeated(cell, 'table:number-columns-repeated');
    // Covered cells are passed over here, since their colour lies beneath the merged cell.
    if (cellColor && isNamed(cell, 'table:table-cell')) {
      for (let index = column; index < column + Math.min(count, MOST_PAINTED); index++) {
        painted.add(top, index, cellColor, !isFilled(read));
      }
    }
    if (isFilled(read)) {
      // The copies share one object. Later steps put another cell in its place instead of changing
      // it, and must go on doing so.
      for (let index = column; index < Math.min(column + count, column + MOST_FILLED_CELLS, COLUMN_LIMIT); index++) {
        cells[index] = read;
      }
    }
    // Moves on by the full count, even if fewer copies were stored, so that the cells after it
    // keep their true columns.
    column += count;
    if (column >= COLUMN_LIMIT) break;
  }
  // `Array.from` visits holes too, which `map` would skip. The row ends with its last filled cell,
  // so an empty row has length 0.
  return Array.from(cells, (cell) => cell ?? EMPTY_CELL);
}

interface ReadRows {
  rows: SourceCell[][];
  /** Where each stands in the sheet. Of empty rows that follow each other only one was read. */
  places: { from: number; to: number }[];
}

/** Merged cells among the rows that were read. Hidden ones may lie between these, and even hold the text of all. */
function shownAreas(
  merged: readonly MergedArea[],
  { rows, places }: ReadRows,
  hiddenRows: ReadonlyMap<number, SourceCell[]>,
): MergedArea[] {
  // Binary search for the first row read that ends at or after `place`; it gives `places.length`
  // if there is none. It relies on `places` being in ascending order without overlaps.
  const indexOf = (place: number) => {
    let [low, high] = [0, places.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (places[middle].to < place) low = middle + 1;
      else high = middle;
    }
    return low;
  };
  // Turns places in the sheet into indexes of `rows`. With rows read at 0, 1 to 5 and 8, an area
  // from 6 to 8 gets top 2 and bottom 2. One from 6 to 7 finds index 2 as well, but that row
  // begins after the area, so bottom falls to 1 and the area is dropped.
  return merged.flatMap((area) => {
    const top = indexOf(area.top);
    const end = indexOf(area.bottom);
    const bottom = places[end] && places[end].from <= area.bottom ? end : end - 1;
    if (bottom < top) return [];
    // If the area begins in a hidden row, its first cell is copied into the first row that
    // remains. `joinMerged` looks for the text there, so this must happen before it runs.
    const above = hiddenRows.get(area.top);
    if (above) {
      while (rows[top].length < area.left) rows[top].push(EMPTY_CELL);
      rows[top][area.left] = above[area.left] ?? EMPTY_CELL;
    }
    return { ...area, top, bottom };
  });
}

/**
 * Reads the rows in order, then joins merged cells, and takes out hidden columns last. Rows are
 * counted in two ways: by `place` in the sheet, which includes hidden and repeated ones, and by
 * index in `rows`, which holds only what was kept. `places` links the two.
 */
async function readRows(
  table: Element,
  styles: OdfStyles,
  formats: NumberFormats,
  gaps: Gaps,
): Promise<SourceCell[][]> {
  const isOnPaper = printedCells(attribute(table, 'table:print-ranges') ?? '');
  /** Of the next row, in the sheet. */
  let place = 0;
  const hidden = hiddenColumns(table);
  const merged: MergedArea[] = [];
  const rows: SourceCell[][] = [];
  const places: ReadRows['places'] = [];
  /** Those in which merged cells begin. */
  const hiddenRows = new Map<number, SourceCell[]>();
  // Rules colour cells whose own look has no ground, or their text.
  const mayBeUnseen = !table.querySelector('*|conditional-format');
  const painted = new PaintedCells();
  let total = 0;
  for (const row of collect(table, 'table:table-row', ROW_GROUPS)) {
    if (isPauseDue()) await breathe();
    const first = place;
    place += repeated(row, 'table:number-rows-repeated');
    // Hidden rows still advance `place` and are read for the merged areas that begin in them.
    // Their colours go to a `PaintedCells` that is thrown away, so they can't make the sheet look
    // like a planner.
    if (isCollapsed(row)) {
      if (row.textContent?.trim()) gaps.noteHidden('Zeile', place - first);
      const known = merged.length;
      const unseen = readRow(row, first, merged, styles, formats, false, new PaintedCells());
      if (merged.length > known) hiddenRows.set(first, unseen);
      continue;
    }
    const cells = readRow(row, first, merged, styles, formats, mayBeUnseen, painted);
    if (cells.some(({ unseen }, column) => unseen && !hidden.has(column))) gaps.hasWhiteText = true;
    if (cells.some((cell, column) => isFilled(cell) && !hidden.has(column) && !isOnPaper(first, column)))
      gaps.printedInPart.add(attribute(table, 'table:name') ?? '');
    // An empty row is kept once, however often it is repeated; a filled one is copied up to the
    // limit.
    const count = cells.some(isFilled) ? Math.min(repeated(row, 'table:number-rows-repeated'), MOST_ROWS) : 1;
    total += count * cells.length;
    // Checked before the copies are made, so a sheet that is too large fails without first filling
    // the memory.
    if (total > MOST_CELLS) throw new ConversionError(SHEET_TOO_LARGE);
    for (let index = 0; index < count; index++) {
      // Each copy needs an array of its own, since merging later writes into single rows.
      rows.push(index > 0 ? [...cells] : cells);
      // The last copy stands for all that remain. At place 4 with 3 repeats, a filled row gives 4,
      // 5 and 6 separately, an empty one a single entry from 4 to 6.
      places.push({ from: first + index, to: index + 1 < count ? first + index : place - 1 });
    }
  }
  // Hidden columns are reported only if something filled stands in them.
  const isMissed = (column: number) => rows.some((row) => row[column] && isFilled(row[column]));
  gaps.noteHidden('Spalte', [...hidden].filter(isMissed).length);
  painted.noteIn(gaps);
  // No row counts as hidden here because collapsed ones never entered `rows`, and the areas
  // already use its indexes.
  joinMerged(rows, shownAreas(merged, { rows, places }, hiddenRows), {
    row: () => false,
    column: (index) => hidden.has(index),
  });
  // Must come last: merged areas and `hidden` both count columns as the sheet does, and filtering
  // moves the cells to the left.
  return hidden.size > 0 ? rows.map((row) => row.filter((_, index) => !hidden.has(index))) : rows;
}

/** What text boxes and other shapes say. */
function readBoxes(table: Element): FlowRun[][] {
  // Takes only paragraphs directly inside an element of the `draw` namespace, so the text of cells
  // isn't repeated. Boxes left without runs are dropped.
  return allBelow(table, 'text:p')
    .filter(({ parentElement }) => parentElement && isIn(parentElement, 'draw') && !isHiddenShape(parentElement))
    .map((paragraph) => normalizeRuns([{ text: inlineText(paragraph) }]))
    .filter((runs) => runs.length > 0);
}

/** Of the page that a sheet is printed on. */
function readMargins(table: Element, styles: OdfStyles, opened: OfficePackage): SheetMargins {
  // The sheet's style names a master page, and that page holds the header and footer. One whose
  // display is switched off counts as empty.
  const masters = allBelow(opened.part('styles.xml'), 'style:master-page');
  const name = styles.byName.get(attribute(table, 'table:style-name') ?? '')?.masterPage;
  const master = masters.find((one) => attribute(one, 'style:name') === name);
  const read = (kind: 'style:header' | 'style:footer') => {
    const part = child(master, kind);
    if (attribute(part, 'style:display') === 'false') return [];
    return marginParagraphs(allBelow(part, 'text:p').map(plainText));
  };
  return { above: read('style:header'), below: read('style:footer') };
}

/** Numbers of pages, names and dates belong to the spreadsheet's own pages. */
function plainText(paragraph: Element): string {
  // Works on a copy, so the fields stay in the opened document. `querySelectorAll` returns a fixed
  // list, which allows removal during the loop.
  const copy = paragraph.cloneNode(true) as Element;
  for (const field of copy.querySelectorAll('*')) if (FIELDS.has(field.localName)) field.remove();
  return inlineText(copy);
}

/**
 * Hidden sheets are only counted, while charts, form fields and comments are noted for the shown
 * ones. Styles and number formats are read once and serve all sheets.
 */
export async function readOds(bytes: Uint8Array, gaps?: Gaps): Promise<SourceSheet[]> {
  const opened = await openLargePackage(bytes, 'content.xml', NO_ODS, gaps);
  const styles = readOdfStyles(opened);
  const tables = allBelow(opened.part('content.xml'), 'table:table');
  const shown = tables.filter((table) => !styles.byName.get(attribute(table, 'table:style-name') ?? '')?.hidden);
  // What was last read from other workbooks is kept in hidden tables too, under their addresses.
  const isOwn = (table: Element) => !attribute(table, 'table:name')?.startsWith("'file:");
  opened.gaps.noteHidden('Tabellenblatt', tables.filter((table) => !shown.includes(table) && isOwn(table)).length);
  for (const frame of shown.flatMap((table) => allBelow(table, 'draw:frame'))) {
    if (embeddedChart(frame, opened)) opened.gaps.note('Diagramm', 'in der Tabelle');
  }
  const fields = shown.flatMap((table) => allBelow(table, 'draw:control'));
  opened.gaps.note('Formularfeld', 'nicht umgewandelt', fields.length);
  opened.gaps.noteAside('Kommentar', shown.flatMap((table) => allBelow(table, 'office:annotation')).length);
  const formats = readNumberFormats(opened);
  const sheets: SourceSheet[] = [];
  // Sheets are read one after another, in the order of the document. One without a name is
  // numbered among the shown ones, so the second becomes "Tabelle 2".
  for (const [index, table] of shown.entries()) {
    noteOpenDocumentRules(table, styles, opened.gaps);
    sheets.push({
      name: attribute(table, 'table:name') || `Tabelle ${index + 1}`,
      rows: await readRows(table, styles, formats, opened.gaps),
      margins: readMargins(table, styles, opened),
      pictures: allBelow(table, 'draw:frame').flatMap((frame) => readFrame(frame, opened)),
      boxes: readBoxes(table),
    });
  }
  return sheets;
}
