/*
 * Checks that the groups and the catalogue hold the same ids, how sections are built, and which
 * tools open a dialog.
 */
import { expect, test } from 'vitest';
import { dialogStore } from '../../ui/dialog-store.ts';
import { findTool, openToolDialog, TOOL_GROUPS, TOOLS, toolSections } from './tools.ts';

test('every tool stands in exactly one group', () => {
  // Sorting makes the order irrelevant but keeps duplicates, so an id in two groups or in none
  // makes the lists differ.
  expect(TOOL_GROUPS.flatMap(({ ids }) => ids).sort()).toEqual(TOOLS.map(({ id }) => id).sort());
});

test('tools are listed in the order of their group, and a group without any is left out', () => {
  // The ids asked for stand in another order than the result.
  const sections = toolSections(({ id }) => ['create-invoice', 'comment', 'edit'].includes(id));
  expect(sections.map(({ title, tools }) => [title, tools.map(({ id }) => id)])).toEqual([
    ['Bearbeiten und Gestalten', ['edit', 'comment']],
    ['Prüfen und Erkennen', ['create-invoice']],
  ]);
});

test('writing an e-invoice opens its dialog; reading one is a tool of the document', () => {
  expect(openToolDialog(findTool('create-invoice')!)).toBe(true);
  expect(dialogStore.getState().current).toBe('invoice');
  expect(openToolDialog(findTool('invoice')!)).toBe(false);
});
