/**
 * What a file prints at the top and foot of its first page: letterheads, bank details, names of authors. It stands before
 * and after the text. What later pages repeat or add there isn't read, since the pages here are others.
 */

import type { FlowBlock } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';

/** What is left of "Seite 2 von 7" without its numbers. */
const ONLY_PAGE_NUMBER = /^[\s\-–|/,]*(?:(?:seite|page|s\.|p\.)[\s\-–|/]*)?(?:(?:von|of)[\s\-–|/]*)?$/i;

function isWorthKeeping(block: FlowBlock): boolean {
  if (block.kind === 'table') return block.rows.flat().some(({ runs }) => !ONLY_PAGE_NUMBER.test(joinRunText(runs)));
  if (block.kind === 'heading' || block.kind === 'paragraph') return !ONLY_PAGE_NUMBER.test(joinRunText(block.runs));
  return block.kind === 'list' || block.kind === 'image';
}

/** Large type in a letterhead opens no chapter. */
export function marginBlocks(blocks: readonly FlowBlock[]): FlowBlock[] {
  return blocks
    .filter(isWorthKeeping)
    .map((block) => (block.kind === 'heading' ? { kind: 'paragraph', runs: block.runs } : block));
}
