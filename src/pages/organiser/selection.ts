/** Which pages of the organiser are selected, and how clicks and keys change that. All are indices. */

import { pageRun } from '../page-range.ts';

export interface Selection {
  selected: ReadonlySet<number>;
  /** Where a selection with Shift begins. */
  anchor: number | undefined;
  focus: number;
}

interface Modifiers {
  shift: boolean;
  /** Ctrl or Cmd. */
  ctrl: boolean;
}

const between = (a: number, b: number) => new Set(pageRun(Math.min(a, b), Math.abs(a - b) + 1));

export const selectedPages = ({ selected }: Selection) => [...selected].sort((a, b) => a - b);

/** What a command works on: the selection, else the focused page. */
export function actedOnPages(selection: Selection): number[] {
  return selection.selected.size > 0 ? selectedPages(selection) : [selection.focus];
}

/** After the last selected page, else at the end. */
export function insertionPoint(selection: Selection, pageCount: number): number {
  return (selectedPages(selection).at(-1) ?? pageCount - 1) + 1;
}

export function selectOnly(pageIndices: readonly number[]): Selection {
  return { selected: new Set(pageIndices), anchor: pageIndices[0], focus: pageIndices[0] };
}

export function afterClick({ selected, anchor }: Selection, index: number, { shift, ctrl }: Modifiers): Selection {
  if (shift && anchor !== undefined) return { selected: between(anchor, index), anchor, focus: index };
  if (!ctrl) return selectOnly([index]);
  const toggled = new Set(selected);
  if (!toggled.delete(index)) toggled.add(index);
  return { selected: toggled, anchor: index, focus: index };
}

export function afterArrow(selection: Selection, focus: number, { shift, ctrl }: Modifiers): Selection {
  const { selected, anchor = selection.focus } = selection;
  if (shift) return { selected: between(anchor, focus), anchor, focus };
  return ctrl ? { selected, anchor: selection.anchor, focus } : selectOnly([focus]);
}

/** The page that a key leads to; undefined for a key that leads nowhere. */
export function focusAfterKey(key: string, focus: number, pageCount: number, columns: number): number | undefined {
  const last = pageCount - 1;
  const inLastRow = Math.floor(focus / columns) === Math.floor(last / columns);
  const targets: Record<string, number | undefined> = {
    ArrowLeft: Math.max(0, focus - 1),
    ArrowRight: Math.min(last, focus + 1),
    ArrowUp: focus < columns ? focus : focus - columns,
    ArrowDown: inLastRow ? focus : Math.min(last, focus + columns),
    Home: 0,
    End: last,
  };
  return targets[key];
}
