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
import { LeftOut } from '../text/left-out.ts';
import { readFlowPage } from '../text/read-flow-page.ts';
import { joinPartedCells } from '../text/tables/parted-cells.ts';
import { withAllText } from '../text-copy/text-copy.ts';
import {
  asWritten,
  type CellValue,
  parseCellValue,
  parseEnglishCellValue,
  parseTable,
  partsThousandsWithDots,
  writesEnglishNumbers,
} from './cell-value.ts';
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

const LEFT_OUT =
  'Einzelne Zeilen, die zu keiner Tabelle passten, fehlen. Mit „Ganze Seiten“ kommt der ganze Text in die Tabelle.';

/** Every table by itself, because its columns say how its cells are to be read. */
function parseTables(
  { rows, tableStarts }: ReturnType<typeof sheetRows>,
  parse: typeof parseCellValue,
  ofStatement: ReadonlySet<number>,
  leftOut: LeftOut,
): CellValue[][] {
  const bounds = [0, ...tableStarts, rows.length];
  return bounds.slice(1).flatMap((end, index) => {
    const table = rows.slice(bounds[index], end);
    const values = parseTable(table, parse, ofStatement.has(table[0]?.length));
    return values.map((row, at) =>
      row.map((value, column) => {
        const text = table[at][column];
        return leftOut.isStruckBefore(text) ? text : asWritten(value, text);
      }),
    );
  });
}

export function exportXlsx(job: ExportJob, content: SheetContent): Promise<ExportedFile> {
  return withAllText(job, async (proxy, { rulingsOf, scans }) => {
    const leftOut = new LeftOut();
    const read = await mapPages(proxy, job, (page) =>
      readFlowPage(page, new Set(), rulingsOf?.(page.pageNumber), leftOut),
    );
    const whole = joinPartedCells(joinPartedRows(read));
    const joined = content === 'tables' ? withCutOffColumns(whole) : whole;
    const ofStatement = statementWidths(joined);
    const pages = await mapBreathing(joined, (page, index) => ({
      name: `Seite ${job.pageNumbers[index]}`,
      texts: sheetRows(page, 'pages').rows.flat(),
      hasLooseRows: hasLooseRows(page) || isCutOffColumn(whole[index], joined[index - 1]),
      ...sheetRows(page, content, ofStatement),
    }));
    leftOut.noteTextless(
      pages.map(({ texts }, index) => ({ pageNumber: job.pageNumbers[index], hasText: texts.some(Boolean) })),
      scans,
    );
    const { title, lang } = await titleAndLanguage(proxy, job);
    const all = pages.flatMap((page) => page.texts);
    const texts = all.filter((_, index) => index % Math.ceil(all.length / MOST_SAMPLES) === 0);
    // Many documents don't say their language, or say that of the program that wrote them.
    const language = guessLanguage(texts.join(' ')) ?? (partsThousandsWithDots(texts) ? 'de-DE' : lang);
    const isEnglish = writesEnglishNumbers(texts, language);
    const parse = isEnglish ? parseEnglishCellValue : parseCellValue;
    const kept = pages.filter(({ tableStarts }) => content === 'pages' || tableStarts.length > 0);
    const sheets = await mapBreathing(kept, (page) => ({
      ...page,
      rows: parseTables(page, parse, ofStatement, leftOut),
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
    const isPartial = pages.some((page) => page.hasLooseRows);
    const notice = { tone: isPartial ? 'info' : 'ok', text: isPartial ? `${done} ${LEFT_OUT}` : done } as const;
    return {
      name: `${job.baseName}.xlsx`,
      blob: await largeBlobOf(bytes, XLSX_TYPE),
      notice: content === 'tables' ? notice : undefined,
      changes: leftOut.changes(),
    };
  });
}
