/** Writes Excel workbooks. */

import { COLUMN_LIMIT, ROW_LIMIT } from '../../convert/sheets/xlsx-package.ts';
import { escapeXml, XML_DECLARATION } from '../../formats/xml.ts';
import { writeZip } from '../../formats/zip.ts';
import { type ExportSheet, worksheetXml } from './worksheet-xml.ts';

export interface WorkbookOptions {
  title?: string;
  created?: Date;
  /** Per sheet the rows, from 0, whose texts are bold. */
  headers?: readonly ReadonlySet<number>[];
}

const MAIN_NS = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const RELATIONS_NS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const PACKAGE_NS = 'http://schemas.openxmlformats.org/package/2006';
const SHEET_TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
const LONGEST_NAME = 31;

/** The cell formats stand in the order of `XLSX_STYLE_INDEX`. */
const XLSX_STYLES_XML = `<styleSheet xmlns="${MAIN_NS}">\
<numFmts count="1"><numFmt numFmtId="164" formatCode="#,##0.00\\ &quot;€&quot;"/></numFmts>\
<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts>\
<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>\
<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>\
<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>\
<cellXfs count="6"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>\
${[14, 4, 164, 10].map((id) => `<xf numFmtId="${id}" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>`).join('')}\
<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/></cellXfs>\
<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`;

/** Sheet names as Excel allows them, each only once. */
export function uniqueSheetNames(sheets: readonly Pick<ExportSheet, 'name'>[]): string[] {
  const taken = new Set<string>();
  return sheets.map((sheet, index) => {
    const clean =
      sheet.name
        .replace(/[[\]:*?/\\]/g, ' ')
        .trim()
        .slice(0, LONGEST_NAME) || `Tabelle ${index + 1}`;
    let name = clean;
    for (let count = 2; taken.has(name.toLowerCase()); count++) {
      name = `${clean.slice(0, LONGEST_NAME - String(count).length - 1)} ${count}`;
    }
    taken.add(name.toLowerCase());
    return name;
  });
}

const relationships = (entries: string[]) =>
  `<Relationships xmlns="${PACKAGE_NS}/relationships">${entries.join('')}</Relationships>`;
const relationship = (id: number, type: string, target: string) =>
  `<Relationship Id="rId${id}" Type="${type}" Target="${target}"/>`;
const override = (path: string, type: string) => `<Override PartName="${path}" ContentType="${type}+xml"/>`;

function workbookParts(sheets: readonly ExportSheet[], { title = '', created, headers }: WorkbookOptions) {
  const names = uniqueSheetNames(sheets);
  const numbers = sheets.map((_, index) => index + 1);
  const moment = (created ?? new Date()).toISOString().replace(/\.\d+/, '');
  const parts: [path: string, xml: string][] = [
    [
      '[Content_Types].xml',
      `<Types xmlns="${PACKAGE_NS}/content-types">\
<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>\
<Default Extension="xml" ContentType="application/xml"/>\
${override('/xl/workbook.xml', `${SHEET_TYPES}.sheet.main`)}${override('/xl/styles.xml', `${SHEET_TYPES}.styles`)}\
${numbers.map((n) => override(`/xl/worksheets/sheet${n}.xml`, `${SHEET_TYPES}.worksheet`)).join('')}\
${override('/docProps/core.xml', 'application/vnd.openxmlformats-package.core-properties')}</Types>`,
    ],
    [
      '_rels/.rels',
      relationships([
        relationship(1, `${RELATIONS_NS}/officeDocument`, 'xl/workbook.xml'),
        relationship(2, `${PACKAGE_NS}/relationships/metadata/core-properties`, 'docProps/core.xml'),
      ]),
    ],
    [
      'xl/workbook.xml',
      `<workbook xmlns="${MAIN_NS}" xmlns:r="${RELATIONS_NS}"><sheets>\
${names.map((name, i) => `<sheet name="${escapeXml(name)}" sheetId="${i + 1}" r:id="rId${i + 1}"/>`).join('')}\
</sheets></workbook>`,
    ],
    [
      'xl/_rels/workbook.xml.rels',
      relationships([
        ...numbers.map((n) => relationship(n, `${RELATIONS_NS}/worksheet`, `worksheets/sheet${n}.xml`)),
        relationship(sheets.length + 1, `${RELATIONS_NS}/styles`, 'styles.xml'),
      ]),
    ],
    ['xl/styles.xml', XLSX_STYLES_XML],
    [
      'docProps/core.xml',
      `<cp:coreProperties xmlns:cp="${PACKAGE_NS}/metadata/core-properties" \
xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:dcterms="http://purl.org/dc/terms/" \
xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"><dc:title>${escapeXml(title)}</dc:title>\
<dcterms:created xsi:type="dcterms:W3CDTF">${moment}</dcterms:created></cp:coreProperties>`,
    ],
  ];
  for (const [index, sheet] of sheets.entries()) {
    parts.push([`xl/worksheets/sheet${index + 1}.xml`, worksheetXml(sheet, headers?.[index])]);
  }
  return parts;
}

/** Fails, with the sentence to read, for tables that Excel can't hold. */
export function writeXlsx(sheets: readonly ExportSheet[], options: WorkbookOptions = {}): Uint8Array {
  if (sheets.some(({ rows }) => rows.length > ROW_LIMIT || rows.some((row) => row.length > COLUMN_LIMIT))) {
    throw new Error('Die Tabelle ist zu groß für Excel. Als CSV lässt sie sich speichern.');
  }
  const parts = workbookParts(sheets.length > 0 ? sheets : [{ name: 'Tabelle 1', rows: [] }], options);
  return writeZip(parts.map(([name, xml]) => ({ name, bytes: XML_DECLARATION + xml })));
}
