/** Writes Excel workbooks. */

import { COLUMN_LIMIT, ROW_LIMIT } from '../../convert/sheets/xlsx-package.ts';
import { escapeXml } from '../../formats/xml.ts';
import { mapBreathing } from '../../pdf/pause.ts';
import {
  corePart,
  type PackagePart,
  RELATIONS_NS,
  type Relationship,
  relationshipsPart,
  writeOoxmlPackage,
} from '../ooxml-package.ts';
import type { CellValue } from './cell-value.ts';
import { type ExportSheet, MAIN_NS, OWN_NUMBER_FORMATS, worksheetXml, writtenFormat } from './worksheet-xml.ts';

/**
 * Everything here is optional: a missing title is written as an empty text, and `headers` is
 * matched to the sheets by position, so `headers[1]` belongs to the second sheet. A sheet without
 * an entry gets no bold rows.
 */
export interface WorkbookOptions {
  title?: string;
  created?: Date;
  /** Per sheet the rows, from 0, whose texts are bold. */
  headers?: readonly ReadonlySet<number>[];
}

export const XLSX_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

/**
 * Relationship targets of this part are read relative to its folder, so "styles.xml" there means
 * "xl/styles.xml".
 */
const WORKBOOK_PATH = 'xl/workbook.xml';
const LONGEST_NAME = 31;

/**
 * Number 164 is already taken by the euro format that `stylesXml` writes out itself, so the listed
 * codes are numbered from the next one on.
 */
const FIRST_OWN_FORMAT = 165;
const numberStyle = (id: number) =>
  `<xf numFmtId="${id}" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>`;
/**
 * Points a cell format to the third font, the red one. An `applyFont` that is already there, as in
 * the header format, is taken off before it is added again, because an attribute given twice would
 * make the XML invalid.
 */
const inRed = (style: string) =>
  style.replace(/ fontId="\d"/, ' fontId="2"').replace(/(?: applyFont="1")?\/>$/, ' applyFont="1"/>');

/**
 * The cell formats stand in the order of `XLSX_STYLE_INDEX`; those of `OWN_NUMBER_FORMATS` and those that show numbers as
 * written follow, and then all of them in red, where some numbers are.
 */
function stylesXml(writtenFormats: readonly string[], hasRed: boolean): string {
  // The order has to match the style numbers that `cellXml` works out. The 30 own formats take
  // styles 6 to 35, so the first written format is style 36, with number format 165 + 30 = 195.
  const codes = [...OWN_NUMBER_FORMATS, ...writtenFormats];
  const formats = codes.map(
    (code, index) => `<numFmt numFmtId="${FIRST_OWN_FORMAT + index}" formatCode="${escapeXml(code)}"/>`,
  );
  const styles = codes.map((_, index) => numberStyle(FIRST_OWN_FORMAT + index));
  // The first six entries must stay at the positions of `XLSX_STYLE_INDEX`: integer, date,
  // decimal, euro, percent and the bold header. Cells refer to them by position alone, so an entry
  // put in between would shift the look of the cells behind it.
  const cellFormats = [
    '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>',
    ...[14, 4, 164, 10].map(numberStyle),
    '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/>',
    ...styles,
  ];
  // The red copies begin exactly where the plain formats end, which is what `countStyles` returns.
  // Without written formats that is 36, so a red number with two decimals gets style 36 + 2 = 38.
  const all = hasRed ? [...cellFormats, ...cellFormats.map(inRed)] : cellFormats;
  const redFont = hasRed ? '<font><sz val="11"/><color rgb="FFFF0000"/><name val="Calibri"/></font>' : '';
  return `<styleSheet xmlns="${MAIN_NS}">\
<numFmts count="${1 + formats.length}"><numFmt numFmtId="164" formatCode="#,##0.00\\ &quot;€&quot;"/>${formats.join('')}</numFmts>\
<fonts count="${hasRed ? 3 : 2}"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font>${redFont}</fonts>\
<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>\
<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>\
<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>\
<cellXfs count="${all.length}">${all.join('')}</cellXfs>\
<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`;
}

const isRedCell = (cell: CellValue) => typeof cell === 'object' && 'n' in cell && cell.isRed;

