/** The reading text as a web page. */

import { escapeXml } from '../../formats/xml.ts';
import type { FlowTextBlock, FlowTextDocument } from './flow-text.ts';

const STYLE = `body { max-width: 68ch; margin: 2rem auto; padding: 0 1rem; font: 1.05rem/1.65 system-ui, sans-serif; color: #182236; }
h1, h2, h3 { line-height: 1.25; margin: 1.6em 0 0.5em; }
p { margin: 0 0 0.9em; }
p.item { padding-left: 1.2em; text-indent: -1.2em; margin-bottom: 0.4em; }`;

function blockHtml({ kind, level = 1, text }: FlowTextBlock): string {
  if (kind === 'heading') return `<h${level}>${escapeXml(text)}</h${level}>\n`;
  return `<p${kind === 'item' ? ' class="item"' : ''}>${escapeXml(text)}</p>\n`;
}

export function writeHtml({ title, lang, pages }: FlowTextDocument): string {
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
${pages.flat().map(blockHtml).join('')}</body>
</html>
`;
}
