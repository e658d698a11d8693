/** Lists within the items of others, which only their indent shows. */

import { placeLine } from '../../pdf/text/placed-lines.ts';
import type { PageLayout } from './page-layout.ts';
import type { Group, TreeBuilder } from './tree-builder.ts';

interface OpenList {
  list: Group;
  /** Where its items begin. */
  left: number;
  /** The content of its last item. */
  body: Group;
}

/** In text sizes. Numbers of two digits begin a little further left than others, and columns of text far to the right. */
const [LEAST_INDENT, WIDEST_INDENT] = [0.9, 6];

/** Items that follow each other on a page. */
export class NestedLists {
  /** The outermost first. */
  private open: OpenList[] = [];
  private lastTop = Number.POSITIVE_INFINITY;

  constructor(private readonly tree: TreeBuilder) {}

  /** `fill` adds the content of the item to its element. */
  add({ lines: [line], top }: PageLayout['blocks'][number], fill: (item: Group) => Group): void {
    const { left } = placeLine(line);
    const indent = ({ left: edge }: OpenList) => (left - edge) / line.size;
    // In the next column, only the order of the items tells that their list goes on.
    if (top > this.lastTop) this.open = this.open.slice(0, 1).map((outer) => ({ ...outer, left }));
    this.lastTop = top;
    while (this.open.length > 1 && indent(this.open.at(-1)!) < -LEAST_INDENT) this.open.pop();
    const around = this.open.at(-1);
    const isInside = around && indent(around) > LEAST_INDENT && indent(around) < WIDEST_INDENT;
    const list = around && !isInside ? around.list : this.tree.addGroup(around?.body ?? this.tree.document, 'L');
    const body = fill(this.tree.addGroup(list, 'LI'));
    if (around && !isInside) around.body = body;
    else this.open.push({ list, left, body });
  }
}