/** The number formats that show numbers as they were written, each once. */
function writtenFormatsIn(sheets: readonly ExportSheet[]): string[] {
  // One list serves all sheets, as they share one styles part. A set keeps the order of first
  // appearance, and the position in it becomes the style number in `cellXml`.
  const found = new Set<string>();
  for (const cell of sheets.flatMap(({ rows }) => rows).flat()) {
    const code = typeof cell === 'object' && 'n' in cell ? writtenFormat(cell) : undefined;
    if (code) found.add(code);
  }
  return [...found];
}

/** Sheet names as Excel allows them, each only once. */
export function uniqueSheetNames(sheets: readonly Pick<ExportSheet, 'name'>[]): string[] {
  // Kept in lower case, because Excel takes "Data" and "data" for the same name; the second one
  // becomes "data 2".
  const taken = new Set<string>();
  return sheets.map((sheet, index) => {
    // Forbidden characters turn into blanks, so "a/b" becomes "a b". If nothing is left, the sheet
    // is named after its position.
    const clean =
      sheet.name
        .replace(/[[\]:*?/\\]/g, ' ')
        .trim()
        .slice(0, LONGEST_NAME) || `Tabelle ${index + 1}`;
    let name = clean;
    for (let count = 2; taken.has(name.toLowerCase()); count++) {
      // Starts from the clean name each time, so numbers don't pile up, and cuts it to make room
      // for the blank and the number: 29 characters plus " 2" are again 31, and for " 10" only 28
      // are kept.
      name = `${clean.slice(0, LONGEST_NAME - String(count).length - 1)} ${count}`;
    }
    taken.add(name.toLowerCase());
    return name;
  });
}

async function workbookParts(
  sheets: readonly ExportSheet[],
  { title = '', created, headers }: WorkbookOptions,
): Promise<PackagePart[]> {
  // These ids must agree with the relationships below: two sheets take rId1 and rId2, and the
  // styles follow as rId3.
  const entries = uniqueSheetNames(sheets).map(
    (name, index) => `<sheet name="${escapeXml(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
  );
  // Gathered over the whole workbook before any sheet is written, since both the styles and the
  // cells count on the same finished list.
  const writtenFormats = writtenFormatsIn(sheets);
  const hasRed = sheets.some(({ rows }) => rows.some((row) => row.some(isRedCell)));
  const workbook = `<workbook xmlns="${MAIN_NS}" xmlns:r="${RELATIONS_NS}"><sheets>${entries.join('')}</sheets></workbook>`;
  return [
    { path: WORKBOOK_PATH, type: 'spreadsheetml.sheet.main', content: workbook },
    relationshipsPart(WORKBOOK_PATH, [
      ...sheets.map((_, index): Relationship => [`rId${index + 1}`, 'worksheet', `worksheets/sheet${index + 1}.xml`]),
      [`rId${sheets.length + 1}`, 'styles', 'styles.xml'],
    ]),
    { path: 'xl/styles.xml', type: 'spreadsheetml.styles', content: stylesXml(writtenFormats, hasRed) },
    corePart(title, created),
    ...(await mapBreathing(sheets, (sheet, index) => ({
      path: `xl/worksheets/sheet${index + 1}.xml`,
      type: 'spreadsheetml.worksheet',
      content: worksheetXml(sheet, headers?.[index], writtenFormats),
    }))),
  ];
}

/** Fails, with the sentence to read, for tables that Excel can't hold. */
export async function writeXlsx(sheets: readonly ExportSheet[], options: WorkbookOptions = {}): Promise<Uint8Array> {
  // Checked before any XML is built; a table exactly at the limits still passes.
  if (sheets.some(({ rows }) => rows.length > ROW_LIMIT || rows.some((row) => row.length > COLUMN_LIMIT))) {
    throw new Error('Die Tabelle ist zu groß für Excel. Als CSV lässt sie sich speichern.');
  }
  // A workbook needs at least one sheet, so an empty list becomes a single empty one.
  const parts = await workbookParts(sheets.length > 0 ? sheets : [{ name: 'Tabelle 1', rows: [] }], options);
  return writeOoxmlPackage(WORKBOOK_PATH, parts);
}
