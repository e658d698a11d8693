/** The reading text as an OpenDocument text. */

import { escapeXml } from '../../formats/xml.ts';
import { writeLargeZip } from '../../formats/zip.ts';
import { mapBreathing } from '../../pdf/pause.ts';
import {
  cellsOfRow,
  type FlowBlock,
  type FlowPage,
  type FlowTable,
  type FlowTextDocument,
  flowPageFor,
  HEADING_SIZES,
  TEXT_SIZE,
  tableMeasures,
  withSigns,
} from './flow-text.ts';
import { struckPieces } from './struck-rows.ts';

/**
 * Stands both in the `mimetype` entry and in the manifest's entry for the whole package, which
 * have to agree.
 */
export const ODT_TYPE = 'application/vnd.oasis.opendocument.text';

const DECLARATION = '<?xml version="1.0" encoding="UTF-8"?>\n';
const ODF = 'urn:oasis:names:tc:opendocument:xmlns';
/**
 * Shared by the roots of the content, styles and meta parts, so each declares all prefixes, even
 * those it doesn't use.
 */
const ROOT_ATTRIBUTES = `xmlns:office="${ODF}:office:1.0" xmlns:style="${ODF}:style:1.0" xmlns:text="${ODF}:text:1.0" \
xmlns:table="${ODF}:table:1.0" \
xmlns:fo="${ODF}:xsl-fo-compatible:1.0" xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:meta="${ODF}:meta:1.0" \
office:version="1.3"`;

/**
 * Escapes before the elements for tabs and line breaks are put in, as these must stay markup. The
 * style for struck pieces is defined in `stylesXml`.
 */
const textXml = (text: string) =>
  struckPieces(text)
    .map(({ text: piece, isStruck }) => {
      const xml = withSigns(escapeXml(piece), '<text:tab/>', '<text:line-break/>');
      return isStruck ? `<text:span text:style-name="Durchgestrichen">${xml}</text:span>` : xml;
    })
    .join('');

/**
 * Only refers to styles by name. `tableStylesXml` defines those for columns, sizes and cells from
 * the same measures, so the names must be built alike in both places.
 */
function tableXml(table: FlowTable, name: string, page: FlowPage): string {
  const { shares, size } = tableMeasures(table, page);
  // The share is part of the name, so columns of the same share use one style, also across tables.
  const columns = shares.map((share) => `<table:table-column table:style-name="Spalte${share}"/>`);
  const rows = table.rows.map((_, index) => {
    const style = index < table.headerRows ? 'Table_20_Heading' : 'Table_20_Contents';
    const sized = (xml: string) =>
      size < TEXT_SIZE ? `<text:span text:style-name="Text${size}">${xml}</text:span>` : xml;
    const cells = cellsOfRow(table, index).map((cell) => {
      // OpenDocument wants an element in each covered place, unlike HTML; without it, later cells
      // of the row would move to the left.
      if (cell.coveredBy) return '<table:covered-table-cell/>';
      const spans = `table:number-columns-spanned="${cell.columns}" table:number-rows-spanned="${cell.rows}"`;
      return `<table:table-cell table:style-name="Zelle" office:value-type="string" ${spans}>\
<text:p text:style-name="${style}">${sized(textXml(cell.text))}</text:p></table:table-cell>`;
    });
    return `<table:table-row>${cells.join('')}</table:table-row>`;
  });
  // Header rows get a wrapper of their own, which lets them repeat on further pages. With no
  // header rows the string is empty and the wrapper is left out.
  const header = rows.slice(0, table.headerRows).join('');
  return `<table:table table:name="${name}">${columns.join('')}\
${header && `<table:table-header-rows>${header}</table:table-header-rows>`}${rows.slice(table.headerRows).join('')}</table:table>\
<text:p text:style-name="Table_20_Contents"/>`;
}

/**
 * The index counts all blocks, not just tables: a table that is the third block is called
 * "Tabelle3". Names are unique but may have gaps.
 */
