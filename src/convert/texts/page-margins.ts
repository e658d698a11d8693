/**
 * What a file prints at the top and foot of its first page: letterheads, bank details, names of authors. It stands before
 * and after the text. What only later pages say there has no place, since the pages here are others; it is named.
 */

import { blockLines } from '../flow-blocks.ts';
import type { FlowBlock, FlowRun } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';

/** What is left of "Seite 2 von 7" without its numbers. */
const ONLY_PAGE_NUMBER = /^[\s\-–|/,]*(?:(?:seite|page|s\.|p\.)[\s\-–|/]*)?(?:(?:von|of)[\s\-–|/]*)?$/i;

function isWorthKeeping(block: FlowBlock): boolean {
  if (block.kind === 'table') return block.rows.flat().some(({ runs }) => !ONLY_PAGE_NUMBER.test(joinRunText(runs)));
  if (block.kind === 'heading' || block.kind === 'paragraph') return !ONLY_PAGE_NUMBER.test(joinRunText(block.runs));
  return block.kind === 'list' || block.kind === 'image';
}

/** The same behind other text, such as a company's bank details. */
const PAGE_NUMBER_AT_END = /(?:[\s\-–|/,·]*\b(?:seite|page)\s*(?:von|of|\/)|\s*[–|·]\s*(?:seite|page))\s*$/i;

function withoutPageNumber(runs: readonly FlowRun[]): FlowRun[] {
  const text = joinRunText(runs).replace(PAGE_NUMBER_AT_END, '');
  let left = text.length;
  return runs.flatMap((run) => {
    const kept = run.text.slice(0, left);
    left -= kept.length;
    return kept ? [{ ...run, text: kept }] : [];
  });
}

/** Large type in a letterhead opens no chapter. */
export function marginBlocks(blocks: readonly FlowBlock[]): FlowBlock[] {
  return blocks.filter(isWorthKeeping).map((block) => {
    if (block.kind === 'heading') return { kind: 'paragraph', runs: withoutPageNumber(block.runs) };
    return block.kind === 'paragraph' ? { ...block, runs: withoutPageNumber(block.runs) } : block;
  });
}

/** More letters than a page holds. */
const LONG_TEXT = 5000;

/** `pages` is what the file says of itself; programs that fill in templates leave the template's own count. */
export const isOnePage = (pages: string | null | undefined, text: Element | undefined): boolean =>
  pages === '1' && (text?.textContent?.length ?? 0) < LONG_TEXT;

const textsOf = (blocks: readonly FlowBlock[]) =>
  blocks
    .filter(({ kind }) => kind !== 'image')
    .flatMap(blockLines)
    .map((runs) => joinRunText(runs).trim())
    .filter(Boolean);

const LONGEST_TEXT = 60;

/** `shown` stands in the PDF, `later` at the top or foot of later pages. */
export function noteLaterMargins(gaps: Gaps, shown: readonly FlowBlock[], later: readonly FlowBlock[]): void {
  const known = new Set(textsOf(shown));
  const text = textsOf(later).find((one) => !known.has(one));
  if (!text) return;
  const start = text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT).trimEnd()} …` : text;
  gaps.note('Kopf- oder Fußzeile der Folgeseiten', `„${start}“`);
}
