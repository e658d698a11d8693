/** Exports the tables of pages, or all their text, as an Excel workbook with one sheet per page. */

import { guessLanguage } from '../../checks/guess-language.ts';
import { blobOf, type ExportedFile, type ExportJob, ExportRefusal, mapPages, titleAndLanguage } from '../export-job.ts';
import { readFlowPage } from '../text/read-flow-page.ts';
import { withAllText } from '../text-copy/text-copy.ts';
import { parseCellValue, parseEnglishCellValue, parseTable, writesEnglishNumbers } from './cell-value.ts';
import { type SheetContent, sheetRows } from './sheet-rows.ts';
import { writeXlsx, XLSX_TYPE } from './write-xlsx.ts';

export function exportXlsx(job: ExportJob, content: SheetContent): Promise<ExportedFile> {
  return withAllText(job, async (proxy, rulingsOf) => {
    const pages = await mapPages(proxy, job, async (page) => {
      const read = await readFlowPage(page, new Set(), rulingsOf?.(page.pageNumber));
      const texts = sheetRows(read, 'pages').rows.flat();
      return { name: `Seite ${page.pageNumber}`, texts, ...sheetRows(read, content) };
    });
    const { title, lang } = await titleAndLanguage(proxy, job);
    const texts = pages.flatMap((page) => page.texts);
    // Many documents don't say their language, or say that of the program that wrote them.
    const isEnglish = writesEnglishNumbers(texts, guessLanguage(texts.join(' ')) ?? lang);
    const parse = isEnglish ? parseEnglishCellValue : parseCellValue;
    const sheets = pages
      .filter(({ tableStarts }) => content === 'pages' || tableStarts.length > 0)
      .map((page) => ({ ...page, rows: parseTable(page.rows, parse) }));
    if (sheets.length === 0) {
      throw new ExportRefusal(
        'In diesen Seiten wurden keine Tabellen gefunden. Mit „Ganze Seiten“ kommt der ganze Text in die Tabelle.',
      );
    }
    const bytes = writeXlsx(sheets, { title, headers: sheets.map(({ tableStarts }) => new Set(tableStarts)) });
    const count = sheets.flatMap(({ tableStarts }) => tableStarts).length;
    const tables = count === 1 ? 'Eine Tabelle' : `${count} Tabellen`;
    const text = `${tables} auf ${sheets.length === 1 ? 'einem Blatt' : `${sheets.length} Blättern`} exportiert.`;
    const notice = content === 'tables' ? ({ tone: 'ok', text } as const) : undefined;
    return { name: `${job.baseName}.xlsx`, blob: blobOf(bytes, XLSX_TYPE), notice };
  });
}
