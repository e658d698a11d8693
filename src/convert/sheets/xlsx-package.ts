/** The parts of an Excel file: sheets, shared strings, number formats and cell references. */

import { ConversionError, type FlowImage, type FlowRun } from '../flow-document.ts';
import { OFFSETS, shifted } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import { drawnParagraphs } from '../package/diagram-texts.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  children,
  isNamed,
  type OfficePackage,
  openLargePackage,
  openPackage,
} from '../package/office-package.ts';
import { pictureView } from '../package/picture-view.ts';
import { isSymbolFont, withTypedSigns } from '../package/symbol-fonts.ts';
import { cellPictures } from './cell-pictures.ts';
import { marginPictures } from './margin-pictures.ts';
import { readTicks, type SheetTick } from './sheet-ticks.ts';
import { whiteLooks } from './white-cells.ts';

const NO_XLSX = 'Die Datei ist keine Excel-Tabelle (.xlsx).';
/** Number formats may colour what they show, such as negative amounts. */
const FORMAT_COLOR = /\[(?:black|blue|cyan|green|magenta|red|yellow|color ?\d+)\]/i;
const WORKBOOK = 'xl/workbook.xml';

/** Excel's own limits; what lies beyond is forged. */
export const COLUMN_LIMIT = 16_384;
export const ROW_LIMIT = 1_048_576;
const FORMAT_LENGTH_LIMIT = 255;

/** Built-in formats that show a date. */
export const DATE_FORMAT_IDS: ReadonlySet<number> = new Set([14, 15, 16, 17, 22, 27, 30, 36, 50, 57]);

/** Formats with the currency of the country. */
const ACCOUNT = '#,##0 €;-#,##0 €;"-" €;@';
const EXACT_ACCOUNT = '#,##0.00 €;-#,##0.00 €;"-" €;@';

/** Those that files needn't spell out. */
const BUILTIN_NUMBER_FORMATS: Record<number, string> = {
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  5: '#,##0 €',
  6: '#,##0 €',
  7: '#,##0.00 €',
  8: '#,##0.00 €',
  9: '0%',
  10: '0.00%',
  11: '0.00E+00',
  12: '# ?/?',
  13: '# ??/??',
  16: 'dd. mmm',
  17: 'mmm yy',
  18: 'h:mm AM/PM',
  19: 'h:mm:ss AM/PM',
  20: 'h:mm',
  21: 'h:mm:ss',
  37: '#,##0;-#,##0',
  38: '#,##0;-#,##0',
  39: '#,##0.00;-#,##0.00',
  40: '#,##0.00;-#,##0.00',
  41: ACCOUNT.replaceAll('€', ''),
  42: ACCOUNT,
  43: EXACT_ACCOUNT.replaceAll('€', ''),
  44: EXACT_ACCOUNT,
  45: 'mm:ss',
  46: '[h]:mm:ss',
  47: 'mm:ss',
  48: '##0.0E+0',
};

/** Days between the first days of the two calendars that workbooks use. */
const DAYS_TO_1904 = 1462;

/** Also what somebody drew so narrow that nothing of it shows. `size` is the name of its width or height. */
export const isHiddenLine = (element: Element, size: 'width' | 'ht') =>
  /^(1|true)$/.test(element.getAttribute('hidden') ?? '') || Number(element.getAttribute(size) ?? 1) === 0;

/**
 * A formula that nobody has calculated yet. Excel always writes a result, and only a text may be empty; programs that
 * merely write tables leave it out or empty.
 */
export const lacksResult = (cell: Element) =>
  !!child(cell, 's:f') && !child(cell, 's:v')?.textContent && cell.getAttribute('t') !== 'str';

/** "C7" is column 2. A reference without letters is column 0. */
export function columnIndexOf(reference: string): number {
  const letters = /^[A-Z]+/.exec(reference)?.[0] ?? 'A';
  let column = 0;
  for (const letter of letters.slice(0, 8)) column = column * 26 + letter.charCodeAt(0) - 64;
  return column - 1;
}

interface XlsxSheet {
  /** "" when the file gives none. */
  name: string;
  root: Element;
  /** "" when all is printed. */
  printAreas: string;
  /** What floats above its cells. */
  drawing(): { pictures: FlowImage[]; boxes: FlowRun[][]; ticks: SheetTick[] };
  marginPictures(): ReturnType<typeof marginPictures>;
}

export interface CellFormat {
  id: number;
  code: string;
}

