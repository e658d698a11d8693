/** A tree of any size, for bookmarks, layers and tags: opening, closing and the arrow keys. The caller draws each row. */

import { ChevronRight } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { classes } from '../classes.ts';
import { keysAlong, type TreeRow, treeRows, treeStep } from './tree-rows.ts';
import { VirtualList } from './virtual-list.tsx';

/** Pixels. */
const INDENT = 14;
const ROW_HEIGHT = 32;

interface TreeProps<Node> {
  /** Accessible name. */
  label: string;
  nodes: readonly Node[];
  childrenOf: (node: Node) => readonly Node[] | undefined;
  /** By default the path. With a key of its own a node stays open when it moves. */
  keyOf?: (node: Node, path: number[]) => string;
  /** By default all are open. */
  startsExpanded?: (node: Node, path: number[]) => boolean;
  /** Enter or the space bar on a row. Clicks belong to the controls in the row. */
  onActivate?: (node: Node, path: number[]) => void;
  /** Whenever this is another path, the tree opens down to its row and gives that the focus, unless it is in use elsewhere. */
  reveal?: readonly number[];
  /** What stands beside the arrow, in a flex row. `group-hover/row:` and `group-focus-within/row:` follow the row. */
  children: (node: Node, path: number[], siblings: number) => ReactNode;
}

export function Tree<Node>(props: TreeProps<Node>) {
  const { label, nodes, childrenOf, keyOf = (_, path) => path.join('.'), startsExpanded, onActivate, children } = props;
  const [toggled, setToggled] = useState<ReadonlyMap<string, boolean>>(new Map());
  /** `byKey`: the arrow keys led here, so the row takes the focus as soon as it exists. */
  const [active, setActive] = useState<{ key: string; byKey?: boolean }>();

  const [revealed, setRevealed] = useState<readonly number[]>();
  if (props.reveal && props.reveal !== revealed) {
    const keys = keysAlong(nodes, props.reveal, { childrenOf, keyOf });
    setRevealed(props.reveal);
    setToggled(new Map([...toggled, ...keys.slice(0, -1).map((key) => [key, true] as const)]));
    if (keys.length > 0) setActive({ key: keys.at(-1)!, byKey: true });
  }

  const rows = treeRows(nodes, {
    childrenOf,
    keyOf,
    isExpanded: (node, path, key) => toggled.get(key) ?? startsExpanded?.(node, path) ?? true,
  });
  const current = rows.findIndex(({ key }) => key === active?.key);
  const toggle = ({ key, expanded }: TreeRow<Node>) => setToggled(new Map(toggled).set(key, !expanded));

  const press = (event: KeyboardEvent, index: number) => {
    const target = event.target as HTMLElement;
    // Keys in a field, or in a menu that the row opened, are theirs.
    if (!event.currentTarget.contains(target) || target.matches('input, textarea, select, [aria-haspopup]')) return;
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const row = rows[index];
    const step = treeStep(rows, index, event.key);
    if (step === 'toggle') toggle(row);
    else if (step !== undefined) setActive({ key: rows[step].key, byKey: true });
    else if (target === event.currentTarget && ['Enter', ' '].includes(event.key)) onActivate?.(row.node, row.path);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  const takeFocus = (element: HTMLElement | null) => {
    if (!element) return;
    const focused = document.activeElement;
    // An edit takes its time, and the person may be typing or reading elsewhere by then.
    const isElsewhere =
      focused &&
      !element.closest('[role="tree"]')?.contains(focused) &&
      !focused.matches('body, button, [role^="menu"]');
    if (!isElsewhere && !element.contains(focused)) element.focus();
    setActive((now) => now && { key: now.key });
  };

  return (
    <VirtualList
      role="tree"
      label={label}
      items={rows}
      keyOf={({ key }) => key}
      rowHeight={ROW_HEIGHT}
      current={current}
    >
      {(row, index) => (
        <div
          ref={index === current && active?.byKey ? takeFocus : undefined}
          role="treeitem"
          aria-level={row.path.length}
          aria-posinset={row.path.at(-1)! + 1}
          aria-setsize={row.siblings}
          aria-expanded={row.expanded}
          tabIndex={index === Math.max(current, 0) ? 0 : -1}
          onFocus={() => index !== current && setActive({ key: row.key })}
          onKeyDown={(event) => press(event, index)}
          className="group/row flex min-h-8 items-center gap-0.5 rounded-field pr-1 text-label -outline-offset-2 hover:bg-hover"
          style={{ paddingLeft: (row.path.length - 1) * INDENT }}
        >
          <button
            type="button"
            tabIndex={-1}
            aria-label={row.expanded ? 'Zuklappen' : 'Aufklappen'}
            onClick={() => toggle(row)}
            className={classes(
              'grid h-8 w-6 shrink-0 place-items-center text-muted hover:text-ink',
              row.expanded === undefined && 'invisible',
            )}
          >
            <ChevronRight aria-hidden className={classes('size-4 transition', row.expanded && 'rotate-90')} />
          </button>
          {children(row.node, row.path, row.siblings)}
        </div>
      )}
    </VirtualList>
  );
}
