/** Exports the tables of pages, or all their text, as an Excel workbook with one sheet per page. */

import { extractTextTables, type PageTextTables } from '../../pdf/text/text-tables.ts';
import { blobOf, type ExportedFile, type ExportJob, ExportRefusal, mapPages, titleAndLanguage } from '../export-job.ts';
import { readSeenPage } from '../layout/seen-page.ts';
import { withAllText } from '../text-copy/text-copy.ts';
import { parseCellValue } from './cell-value.ts';
import { writeXlsx, XLSX_TYPE } from './write-xlsx.ts';

export type SheetContent = 'tables' | 'pages';

/** One below the other, with an empty row between two. */
function onlyTables({ tables }: PageTextTables): PageTextTables {
  const rows: string[][] = [];
  const tableStarts = tables.map((table) => {
    if (rows.length > 0) rows.push([]);
    return rows.push(...table) - table.length;
  });
  return { rows, tables, tableStarts };
}

export function exportXlsx(job: ExportJob, content: SheetContent): Promise<ExportedFile> {
  return withAllText(job, async (proxy) => {
    const pages = await mapPages(proxy, job, async (page) => {
      const found = extractTextTables((await readSeenPage(page)).items);
      const { rows, tableStarts } = content === 'tables' ? onlyTables(found) : found;
      return { name: `Seite ${page.pageNumber}`, rows: rows.map((row) => row.map(parseCellValue)), tableStarts };
    });
    const sheets = pages.filter(({ tableStarts }) => content === 'pages' || tableStarts.length > 0);
    if (sheets.length === 0) {
      throw new ExportRefusal(
        'In diesen Seiten wurden keine Tabellen gefunden. Mit „Ganze Seiten“ kommt der ganze Text in die Tabelle.',
      );
    }
    const { title } = await titleAndLanguage(proxy, job);
    const bytes = writeXlsx(sheets, { title, headers: sheets.map(({ tableStarts }) => new Set(tableStarts)) });
    const count = sheets.flatMap(({ tableStarts }) => tableStarts).length;
    const tables = count === 1 ? 'Eine Tabelle' : `${count} Tabellen`;
    const text = `${tables} auf ${sheets.length === 1 ? 'einem Blatt' : `${sheets.length} Blättern`} exportiert.`;
    const notice = content === 'tables' ? ({ tone: 'ok', text } as const) : undefined;
    return { name: `${job.baseName}.xlsx`, blob: blobOf(bytes, XLSX_TYPE), notice };
  });
}
