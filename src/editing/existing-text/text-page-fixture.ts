/** Pages written by hand for tests of text edits, in fonts whose letters are all half their size wide. */

import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { fillOperator } from '../../pdf/content/text-runs.ts';
import { runsText } from '../rich-text/rich-runs.ts';
import { replaceParagraphText } from './edit-engine.ts';
import { richRunsOfLines } from './line-look.ts';
import { readParagraph } from './reading/old-paragraph.ts';
import type { LineAnchor } from './run-tools.ts';
import type { ParagraphLayout } from './setting/paragraph-layout.ts';

/** 600 × 800 points, with the font `F1` and its bold sister `F2`. */
export async function pageWith(content: string, fontEntries: Record<string, unknown> = {}): Promise<PDFDocument> {
  const document = await PDFDocument.create();
  const page = document.addPage([600, 800]);
  const { context } = document;
  // Widths count in thousandths of the size, so at 12 points each of the 256 codes is 6 points
  // wide. The sums with 6 below rest on this.
  const font = { Type: 'Font', Subtype: 'TrueType', FirstChar: 0, Widths: Array(256).fill(500) };
  // `fontEntries` change F1 alone and may replace its BaseFont too; F2 stays as it is.
  const fonts = { F1: { ...font, BaseFont: 'Some', ...fontEntries }, F2: { ...font, BaseFont: 'Some-Bold' } };
  page.node.set(PDFName.Resources, context.obj({ Font: fonts, ExtGState: { Clear: { ca: 0 } } } as never));
  page.node.set(PDFName.Contents, context.register(context.stream(content)));
  return document;
}

/**
 * The default width holds for 12 points only: "Alt" gets 3 × 6 = 18. With another `size`, pass the
 * width as well, as it isn't derived from it.
 */
export const line = (text: string, x: number, y: number, width = text.length * 6, size = 12): LineAnchor => ({
  text,
  origin: [x, y],
  dir: [1, 0],
  width,
  size,
});

/** Lines 14 points apart from (80, 700), as content and as the reader sees them. With `edge` they are justified. */
export function block(texts: readonly string[], edge?: number): { content: string; lines: LineAnchor[] } {
  // The last line keeps its natural width, as in justified text; the others reach from 80 to
  // `edge`.
  const lines = texts.map((text, index) =>
    line(text, 80, 700 - 14 * index, edge && index < texts.length - 1 ? edge - 80 : undefined),
  );
  const shown = lines.map(({ text, origin, width }) => {
    // Spreads what is left of the width over the spaces: "ab cd ef" takes 48 points, so with an
    // edge of 188 the other 60 make 30 for each of its two spaces. A single word at its natural
    // width gives 0 / 0, which `|| 0` turns from NaN into 0.
    const spacing = (width - 6 * text.length) / (text.split(' ').length - 1) || 0;
    // Tm places each line by itself, whatever the one before it drew. Tw stays in force until set
    // again, so a line without extra room has to write its 0.
    return `1 0 0 1 ${origin.join(' ')} Tm ${spacing} Tw (${text}) Tj`;
  });
  // The rendering engine reports no soft hyphen.
  const seen = lines.map((anchor) =>
    anchor.text.endsWith('\u00ad') ? { ...anchor, text: anchor.text.slice(0, -1), width: anchor.width - 6 } : anchor,
  );
  // The content keeps a soft hyphen at a line's end, while the anchors lack it and are 6 points
  // narrower.
  return { content: `BT /F1 12 Tf ${shown.join(' ')} ET`, lines: seen };
}

export const contentOf = (document: PDFDocument) => decodeLatin1(readPageContent(document, document.getPage(0)));

/**
 * Joins glyphs into words by position: a glyph belongs to the last word if it starts where that
 * one ends, on the same baseline. A joined word keeps the font and fill of its first glyph.
 */
export async function drawnWords(document: PDFDocument) {
  // Fonts and other objects embedded but not yet written have to be in the document before its
  // runs are read.
  await document.flush();
  const words: { text: string; x: number; y: number; end: number; font?: string; fill: string }[] = [];
  for (const { text = '?', matrix, width, run } of pageGlyphs(readPageRuns(document, document.getPage(0)))) {
    const [, , , , x, y] = matrix;
    const last = words.at(-1);
    // Skipping the space is what parts the words: in "ab cd" from 100, "b" ends at 112 but "c"
    // starts at 118.
    if (text === ' ') continue;
    if (last && Math.abs(last.y - y) + Math.abs(last.end - x) < 0.01)
      Object.assign(last, { text: last.text + text, end: x + width });
    else words.push({ text, x, y, end: x + width, font: run.info?.baseFont, fill: fillOperator(run) });
  }
  return words;
}

/** Every word with the place where it starts, in content order. */
export async function wordsOf(document: PDFDocument): Promise<string[]> {
  return (await drawnWords(document)).map(({ text, x, y }) => `${text} ${Math.round(x)},${Math.round(y)}`);
}

/**
 * Rows come in the order in which the content first draws on them, not from top to bottom. Words
 * on one rounded baseline are joined by a single space, however far apart they are.
 */
export async function linesOf(document: PDFDocument): Promise<string[]> {
  const rows = new Map<number, string[]>();
  for (const { text, y } of await drawnWords(document))
    rows.set(Math.round(y), [...(rows.get(Math.round(y)) ?? []), text]);
  return [...rows.values()].map((words) => words.join(' '));
}

/** What the editor shows for the lines. */
export function shownRuns(document: PDFDocument, lines: readonly LineAnchor[]) {
  const page = document.getPage(0);
  return richRunsOfLines(readParagraph(page, readPageRuns(document, page), lines));
}

/** Types over a piece of what the editor shows, and applies. */
export function typeOver(
  document: PDFDocument,
  lines: readonly LineAnchor[],
  old: string,
  typed: string,
  layout: ParagraphLayout = {},
) {
  // Looks in each run by itself and replaces the first match there, so `old` must not reach across
  // two runs, and a run without it stays as it is.
  const runs = shownRuns(document, lines).map((run) => ({ ...run, text: run.text.replace(old, typed) }));
  // The plain text is made from the same changed runs, so the two agree. `layout` comes last and
  // can overrule `wrap`, which is on for more than one line.
  return replaceParagraphText(document, 0, lines, runsText(runs), {}, { wrap: lines.length > 1, ...layout }, runs);
}