export interface XlsxWorkbook {
  /** Without hidden ones. */
  sheets: XlsxSheet[];
  sharedString(index: number): string;
  sharedParts(index: number): FlowRun[] | undefined;
  formatOf(cell: Element): CellFormat;
  isStruck(cell: Element): boolean;
  /** The name of a font of signs; "" for every other, and where pieces of the text have fonts of their own. */
  signFontOf(cell: Element): string;
  /** Written in white on nothing but paper, as far as its own look tells. */
  isWhite(cell: Element): boolean;
  /** In place of the error that the cell holds for older programs. */
  pictureIn(cell: Element): FlowImage | undefined;
  /** What is true or false there shows as a ticked or empty box. */
  isTick(cell: Element): boolean;
  /** The sheet's looks that depend on conditions. */
  styles: Element | undefined;
  /** Whether its text breaks into lines, and so never runs over the next cell. */
  wraps(cell: Element): boolean;
  /** Added to dates, never to times. */
  dayOffset: number;
}

/** Without reading aids. */
const textsOf = (item: Element) =>
  allBelow(item, 's:t').filter((text) => !text.parentElement || !isNamed(text.parentElement, 's:rPh'));

const unescaped = (text: string) =>
  text.replace(/_x([0-9A-Fa-f]{4})_/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));

/** Above or below the line, such as the mark of a note behind a number, or in a font of signs. */
function pieceText(text: Element): string {
  const properties = text.parentElement ? child(text.parentElement, 's:rPr') : undefined;
  const font = child(properties, 's:rFont')?.getAttribute('val') ?? '';
  const offset = OFFSETS[child(properties, 's:vertAlign')?.getAttribute('val') ?? ''] ?? 0;
  return shifted(withTypedSigns(text.textContent ?? '', font), offset);
}

/** The text of a string with mixed looks. */
export const stringText = (item: Element): string => unescaped(textsOf(item).map(pieceText).join(''));

const isStrikeOn = (strike: Element | undefined) => !!strike && !/^(0|false)$/.test(strike.getAttribute('val') ?? '');

/** The pieces of a string of which some are struck out, such as an old price before the new one. */
export function struckParts(item: Element): FlowRun[] | undefined {
  if (!below(item, 's:strike')) return undefined;
  return textsOf(item).map((text) => {
    const properties = text.parentElement ? child(text.parentElement, 's:rPr') : undefined;
    const strike = isStrikeOn(child(properties, 's:strike'));
    return { text: unescaped(pieceText(text)), ...(strike && { strike }) };
  });
}

const EMU_PER_POINT = 12700;

function readDrawing(
  opened: OfficePackage,
  path: string,
  name: string,
  sheet: Element,
): ReturnType<XlsxSheet['drawing']> {
  const id = attribute(child(sheet, 's:drawing'), 'r:id');
  if (id === undefined) return { pictures: [], boxes: [], ticks: [] };
  const drawing = opened.relationships(path).get(id)?.target ?? '';
  const targets = opened.relationships(drawing);
  const root = opened.needed(drawing, `Bilder und Diagramme der Tabelle „${name}“`);
  for (const _ of allBelow(root, 'c:chart')) opened.gaps.note('Diagramm', 'in der Tabelle');
  const pictures = allBelow(root, 'xdr:pic').flatMap((element): FlowImage[] => {
    const blip = below(element, 'a:blip');
    const source = targets.get(attribute(blip, 'r:embed') ?? '');
    const picture = source && opened.picture(source.target);
    if (!blip || !picture) return [];
    const alt = below(element, 'xdr:cNvPr')?.getAttribute('descr') || undefined;
    const seen = pictureView(blip);
    const side = (seen.view?.turns ?? 0) % 2 ? 'cy' : 'cx';
    const width = Number(below(below(element, 'a:xfrm'), 'a:ext')?.getAttribute(side)) / EMU_PER_POINT;
    return [{ kind: 'image', ...picture, ...seen, alt, ...(width > 0 && { width }) }];
  });
  // What stands there for older programs only says that they can't show it.
  const { ticks, ids } = readTicks(opened, path, sheet, root);
  const boxes = allBelow(root, 'xdr:txBody').filter(
    (body) => !body.closest('*|Fallback') && !ids.has(below(body.parentElement, 'xdr:cNvPr')?.getAttribute('id') ?? ''),
  );
  return { pictures, boxes: boxes.flatMap(drawnParagraphs), ticks };
}

export function openXlsx(bytes: Uint8Array): XlsxWorkbook {
  return workbookIn(openPackage(bytes, WORKBOOK, NO_XLSX));
}

/** The same for workbooks of any size. */
export async function openLargeXlsx(bytes: Uint8Array, gaps?: Gaps): Promise<XlsxWorkbook> {
  return workbookIn(await openLargePackage(bytes, WORKBOOK, NO_XLSX, gaps));
}

