/** A tree as the flat list of its visible rows, and where the keys lead in it. */

export interface TreeRow<Node> {
  node: Node;
  /** The node's index on each level, from the top. */
  path: number[];
  key: string;
  /** How many nodes its level has, itself included. */
  siblings: number;
  /** Absent for a node without children. */
  expanded?: boolean;
}

export interface TreeShape<Node> {
  childrenOf: (node: Node) => readonly Node[] | undefined;
  keyOf: (node: Node, path: number[]) => string;
  isExpanded: (node: Node, path: number[], key: string) => boolean;
}

export function treeRows<Node>(nodes: readonly Node[], shape: TreeShape<Node>, above: number[] = []): TreeRow<Node>[] {
  return nodes.flatMap((node, index) => {
    const path = [...above, index];
    const key = shape.keyOf(node, path);
    const children = shape.childrenOf(node) ?? [];
    const expanded = children.length > 0 ? shape.isExpanded(node, path, key) : undefined;
    return [
      { node, path, key, siblings: nodes.length, expanded },
      ...(expanded ? treeRows(children, shape, path) : []),
    ];
  });
}

/** The keys of the nodes that a path passes, as far as it leads. */
export function keysAlong<Node>(
  nodes: readonly Node[],
  path: readonly number[],
  { childrenOf, keyOf }: Omit<TreeShape<Node>, 'isExpanded'>,
): string[] {
  const keys: string[] = [];
  let level = nodes;
  for (const index of path) {
    if (index >= level.length) break;
    keys.push(keyOf(level[index], path.slice(0, keys.length + 1)));
    level = childrenOf(level[index]) ?? [];
  }
  return keys;
}

/** The row that a key leads to from row `index`, "toggle" when it opens or closes that row, nothing for other keys. */
export function treeStep(rows: readonly TreeRow<unknown>[], index: number, key: string): number | 'toggle' | undefined {
  const { expanded, path } = rows[index];
  switch (key) {
    case 'ArrowDown':
      return Math.min(index + 1, rows.length - 1);
    case 'ArrowUp':
      return Math.max(index - 1, 0);
    case 'Home':
      return 0;
    case 'End':
      return rows.length - 1;
    case 'ArrowRight':
      if (expanded === false) return 'toggle';
      return expanded ? index + 1 : index;
    case 'ArrowLeft':
      if (expanded) return 'toggle';
      return path.length === 1 ? index : rows.findLastIndex((row, at) => at < index && row.path.length < path.length);
  }
}
