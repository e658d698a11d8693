/** Lists of a Markdown text, with tasks and the lists inside their items. */

import { appendList, atItem, blockLines } from '../flow-blocks.ts';
import type { FlowBlock, FlowImage, FlowList, FlowRun } from '../flow-document.ts';
import { joinWith, LINE_BREAK, normalizeRuns } from '../flow-runs.ts';
import {
  indentWidth,
  isBlankLine,
  isThematicBreak,
  type ListMarker,
  listMarker,
  removeIndent,
  startsBlock,
} from './markdown-lines.ts';
import { deeper, type MarkdownContext } from './markdown-link.ts';

/**
 * `column` is kept beside the lines because the caller needs it to judge whether a later marker
 * still sits inside this item.
 */
interface ItemLines {
  lines: string[];
  /** The column where the item's text begins. */
  column: number;
  /** The first line after the item. */
  end: number;
}

/**
 * Collects the lines of one item with its indent taken off, so that they can be parsed as a text
 * of their own. `end` is at least `start + 1`, so the caller's loop moves on even for an empty
 * item.
 */
function itemLines(lines: readonly string[], start: number, item: ListMarker): ItemLines {
  const markerEnd = item.indent + item.marker.length;
  const content = item.rest.trim();
  // Tabs reach to columns counted from the line's start.
  const gap = content ? indentWidth(' '.repeat(markerEnd) + item.rest) - markerEnd : 1;
  // For "10.  a" the marker ends at 3 and the gap is 2, so the text begins at column 5. A gap
  // above 4 counts as 1, and the blanks beyond it stay in the text.
  const column = markerEnd + (gap > 4 ? 1 : gap);
  // Blanks stand in for the marker, so that tabs behind it still reach to the same columns.
  const own = [content ? removeIndent(' '.repeat(markerEnd) + item.rest, column) : ''];
  let at = start + 1;
  // Never reset: once the item holds a blank line, a line with less indent can't continue it any
  // more.
  let afterBlank = false;
  while (at < lines.length) {
    const line = lines[at];
    if (isBlankLine(line)) {
      let next = at;
      while (next < lines.length && isBlankLine(lines[next])) next++;
      // The blank lines are left unread here, so `end` points at the first of them and the caller
      // decides what follows.
      if (next === lines.length || indentWidth(lines[next]) < column) break;
      for (; at < next; at++) own.push('');
      afterBlank = true;
    } else if (indentWidth(line) >= column) {
      own.push(removeIndent(line, column));
      at++;
    } else if (startsBlock(line) || afterBlank) break;
    else {
      // A line with too little indent still continues the paragraph above, as "b" does in "- a"
      // followed by "b".
      own.push(line.trim());
      at++;
    }
  }
  return { lines: own, column, end: at };
}

const TASK = /^\[([ xX])\]\s+/;

/** `end` is the first line that no longer belongs to the list. Items hold blocks again, hence `parseBlocks`. */
export function parseMarkdownList(
  lines: readonly string[],
  start: number,
  context: MarkdownContext,
  parseBlocks: (lines: readonly string[], context: MarkdownContext) => FlowBlock[],
): { list: FlowList; end: number } {
  // `lines[start]` has to be a list marker. If it is also a thematic break, as "- - -" is, the
  // loop stops at once and returns no items, with `end` equal to `start`.
  const first = listMarker(lines[start])!;
  const ordered = first.number !== undefined;
  const list: FlowList = {
    kind: 'list',
    ordered,
    items: [],
    ...(ordered && first.number !== 1 && { start: first.number }),
  };
  const done: (boolean | undefined)[] = [];
  const nested: (FlowList | undefined)[] = [];
  let at = start;
  while (at < lines.length) {
    const item = listMarker(lines[at]);
    if (!item || item.kind !== first.kind || (item.number !== undefined) !== ordered || isThematicBreak(lines[at]))
      break;
    const { lines: own, column, end } = itemLines(lines, at, item);
    const texts: FlowRun[][] = [];
    let inner: FlowList | undefined;
    const pictures: FlowImage[] = [];
    for (const block of parseBlocks(own, deeper(context))) {
      if (block.kind === 'image') pictures.push(block);
      else if (block.kind !== 'list') texts.push(...blockLines(block));
      else if (inner) appendList(inner, block);
      else inner = block;
    }
    // Copies, since cutting off the task box below writes to the first run and would otherwise
    // change runs held elsewhere.
    const runs = joinWith(LINE_BREAK, texts).map((run) => ({ ...run }));
    const task = TASK.exec(runs[0]?.text ?? '');
    if (task) runs[0].text = runs[0].text.slice(task[0].length);
    // True for "[x]", false for "[ ]", undefined without a box. Both arrays grow with every item,
    // so their indexes match those of `items`.
    done.push(task ? task[1] !== ' ' : undefined);
    nested.push(inner);
    const position = list.items.push(normalizeRuns(runs)) - 1;
    if (pictures.length > 0) list.pictures = atItem(list.pictures, position, pictures);
    at = end;
    if (at < lines.length && isBlankLine(lines[at])) {
      let next = at;
      while (next < lines.length && isBlankLine(lines[next])) next++;
      if (next === lines.length || !listMarker(lines[next]) || indentWidth(lines[next]) >= column) break;
      at = next;
    }
  }
  if (done.some((state) => state !== undefined)) list.done = done;
  if (nested.some((one) => one)) list.nested = nested;
  return { list, end: at };
}
