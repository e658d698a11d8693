/** Changes of a tree of bookmarks, made in place. A path holds a node's index on each level, from the top. */

import type { OutlineNode } from '../../pdf/outline/outline.ts';

export type OutlinePath = readonly number[];

/** Empty when the path leads nowhere. */
function outlineSiblings(nodes: OutlineNode[], path: OutlinePath): OutlineNode[] {
  return path.slice(0, -1).reduce((level, index) => level[index]?.children ?? [], nodes);
}

const lettersOf = (title: string) => title.replace(/[^\p{L}\p{N}]/gu, '');

/**
 * The node that the panel shows at this path. The panel's tree is the rendering engine's, and may be older than the
 * document; the two libraries also differ in what they make of control characters.
 */
export function shownOutlineNode(nodes: OutlineNode[], path: OutlinePath, title: string): OutlineNode {
  const node = outlineSiblings(nodes, path)[path.at(-1)!];
  if (!node || lettersOf(node.title) !== lettersOf(title)) {
    throw new Error('Das Lesezeichen ist nicht mehr an seiner Stelle.');
  }
  return node;
}

/** Each of these gives the path of the node that the person goes on with. */
export function removeOutlineNode(nodes: OutlineNode[], path: OutlinePath): OutlinePath {
  const siblings = outlineSiblings(nodes, path);
  siblings.splice(path.at(-1)!, 1);
  return siblings.length > 0 ? path.with(-1, Math.min(path.at(-1)!, siblings.length - 1)) : path.slice(0, -1);
}

export function moveOutlineNode(nodes: OutlineNode[], path: OutlinePath, delta: -1 | 1): OutlinePath {
  const siblings = outlineSiblings(nodes, path);
  const index = path.at(-1)!;
  if (!siblings[index + delta]) return path;
  siblings.splice(index + delta, 0, ...siblings.splice(index, 1));
  return path.with(-1, index + delta);
}

export function indentOutlineNode(nodes: OutlineNode[], path: OutlinePath): OutlinePath {
  const siblings = outlineSiblings(nodes, path);
  const index = path.at(-1)!;
  const parent = siblings[index - 1];
  if (!parent) return path;
  parent.children.push(...siblings.splice(index, 1));
  parent.open = true;
  return [...path.with(-1, index - 1), parent.children.length - 1];
}

export function outdentOutlineNode(nodes: OutlineNode[], path: OutlinePath): OutlinePath {
  if (path.length < 2) return path;
  const parent = path.slice(0, -1);
  const behind = parent.at(-1)! + 1;
  outlineSiblings(nodes, parent).splice(behind, 0, ...outlineSiblings(nodes, path).splice(path.at(-1)!, 1));
  return parent.with(-1, behind);
}

/** The steps that need nothing but the node's place. */
export const OUTLINE_MOVES = {
  up: (nodes: OutlineNode[], path: OutlinePath) => moveOutlineNode(nodes, path, -1),
  down: (nodes: OutlineNode[], path: OutlinePath) => moveOutlineNode(nodes, path, 1),
  indent: indentOutlineNode,
  outdent: outdentOutlineNode,
  remove: removeOutlineNode,
};
