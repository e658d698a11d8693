/** Exports the tables of pages, or all their text, as an Excel workbook with one sheet per page. */

import { guessLanguage } from '../../checks/guess-language.ts';
import { mapBreathing } from '../../pdf/pause.ts';
import {
  type ExportedFile,
  type ExportJob,
  ExportRefusal,
  largeBlobOf,
  mapPages,
  titleAndLanguage,
} from '../export-job.ts';
import type { FlowPage } from '../text/flow-rows.ts';
import { LeftOut } from '../text/left-out.ts';
import { readFlowPageWithReds } from '../text/read-flow-page.ts';
import { joinPartedCells } from '../text/tables/parted-cells.ts';
import { withAllText } from '../text-copy/text-copy.ts';
import {
  asWritten,
  type CellValue,
  parseCellValue,
  parseEnglishCellValue,
  partsThousandsWithDots,
  writesEnglishNumbers,
} from './cell-value.ts';
import { parseTable } from './parse-table.ts';
import { listsBothSigns, withRedMinus } from './red-minus.ts';
import {
  hasLooseRows,
  isCutOffColumn,
  joinPartedRows,
  type SheetContent,
  sheetRows,
  statementWidths,
  withCutOffColumns,
} from './sheet-rows.ts';
import { writeXlsx, XLSX_TYPE } from './write-xlsx.ts';

/** Texts that show how a document writes its numbers, and in which language; more of them say no more. */
const MOST_SAMPLES = 5000;

/**
 * Added to the notice when a page has rows that went into no table.
 */
const LEFT_OUT =
  'Einzelne Zeilen, die zu keiner Tabelle passten, fehlen. Mit „Ganze Seiten“ kommt der ganze Text in die Tabelle.';

type SheetTexts = ReturnType<typeof sheetRows>;

interface TableReading {
  parse: typeof parseCellValue;
  /**
   * Numbers of columns; a table whose first row has as many cells is parsed as a statement.
   */
  ofStatement: ReadonlySet<number>;
  leftOut: LeftOut;
  /** The same rows with other digits in the red numbers. */
  withOtherReds?: SheetTexts;
  /** Of the whole page. */
  texts: readonly string[];
}

/** Every table by itself, because its columns say how its cells are to be read. */
function parseTables(
  { rows, tableStarts }: SheetTexts,
  { parse, ofStatement, leftOut, withOtherReds, texts }: TableReading,
): CellValue[][] {
  // With other digits a page could fall into other tables, which then say nothing.
  const others = withOtherReds?.rows.length === rows.length ? withOtherReds.rows : rows;
  // `others` is `rows` itself when there is no second reading or its rows don't match in number.
  // Then no cell differs from its counterpart, so none counts as red.
  const isOfBothSigns = others !== rows && listsBothSigns(texts);
  // Tables starting at rows 3 and 7 of 10 give the bounds 0, 3, 7, 10 and so the slices 0–3, 3–7
  // and 7–10. A table that starts at row 0 makes the first slice empty, which is why its first row
  // may be missing below.
  const bounds = [0, ...tableStarts, rows.length];
  return bounds.slice(1).flatMap((end, index) => {
    const table = rows.slice(bounds[index], end);
    const read = parseTable(table, parse, ofStatement.has(table[0]?.length));
    // A cell is red when the second reading has another text in its place. Rows with different
    // numbers of cells can't be compared by column and count as not red.
    const isRed = (row: number, column: number) => {
      const other = others[bounds[index] + row];
      return other?.length === table[row].length && other[column] !== table[row][column];
    };
    const { values, unclear } = withRedMinus(read, isRed, isOfBothSigns);
    leftOut.noteRedNumbers(unclear.map(([row, column]) => table[row][column]));
    return values.map((row, at) =>
      row.map((value, column) => {
        const text = table[at][column];
        // A struck text stays as it is. Other values get back the look that parsing drops: 27 read
        // from "+27" keeps its plus.
        return leftOut.isStruckBefore(text) ? text : asWritten(value, text);
      }),
    );
  });
}

/**
 * Gives the pages before and after cut-off columns are joined, because the search for loose rows
 * needs both. For whole pages the two are the same.
 */
function joinPages(pages: readonly FlowPage[], content: SheetContent) {
  const whole = joinPartedCells(joinPartedRows(pages));
  return { whole, joined: content === 'tables' ? withCutOffColumns(whole) : whole };
}

