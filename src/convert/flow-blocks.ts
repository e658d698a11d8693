/** For places that hold less than a page does: a note holds only lines, a list item only one list. */

import type { FlowBlock, FlowList, FlowRun } from './flow-document.ts';
import { joinWith, LINE_BREAK } from './flow-runs.ts';

/** All that a block says. */
export function blockLines(block: FlowBlock): FlowRun[][] {
  if (block.kind === 'list') {
    return block.items.flatMap((runs, index) => {
      const nested = block.nested?.[index];
      const label = block.labels?.[index] ?? (block.ordered ? `${(block.start ?? 1) + index}.` : '');
      const line = label && runs.length > 0 ? [{ text: `${label} ` }, ...runs] : runs;
      return nested ? [line, ...blockLines(nested)] : [line];
    });
  }
  if (block.kind === 'table') {
    return block.rows.map((row) =>
      joinWith(
        ' ',
        row.map(({ runs }) => runs),
      ),
    );
  }
  if (block.kind === 'code') return [[{ text: block.lines.join(LINE_BREAK) }]];
  if (block.kind === 'image') return block.alt ? [[{ text: block.alt }]] : [];
  return 'runs' in block ? [block.runs] : [];
}

/** For lists that say more about some items than about others. */
export function atItem<Value>(values: (Value | undefined)[] = [], at: number, value: Value): (Value | undefined)[] {
  while (values.length < at) values.push(undefined);
  values[at] = value;
  return values;
}

/** The first list goes on with the items of the second, and with what belongs to them. */
export function appendList(list: FlowList, more: FlowList): FlowList {
  const before = list.items.length;
  list.items.push(...more.items);
  for (const key of ['done', 'pictures', 'nested', 'labels'] as const) {
    const values = more[key];
    if (!values) continue;
    const all: unknown[] = list[key] ?? [];
    for (const [index, value] of values.entries()) all[before + index] = value;
    Object.assign(list, { [key]: all });
  }
  return list;
}
