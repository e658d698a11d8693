/** What a spreadsheet prints above and below its cells: letterheads and bank details of invoices written in it. */

import type { FlowBlock } from '../flow-document.ts';
import { normalizeRuns } from '../flow-runs.ts';
import { marginBlocks } from '../texts/page-margins.ts';

export interface SheetMargins {
  above: FlowBlock[];
  below: FlowBlock[];
}

/** Left, middle and right part, each with any number of lines. */
export function marginParagraphs(parts: readonly string[]): FlowBlock[] {
  const lines = parts.flatMap((part) => part.split('\n')).filter((line) => /[\p{L}\d]/u.test(line));
  const paragraphs = lines.map((text): FlowBlock => ({ kind: 'paragraph', runs: normalizeRuns([{ text }]) }));
  return marginBlocks(paragraphs);
}

/** Fonts, sizes and colours; numbers of pages, dates and names of files; the beginning of a part. "&&" is a plain sign. */
const CODES = /&(?:"[^"]*"|K[0-9A-F]{6}|K\d\d[+-]\d{3}|\d+|([LCR])|(&)|[A-Z])/gi;

/** Excel writes "&L&8Muster AG&RSeite &P". */
export function excelMargin(code: string): FlowBlock[] {
  const text = code.replace(CODES, (_, side, plain) => (side ? '\u0000' : (plain ?? '')));
  return marginParagraphs(text.split('\u0000'));
}