/**
 * Works in passes over all pages: read, join across pages, settle how the document writes numbers,
 * and only then parse the cells. One `LeftOut` goes through the passes and gathers what the person
 * is told.
 */
export function exportXlsx(job: ExportJob, content: SheetContent): Promise<ExportedFile> {
  return withAllText(job, async (proxy, { rulingsOf, redRunsOf, scans }) => {
    const leftOut = new LeftOut();
    const read = await mapPages(proxy, job, (page) =>
      readFlowPageWithReds(page, rulingsOf?.(page.pageNumber), leftOut, redRunsOf?.(page.pageNumber)),
    );
    const { whole, joined } = joinPages(
      read.map(({ page }) => page),
      content,
    );
    const hasRed = read.some(({ withOtherReds }) => withOtherReds);
    // Pages without red numbers stand in with their normal reading, so that the second list has a
    // page for each index and joins across pages in the same way.
    const others =
      hasRed &&
      joinPages(
        read.map(({ page, withOtherReds = page }) => withOtherReds),
        content,
      );
    const ofStatement = statementWidths(joined);
    // `texts` takes the whole page even when only tables are exported, so that language, number
    // style and pages without text are judged by everything on them. The rows for the sheet follow
    // `content`.
    const pages = await mapBreathing(joined, (page, index) => ({
      name: `Seite ${job.pageNumbers[index]}`,
      texts: sheetRows(page, 'pages').rows.flat(),
      hasLooseRows: hasLooseRows(page) || isCutOffColumn(whole[index], joined[index - 1]),
      ...sheetRows(page, content, ofStatement),
      withOtherReds: others ? sheetRows(others.joined[index], content, ofStatement) : undefined,
    }));
    leftOut.noteTextless(
      pages.map(({ texts }, index) => ({ pageNumber: job.pageNumbers[index], hasText: texts.some(Boolean) })),
      scans,
    );
    const { title, lang } = await titleAndLanguage(proxy, job);
    const all = pages.flatMap((page) => page.texts);
    // Takes every nth text, spread over the whole document: 12,000 texts give a step of 3 and
    // 4,000 samples. Up to 5,000 are all taken.
    const texts = all.filter((_, index) => index % Math.ceil(all.length / MOST_SAMPLES) === 0);
    // Many documents don't say their language, or say that of the program that wrote them.
    const language = guessLanguage(texts.join(' ')) ?? (partsThousandsWithDots(texts) ? 'de-DE' : lang);
    // Numbers that only one notation allows decide first; the language counts only when neither
    // side leads.
    const isEnglish = writesEnglishNumbers(texts, language);
    const parse = isEnglish ? parseEnglishCellValue : parseCellValue;
    // Whole pages get a sheet even without a table; otherwise a page without one gets none.
    const kept = pages.filter(({ tableStarts }) => content === 'pages' || tableStarts.length > 0);
    const sheets = await mapBreathing(kept, (page) => ({
      ...page,
      rows: parseTables(page, { ...page, parse, ofStatement, leftOut }),
    }));
    if (sheets.length === 0) {
      throw new ExportRefusal(
        'In diesen Seiten wurden keine Tabellen gefunden. Mit „Ganze Seiten“ kommt der ganze Text in die Tabelle.',
      );
    }
    const bytes = await writeXlsx(sheets, { title, headers: sheets.map(({ headerRows }) => headerRows) });
    const count = sheets.flatMap(({ tableStarts }) => tableStarts).length;
    const tables = count === 1 ? 'Eine Tabelle' : `${count} Tabellen`;
    const done = `${tables} auf ${sheets.length === 1 ? 'einem Blatt' : `${sheets.length} Blättern`} exportiert.`;
    // Looks at all pages, also those that got no sheet, since their loose rows are missing from
    // the workbook too.
    const isPartial = pages.some((page) => page.hasLooseRows);
    const notice = { tone: isPartial ? 'info' : 'ok', text: isPartial ? `${done} ${LEFT_OUT}` : done } as const;
    // The changes are collected last because parsing the tables still adds red numbers to
    // `leftOut`.
    return {
      name: `${job.baseName}.xlsx`,
      blob: await largeBlobOf(bytes, XLSX_TYPE),
      notice: content === 'tables' ? notice : undefined,
      changes: leftOut.changes(),
    };
  });
}
