/**
 * What a file prints at the top and foot of every page: letterheads, bank details, names of authors. The pages here are
 * others, so it is written once, before and after the text.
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

/** The parts in the order in which their pages come. What several of them say is kept once. */
export function onceOnly(parts: readonly FlowBlock[][]): FlowBlock[] {
  const said = new Set<string>();
  return parts.flat().filter((block) => {
    if (!isWorthKeeping(block)) return false;
    const text = JSON.stringify(block, (key, value) => (key === 'bytes' ? value.length : value));
    if (said.has(text)) return false;
    said.add(text);
    return true;
  });
}
