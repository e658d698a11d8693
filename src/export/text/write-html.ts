/** The reading text as a web page. */

import { escapeXml } from '../../formats/xml.ts';
import { mapBreathing } from '../../pdf/pause.ts';
import { cellsOfRow, type FlowBlock, type FlowTable, type FlowTextDocument, withSigns } from './flow-text.ts';
import { struckPieces } from './struck-rows.ts';

/**
 * Items have no list markup. Padding and a negative indent of the same size let their first line
 * hang out to the left.
 */
const STYLE = `body { max-width: 68ch; margin: 2rem auto; padding: 0 1rem; font: 1.05rem/1.65 system-ui, sans-serif; color: #182236; }
h1, h2, h3 { line-height: 1.25; margin: 1.6em 0 0.5em; }
p { margin: 0 0 0.9em; }
p.item { padding-left: 1.2em; text-indent: -1.2em; margin-bottom: 0.4em; }
table { border-collapse: collapse; margin: 0 0 1.2em; line-height: 1.4; }
th, td { border: 1px solid #bcc4d2; padding: 0.25em 0.6em; text-align: left; vertical-align: top; }`;

const textHtml = (text: string) =>
  struckPieces(text)
    .map(({ text: piece, isStruck }) => {
      // Escaping comes first, or the tags put in for tabs and line breaks would be escaped too and
      // show up as text.
      const html = withSigns(escapeXml(piece), '&emsp;', '<br>');
      return isStruck ? `<s>${html}</s>` : html;
    })
    .join('');

function tableHtml(table: FlowTable): string {
  const lines = table.rows.map((_, index) => {
    const tag = index < table.headerRows ? 'th' : 'td';
    // Covered cells are left out, because `colspan` and `rowspan` already keep their places.
    // Writing them as well would push the rest of the row to the right.
    const cells = cellsOfRow(table, index).flatMap(({ text, rows, columns, coveredBy }) => {
      const spans = `${columns > 1 ? ` colspan="${columns}"` : ''}${rows > 1 ? ` rowspan="${rows}"` : ''}`;
      return coveredBy ? [] : `<${tag}${spans}>${textHtml(text)}</${tag}>`;
    });
    return `<tr>${cells.join('')}</tr>\n`;
  });
  return `<table>\n${lines.join('')}</table>\n`;
}

function blockHtml(block: FlowBlock): string {
  if (block.kind === 'table') return tableHtml(block);
  const { kind, level = 1, depth = 0, text } = block;
  if (kind === 'heading') return `<h${level}>${textHtml(text)}</h${level}>\n`;
  // Each depth moves an item by 1.2em, the width of its hanging indent. Rounding to one digit
  // avoids values such as 3.5999999999999996 at depth 3.
  const indent = depth > 0 ? ` style="margin-left: ${(1.2 * depth).toFixed(1)}em"` : '';
  return `<p${kind === 'item' ? ` class="item"${indent}` : ''}>${textHtml(text)}</p>\n`;
}

/**
 * Title and language come from the document and are escaped. The style sheet is a constant and
 * goes in as it is.
 */
export async function writeHtml({ title, lang, blocks }: FlowTextDocument): Promise<string> {
  const body = await mapBreathing(blocks, blockHtml);
  return `<!doctype html>
<html lang="${escapeXml(lang)}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeXml(title)}</title>
<style>
${STYLE}
</style>
</head>
<body>
${body.join('')}</body>
</html>
`;
}
