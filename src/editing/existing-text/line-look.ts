/** How lines of existing text look now: what an editor box shows at first. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import { colorToRgb, type TextRun } from '../../pdf/content/text-runs.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { RichRun } from '../rich-text/rich-runs.ts';
import { encodeInRun, measureInRun } from './run-text-block.ts';
import { offsetAlongLine, runsOnLine, seenSize } from './run-tools.ts';

/** The lines of a page (0-based) as styled runs; together they give the lines' texts, joined by the separator. */
export function richRunsOfLines(
  document: PDFDocument,
  pageIndex: number,
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
  separator = ' ',
): RichRun[] {
  return lookOfLines(readPageRuns(document, document.getPage(pageIndex)), lines, items, separator);
}

export function lookOfLines(
  page: PageRuns,
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
  separator = ' ',
): RichRun[] {
  const runs: RichRun[] = [];
  lines.forEach((line, lineIndex) => {
    if (lineIndex > 0) runs.push({ text: separator });
    let position = 0;
    for (const index of line.items) {
      const item = items[index];
      const found = item?.str ? line.text.indexOf(item.str, position) : -1;
      if (found < 0) continue;
      const skipped = line.text.slice(position, found);
      const previous = runs.at(-1);
      if (skipped && previous) previous.text += skipped;
      else if (skipped) runs.push({ text: skipped });
      runs.push({ text: item.str, ...itemLook(page, item, line) });
      position = found + item.str.length;
    }
    if (position < line.text.length) runs.push({ text: line.text.slice(position) });
  });
  return runs;
}

/** Shares of the text size. */
const STRETCHED_BLANK = 0.06;
const SAME_EDGE = 0.15;

/** Whether the blanks of the lines were stretched so that they end at one edge; `run` is what the text begins with. */
export function isJustified(lines: readonly TextLine[], run: TextRun): boolean {
  const full = lines.length > 1 ? lines.slice(0, -1) : lines;
  const ends = full.map((line) => offsetAlongLine(line, lines[0]) + line.width);
  const { size } = lines[0];
  const edge = Math.max(...ends);
  // Lines that end in a footnote mark end a little earlier.
  const atEdge = ends.filter((end) => edge - end < SAME_EDGE * size);
  if (atEdge.length < 0.6 * full.length) return false;
  const plain = { ...run, charSpacing: 0, wordSpacing: 0 };
  const stretched = full.filter(({ text, width }) => {
    const shown = encodeInRun(plain, text);
    const blanks = text.split(' ').length - 1;
    return shown && width - measureInRun(plain, shown) > STRETCHED_BLANK * size * blanks && blanks > 0;
  });
  return stretched.length > full.length / 2;
}

function itemLook(page: PageRuns, item: PageTextItem, { dir }: TextLine): Omit<RichRun, 'text'> {
  const [, , c, d, x, y] = item.transform;
  const size = Math.hypot(c, d) || item.height;
  const part = runsOnLine(page, { text: item.str, origin: [x, y], dir, width: item.width, size }).find(
    ({ origin }) => Math.abs(origin[0] - x) < 0.8 && Math.abs(origin[1] - y) < 0.8,
  );
  if (!part) return {};
  const { run } = part;
  const rounded = Math.round(seenSize(run, size) * 2) / 2;
  return {
    bold: run.info?.bold ?? false,
    italic: run.info?.italic ?? false,
    ...(rounded && { size: rounded }),
    color: colorToRgb(run.fill),
  };
}
