/*
 * Checks the outline edits on plain node trees, without a PDF. Edits work in place, so each case
 * checks both the returned path and the tree left behind.
 */
import { expect, test } from 'vitest';
import type { OutlineNode } from '../../pdf/outline/outline.ts';
import { outlineFromHeadings } from './headings.ts';
import {
  indentOutlineNode,
  moveOutlineNode,
  outdentOutlineNode,
  removeOutlineNode,
  shownOutlineNode,
} from './outline-edits.ts';

/**
 * A has no heading above it and stays on top; C and D go under B. Written out, that is AB(CD)E.
 */
const tree = () => outlineFromHeadings([2, 1, 2, 2, 1].map((level, page) => ({ title: 'ABCDE'[page], page, level })));
const written = (nodes: OutlineNode[]): string =>
  nodes.map(({ title, children }) => title + (children.length > 0 ? `(${written(children)})` : '')).join('');

// In "outdent", C leaves B and lands right behind it, at [2].
test.each<[string, (nodes: OutlineNode[]) => readonly number[], string, number[]]>([
  ['up', (nodes) => moveOutlineNode(nodes, [1], -1), 'B(CD)AE', [0]],
  ['down at the end', (nodes) => moveOutlineNode(nodes, [1, 1], 1), 'AB(CD)E', [1, 1]],
  ['indent', (nodes) => indentOutlineNode(nodes, [2]), 'AB(CDE)', [1, 2]],
  ['indent the first', (nodes) => indentOutlineNode(nodes, [0]), 'AB(CD)E', [0]],
  ['outdent', (nodes) => outdentOutlineNode(nodes, [1, 0]), 'AB(D)CE', [2]],
  ['remove', (nodes) => removeOutlineNode(nodes, [1]), 'AE', [1]],
])('%s', (_, change, result, path) => {
  const nodes = tree();
  expect(change(nodes)).toEqual(path);
  expect(written(nodes)).toBe(result);
});

test('a path at which another bookmark stands by now is refused', () => {
  // Only letters and digits are compared, so the control character doesn't matter.
  expect(shownOutlineNode(tree(), [1, 0], 'C\0').title).toBe('C');
  expect(() => shownOutlineNode(tree(), [1, 0], 'D')).toThrow('nicht mehr');
  expect(() => shownOutlineNode(tree(), [7, 0], 'C')).toThrow('nicht mehr');
});