function workbookIn(opened: OfficePackage): XlsxWorkbook {
  const workbook = opened.part(opened.main);
  if (!workbook || !isNamed(workbook, 's:workbook')) throw new ConversionError(NO_XLSX);
  const relationships = opened.relationships(opened.main);
  const sheets: XlsxSheet[] = [];
  const printAreas = new Map(
    allBelow(workbook, 's:definedName')
      .filter((name) => name.getAttribute('name') === '_xlnm.Print_Area')
      .map((name) => [Number(name.getAttribute('localSheetId')), name.textContent ?? '']),
  );
  for (const [index, sheet] of allBelow(workbook, 's:sheet').entries()) {
    if (/hidden$/i.test(sheet.getAttribute('state') ?? '')) {
      opened.gaps.noteHidden('Tabellenblatt');
      continue;
    }
    const path = relationships.get(attribute(sheet, 'r:id') ?? '')?.target ?? '';
    const name = sheet.getAttribute('name') ?? '';
    const root = opened.needed(path, `Tabelle „${name}“`);
    if (!root) continue;
    sheets.push({
      name,
      root,
      printAreas: printAreas.get(index) ?? '',
      drawing: () => readDrawing(opened, path, name, root),
      marginPictures: () => marginPictures(opened, path, root),
    });
    const comments = [...opened.relationships(path).values()].find(({ target }) => /\/comments?\d*\.xml$/.test(target));
    opened.gaps.noteAside('Kommentar', allBelow(opened.part(comments?.target ?? ''), 's:comment').length);
  }
  const strings = allBelow(opened.part(opened.besideMain('sharedStrings')), 's:si');
  const texts: string[] = [];
  const styles = opened.part(opened.besideMain('styles'));
  // The looks of rules have numbers of their own, which may be those of other formats.
  const isOfRule = ({ parentElement }: Element) => !!parentElement && isNamed(parentElement, 's:dxf');
  const ownFormats = allBelow(styles, 's:numFmt').filter((format) => !isOfRule(format));
  const codes = new Map(
    ownFormats.map((format) => [
      Number(format.getAttribute('numFmtId')),
      (format.getAttribute('formatCode') ?? '').slice(0, FORMAT_LENGTH_LIMIT),
    ]),
  );
  const cellStyles = children(below(styles, 's:cellXfs'), 's:xf');
  const wrapping = cellStyles.map((format) =>
    /^(1|true)$/.test(child(format, 's:alignment')?.getAttribute('wrapText') ?? ''),
  );
  const fonts = children(below(styles, 's:fonts'), 's:font');
  const cellFonts = cellStyles.map((format) => fonts[Number(format.getAttribute('fontId') ?? 0)]);
  const struck = cellFonts.map((font) => isStrikeOn(child(font, 's:strike')));
  const fontNames = cellFonts.map((font) => child(font, 's:name')?.getAttribute('val') ?? '');
  const formats = cellStyles.map((format): CellFormat => {
    const id = Number(format.getAttribute('numFmtId') ?? 0);
    return { id, code: codes.get(id) ?? BUILTIN_NUMBER_FORMATS[id] ?? '' };
  });
  const ticks = cellStyles.map((format) => format.getElementsByTagNameNS('*', 'xfComplement').length > 0);
  const white = whiteLooks(styles);
  const hasOwnLooks = (cell: Element) => {
    const shared = cell.getAttribute('t') === 's' ? strings[Number(child(cell, 's:v')?.textContent)] : cell;
    return !!below(shared, 's:rPr');
  };
  const from1904 = /^(1|true)$/.test(child(workbook, 's:workbookPr')?.getAttribute('date1904') ?? '');
  return {
    sheets,
    styles,
    sharedString(index) {
      const item = strings[index];
      if (!item) {
        opened.gaps.note('Texte in Zellen');
        return '';
      }
      texts[index] ??= stringText(item);
      return texts[index];
    },
    sharedParts: (index) => strings[index] && struckParts(strings[index]),
    formatOf: (cell) => formats[Number(cell.getAttribute('s') ?? 0)] ?? { id: 0, code: '' },
    isStruck: (cell) => struck[Number(cell.getAttribute('s') ?? 0)] ?? false,
    signFontOf(cell) {
      const name = fontNames[Number(cell.getAttribute('s') ?? 0)] ?? '';
      return isSymbolFont(name) && !hasOwnLooks(cell) ? name : '';
    },
    isWhite(cell) {
      const look = Number(cell.getAttribute('s') ?? 0);
      if (!white[look] || FORMAT_COLOR.test(formats[look]?.code ?? '')) return false;
      return !hasOwnLooks(cell);
    },
    pictureIn: cellPictures(opened),
    isTick: (cell) => ticks[Number(cell.getAttribute('s') ?? 0)] ?? false,
    wraps: (cell) => wrapping[Number(cell.getAttribute('s') ?? 0)] ?? false,
    dayOffset: from1904 ? DAYS_TO_1904 : 0,
  };
}