function blockXml(block: FlowBlock, index: number, page: FlowPage): string {
  if (block.kind === 'table') return tableXml(block, `Tabelle${index + 1}`, page);
  const { kind, level = 1, depth = 0, text } = block;
  if (kind === 'heading') {
    return `<text:h text:style-name="Heading_20_${level}" text:outline-level="${level}">${textXml(text)}</text:h>`;
  }
  // Items at depth 0 use the common style; deeper ones use those from `itemStylesXml`, which are
  // made only for depths that occur.
  const item = depth > 0 ? `Punkt${depth}` : 'List_20_Item';
  return `<text:p text:style-name="${kind === 'item' ? item : 'Text_20_body'}">${textXml(text)}</text:p>`;
}

/** LibreOffice takes every width below 23 for 23, and all columns come out alike. */
const WIDTH_UNITS = 10;

/** Widths of columns and borders of cells only exist as styles. */
function tableStylesXml(blocks: readonly FlowBlock[], page: FlowPage): string {
  const tables = blocks.filter((block) => block.kind === 'table');
  if (tables.length === 0) return '';
  // Must be measured with the same page as in `tableXml`, or the cells would refer to styles that
  // don't exist.
  const measures = tables.map((table) => tableMeasures(table, page));
  const sizes = [...new Set(measures.map(({ size }) => size))].map(
    (size) => `<style:style style:name="Text${size}" style:family="text">\
<style:text-properties fo:font-size="${size}pt"/></style:style>`,
  );
  // Each share gets one style, however many columns have it, as names of styles must be unique.
  // Widths are relative: shares of 250 and 750 become "2500*" and "7500*", still one to three.
  const columns = [...new Set(measures.flatMap(({ shares }) => shares))].map(
    (share) => `<style:style style:name="Spalte${share}" style:family="table-column">\
<style:table-column-properties style:rel-column-width="${WIDTH_UNITS * share}*"/></style:style>`,
  );
  return `${[...columns, ...sizes].join('')}<style:style style:name="Zelle" style:family="table-cell">\
<style:table-cell-properties fo:padding="0.1cm" fo:border="0.5pt solid #bcc4d2"/></style:style>`;
}

/** Of items that lie in others. */
function itemStylesXml(blocks: readonly FlowBlock[]): string {
  // Tables, blocks without a depth and those at depth 0 all end in an empty array, which `flatMap`
  // drops. The set keeps each depth once. Depth 1 then gets a margin of 1.2cm with its first line
  // drawn back to 0.6cm, and depth 2 a margin of 1.8cm.
  const depths = new Set(blocks.flatMap((block) => (block.kind !== 'table' && block.depth) || []));
  const styles = Array.from(
    depths,
    (
      depth,
    ) => `<style:style style:name="Punkt${depth}" style:family="paragraph" style:parent-style-name="List_20_Item">\
<style:paragraph-properties fo:margin-left="${(0.6 * (depth + 1)).toFixed(1)}cm" fo:text-indent="-0.6cm"/></style:style>`,
  );
  return styles.join('');
}

/**
 * Names of styles can't hold blanks, so "Table Contents" is stored as "Table_20_Contents", the
 * form the blocks refer to, and shown by its display name. `attributes` has to begin with a blank,
 * since it directly follows a closing quote.
 */
function styleXml(name: string, paragraph: string, attributes = '', text = ''): string {
  return `<style:style style:name="${name.replaceAll(' ', '_20_')}" style:display-name="${name}" style:family="paragraph" \
style:parent-style-name="Standard"${attributes}><style:paragraph-properties ${paragraph}/>${text}</style:style>`;
}

/**
 * Replaces the master page "Standard" with one that uses the landscape layout. These sections must
 * follow `office:styles`, so `stylesXml` puts them at its end.
 */
const LANDSCAPE = `<office:automatic-styles><style:page-layout style:name="Quer"><style:page-layout-properties \
fo:page-width="29.7cm" fo:page-height="21cm" style:print-orientation="landscape" fo:margin="2.5cm"/></style:page-layout>\
</office:automatic-styles><office:master-styles><style:master-page style:name="Standard" style:page-layout-name="Quer"/>\
</office:master-styles>`;

