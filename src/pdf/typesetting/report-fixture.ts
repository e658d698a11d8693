/** For tests: reads back what a report shows, without the rendering engine. Knows Latin letters only. */

import { readPageRuns } from '../content/page-runs.ts';
import { shownOperand, walkShownCodes } from '../content/text-runs.ts';
import { loadPdf } from '../document.ts';
import type { FontInfo } from '../fonts/font-info.ts';

const LETTERS = [...Array.from({ length: 224 }, (_, index) => String.fromCharCode(32 + index)), ...'„“…–€'];

function lettersByCode(font: FontInfo | null): Map<number, string> {
  const letters = new Map<number, string>();
  for (const letter of LETTERS.toReversed()) {
    const code = font?.encode(letter);
    if (code) letters.set(code[0] * 256 + code[1], letter);
  }
  return letters;
}

/** Page by page, in the order they were drawn. */
export async function readReportLines(bytes: Uint8Array) {
  const doc = await loadPdf(bytes);
  return doc.getPages().map((page) => {
    const { ops, runs } = readPageRuns(doc, page);
    return runs.map((run) => {
      const letters = lettersByCode(run.info);
      let text = '';
      walkShownCodes(shownOperand(ops[run.index]), run, (_start, _width, _advance, code) => {
        text += letters.get(code) ?? '?';
      });
      return { text: text.trim(), x: run.origin[0], y: run.origin[1], right: run.end[0], color: run.fill.values };
    });
  });
}
