/**
 * What a file prints at the top and foot of its first page: letterheads, bank details, names of authors. It stands before
 * and after the text. What later pages repeat or add there isn't read, since the pages here are others.
 */

import type { FlowBlock, FlowRun } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';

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
