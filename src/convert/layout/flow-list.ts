/** Lists with bullets, numbers or tick boxes, and the lists inside their items. */

import { breathe } from '../../pdf/pause.ts';
import { frame, line } from '../../pdf/typesetting/page-ink.ts';
import type { FlowList } from '../flow-document.ts';
import { drawPicture } from './document-parts.ts';
import { addNode, type FlowLayout, type StructNode } from './flow-layout.ts';
import { BODY_LEADING, BODY_SIZE, FLOW_MARGIN, FLOW_TEXT_COLOR, LIST_BULLETS } from './flow-style.ts';
import { drawLabel, labelWidth } from './labels.ts';

/**
 * Builds one L node per list, with an LI for each item, and calls itself for lists inside items.
 * Labels are measured before the first item is drawn, so the texts of one list share a left edge.
 * Drawing then moves down through the shared `layout.y`, so items, their pictures and nested lists
 * must be awaited in reading order.
 */
const INDENT = 20;

function drawTaskBox(layout: FlowLayout, x: number, baseline: number, done: boolean): void {
  layout.draw(...frame(x + 2, baseline - 0.5, 8, 8, 0.8, FLOW_TEXT_COLOR));
  if (!done) return;
  layout.draw(
    ...line([x + 3.6, baseline + 3.6], [x + 5.6, baseline + 1.4], 1.1, FLOW_TEXT_COLOR),
    ...line([x + 5.6, baseline + 1.4], [x + 9, baseline + 6.4], 1.1, FLOW_TEXT_COLOR),
  );
}

/**
 * `done` wins over `ordered`, and even an empty `done` array counts. Levels 0 and 2 give Disc,
 * level 1 Circle.
 */
function numberingOf({ done, ordered }: FlowList, level: number): string {
  if (done) return 'None';
  if (ordered) return 'Decimal';
  return level % 2 ? 'Circle' : 'Disc';
}

export async function drawList(
  layout: FlowLayout,
  list: FlowList,
  parent: StructNode,
  level: number,
  indent = level * INDENT,
): Promise<void> {
  const labelX = FLOW_MARGIN + indent;
  const node = addNode(parent, 'L', { attrs: { O: 'List', ListNumbering: numberingOf(list, level) } });
  // An empty label from the file is kept, as `??` skips only null and undefined. With `start` 4,
  // index 2 gives "6.".
  const labelOf = (index: number) =>
    list.labels?.[index] ??
    (list.ordered ? `${(list.start ?? 1) + index}.` : LIST_BULLETS[level % LIST_BULLETS.length]);
  // Long labels such as "§ 12" or "3.1.4" move the text of the whole list.
  const widest = list.items.reduce((most, _, at) => Math.max(most, labelWidth(layout, labelOf(at), BODY_SIZE)), 0);
  // A widest label of 30 gives 38, one of 5 gives 20; a third of the width caps both.
  const offset = Math.min(Math.max(INDENT, widest + 8), layout.width / 3);
  for (const [index, runs] of list.items.entries()) {
    await breathe();
    const item = addNode(node, 'LI');
    const nested = list.nested?.[index];
    // Only a frame around a list further in, as writers make them for items that begin on a lower level.
    if (nested && runs.length === 0 && !list.pictures?.[index] && (!list.ordered || list.labels?.[index] === '')) {
      await drawList(layout, nested, addNode(item, 'LBody'), level + 1, Math.min(indent + offset, layout.width / 2));
      continue;
    }
    const done = list.done?.[index];
    const label = addNode(item, 'Lbl', done === undefined ? {} : { actual: done ? 'erledigt' : 'offen' });
    const body = addNode(item, 'LBody');
    // Uses the same width as the drawing below, so the count matches the lines drawn.
    const lines = layout.lines(layout.tokens(runs, BODY_SIZE), layout.width - indent - offset, BODY_SIZE).length;
    // The label goes with its first two lines.
    layout.ensure(BODY_LEADING * Math.min(2, Math.max(1, lines)));
    // Read only after `ensure`, which may start a page and reset `y`.
    const baseline = layout.y - BODY_SIZE;
    layout.marked(label, 'Lbl', () => {
      if (done !== undefined) drawTaskBox(layout, labelX, baseline, done);
      else drawLabel(layout, labelOf(index), BODY_SIZE, labelX + 2, baseline);
    });
    const options = { x: labelX + offset, width: layout.width - indent - offset };
    // Empty text leaves `y` unmoved, so the label's line is subtracted here, or the next content
    // would overlap it.
    if (layout.text(runs, BODY_SIZE, body, 'LBody', options).length === 0) layout.y -= BODY_LEADING;
    layout.y -= 2;
    for (const picture of list.pictures?.[index] ?? []) await drawPicture(layout, body, picture, indent + offset);
    // Capping the indent at half the width, with `offset` at most a third, leaves deep lists at
    // least a sixth for text.
    if (nested) await drawList(layout, nested, body, level + 1, Math.min(indent + offset, layout.width / 2));
  }
}
