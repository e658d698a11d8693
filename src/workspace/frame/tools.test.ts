import { afterEach, expect, test } from 'vitest';
import { dialogStore } from '../../ui/dialog-store.ts';
import { contribute, contributed } from '../tools/contributed.ts';
import { findTool, openToolDialog, TOOL_GROUPS, TOOLS, toolSections } from './tools.ts';

const View = async () => () => null;

afterEach(() => {
  for (const views of [contributed.panels, contributed.dialogs])
    for (const id of Object.keys(views)) Reflect.deleteProperty(views, id);
});

test('every tool stands in exactly one group', () => {
  expect(TOOL_GROUPS.flatMap(({ ids }) => ids).sort()).toEqual(TOOLS.map(({ id }) => id).sort());
});

test('only tools that can be opened are listed, in the order of their group', () => {
  expect(toolSections()).toEqual([]);
  contribute({ panels: { comment: View, edit: View }, dialogs: { invoice: View } });
  expect(toolSections().map(({ title, tools }) => [title, tools.map(({ id }) => id)])).toEqual([
    ['Bearbeiten und Gestalten', ['edit', 'comment']],
    ['Prüfen und Erkennen', ['create-invoice']],
  ]);
});

test('writing an e-invoice opens its dialog; reading one is a tool of the document', () => {
  expect(openToolDialog(findTool('create-invoice')!)).toBe(true);
  expect(dialogStore.getState().current).toBe('invoice');
  expect(openToolDialog(findTool('invoice')!)).toBe(false);
});