function stylesXml(lang: string, { isLandscape }: FlowPage): string {
  // "de-AT" gives the language "de" and the country "AT". In "zh-Hant-TW" the script is passed
  // over and "TW" is found, while "sr-Latn" gets no country at all.
  const [language, ...rest] = lang.split('-');
  // An empty country isn't allowed, and neither is a script or variant in its place.
  const country = rest.find((part) => /^[a-z]{2}$/i.test(part));
  // Level 1 is the first of the sizes. The outline level is what makes these headings count in the
  // navigator and in tables of contents.
  const headings = HEADING_SIZES.map((size, index) =>
    styleXml(
      `Heading ${index + 1}`,
      `fo:margin-top="${index === 0 ? 0.6 : 0.4}cm" fo:margin-bottom="0.2cm" fo:keep-with-next="always"`,
      ` style:next-style-name="Text_20_body" style:default-outline-level="${index + 1}"`,
      `<style:text-properties fo:font-weight="bold" fo:font-size="${size}pt"/>`,
    ),
  );
  // Without the distance, the text behind a tab sticks to that before it.
  return `<office:styles><style:default-style style:family="paragraph">\
<style:paragraph-properties style:tab-stop-distance="1.25cm"/>\
<style:text-properties style:font-name="Arial" fo:font-family="Arial" fo:font-size="${TEXT_SIZE}pt" \
fo:language="${escapeXml(language)}"${country ? ` fo:country="${country}"` : ''}/></style:default-style>\
<style:style style:name="Standard" style:family="paragraph"/>\
<style:style style:name="Durchgestrichen" style:family="text">\
<style:text-properties style:text-line-through-style="solid" style:text-line-through-type="single"/></style:style>\
${styleXml('Text body', 'fo:margin-bottom="0.25cm" fo:line-height="130%"')}\
${styleXml('List Item', 'fo:margin-left="0.6cm" fo:text-indent="-0.6cm" fo:margin-bottom="0.12cm"')}\
${styleXml('Table Contents', 'fo:margin-bottom="0cm"')}\
${styleXml('Table Heading', 'fo:margin-bottom="0cm"', '', '<style:text-properties fo:font-weight="bold"/>')}\
${headings.join('')}</office:styles>${isLandscape ? LANDSCAPE : ''}`;
}

export async function writeOdt({ title, lang, blocks }: FlowTextDocument): Promise<Uint8Array> {
  const page = flowPageFor(blocks);
  const body = await mapBreathing(blocks, (block, index) => blockXml(block, index, page));
  // Stays empty for a text without tables or nested items, and then the element around it is left
  // out below.
  const ownStyles = itemStylesXml(blocks) + tableStylesXml(blocks, page);
  // Each key serves twice: "content" names the file content.xml and its root
  // `office:document-content`. The automatic styles have to come before the body.
  const parts = Object.entries({
    content: `${ownStyles && `<office:automatic-styles>${ownStyles}</office:automatic-styles>`}<office:body><office:text>${body.join('')}</office:text></office:body>`,
    styles: stylesXml(lang, page),
    meta: `<office:meta><dc:title>${escapeXml(title)}</dc:title><dc:language>${escapeXml(lang)}</dc:language>\
<meta:generator>Parvela</meta:generator></office:meta>`,
  }).map(([kind, xml]) => ({
    name: `${kind}.xml`,
    bytes: `${DECLARATION}<office:document-${kind} ${ROOT_ATTRIBUTES}>${xml}</office:document-${kind}>`,
  }));
  const entry = (path: string, type: string) =>
    `<manifest:file-entry manifest:full-path="${path}" manifest:media-type="${type}"/>`;
  // Lists the package itself as "/" and then each part; the `mimetype` entry and the manifest
  // don't list themselves.
  const manifest = `${DECLARATION}<manifest:manifest xmlns:manifest="${ODF}:manifest:1.0" manifest:version="1.3">\
${entry('/', ODT_TYPE)}${parts.map(({ name }) => entry(name, 'text/xml')).join('')}</manifest:manifest>`;
  // The format asks for `mimetype` as the first entry, so that programs can tell the type from the
  // first bytes of the file. The order of this array matters.
  return writeLargeZip([
    { name: 'mimetype', bytes: ODT_TYPE },
    { name: 'META-INF/manifest.xml', bytes: manifest },
    ...parts,
  ]);
}
