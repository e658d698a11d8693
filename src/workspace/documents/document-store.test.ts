/*
 * Pins down which document is shown after one closes, how the tool and list toggles share their
 * two fields, and which earlier states survive a limit. The tests share one module-wide store,
 * emptied before each of them.
 */
import { beforeEach, expect, test } from 'vitest';
import { documentStore, getDocument, type OpenDocument, toggleTool, toggleToolList } from './document-store.ts';
import { capUndoHistory } from './undo-history.ts';
import { capVersions } from './versions/version-store.ts';

/**
 * The cast passes because adding, closing and toggling read no other fields. The last id opened
 * ends up active.
 */
const open = (...ids: string[]) => {
  for (const id of ids) documentStore.getState().add({ id, tool: null, toolsOpen: false } as OpenDocument);
};

beforeEach(() => documentStore.setState({ docs: [], active: null }));

// The right neighbour moves into the freed index: without b, index 1 holds c. Behind c there is
// none, so the last one left, b, is taken.
test.each([
  { active: 'b', closed: 'b', next: 'c' },
  { active: 'c', closed: 'c', next: 'b' },
  { active: 'c', closed: 'a', next: 'c' },
])('closing $closed while $active is shown leaves $next', ({ active, closed, next }) => {
  open('a', 'b', 'c');
  const { activate, remove } = documentStore.getState();
  activate(active);
  remove(closed);
  expect(documentStore.getState().active).toBe(next);
});

test('the last document gives way to the home screen', () => {
  open('a');
  documentStore.getState().remove('a');
  expect(documentStore.getState().active).toBeNull();
});

test('tools open, close and lead back to the list', () => {
  open('a');
  toggleTool('a', 'edit');
  expect(getDocument('a')?.tool).toBe('edit');
  // With a tool open this closes it and shows the list; only the second call flips `toolsOpen`.
  toggleToolList('a');
  expect(getDocument('a')).toMatchObject({ tool: null, toolsOpen: true });
  toggleToolList('a');
  expect(getDocument('a')).toMatchObject({ tool: null, toolsOpen: false });
  toggleTool('a', 'edit');
  toggleTool('a', 'edit');
  expect(getDocument('a')?.tool).toBeNull();
});

/** Entries of these sizes, named by their place. */
const entries = (...sizes: number[]) =>
  sizes.map((size, at) => ({ bytes: new Uint8Array(size), label: String(at), at }));

// Newest count first: 150 + 150 fits, a third makes 450. The newest stays even at 500, and exactly
// 400 still fits.
test.each([
  { sizes: [150, 150, 150], budget: 400, kept: [1, 2] },
  { sizes: [100, 500], budget: 400, kept: [1] },
  { sizes: [200, 200], budget: 400, kept: [0, 1] },
  { sizes: [], budget: 400, kept: [] },
])('of earlier states with $sizes bytes, $kept stay within $budget', ({ sizes, budget, kept }) => {
  expect(capUndoHistory(entries(...sizes), budget).map(({ at }) => at)).toEqual(kept);
  expect(capVersions(entries(...sizes), budget).map(({ at }) => at)).toEqual(kept);
});

test('ten versions are kept', () => {
  expect(capVersions(entries(...Array(12).fill(1))).map(({ at }) => at)).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11]);
});
