/**
 * A list of any length of which only the rows near the visible part exist. It scrolls with the nearest element
 * around it that does, such as a side panel, and its rows may be of any height.
 */

import {
  Fragment,
  type HTMLAttributes,
  type Key,
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { allowTab, focusRow, rowForKey } from './row-keys.ts';
import { rowOffsets, rowRange } from './row-offsets.ts';

/** How far beyond the visible part rows are made, in pixels. */
const MARGIN = 400;
/** Scrolling by less than this draws nothing. */
const STEP = 100;

interface VirtualListProps<Item> {
  /** Accessible name. */
  label: string;
  items: readonly Item[];
  keyOf: (item: Item, index: number) => Key;
  /** In pixels. A guess will do: rows are measured once they show. Space between rows is padding, not margin. */
  rowHeight: number | ((item: Item) => number);
  /** The index of a row that always exists, and comes into view whenever this changes. */
  current?: number;
  /** With "tree" or "listbox" the rows bring their own roles. */
  role?: 'list' | 'tree' | 'listbox';
  /** A list box in which several options can be selected. */
  multiselectable?: boolean;
  /** Tab passes the list at once, with only the row last used on its way; the arrow keys lead to the others. */
  oneStop?: boolean;
  children: (item: Item, index: number) => ReactNode;
}

function scrollerAround(element: HTMLElement): HTMLElement | undefined {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
}

/** The visible part in pixels from the list's top. */
function useVisiblePart() {
  const listRef = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  const [height, setHeight] = useState(0);
  useEffect(() => {
    const list = listRef.current!;
    const scroller = scrollerAround(list);
    const follow = () => {
      const above = (scroller?.getBoundingClientRect().top ?? 0) - list.getBoundingClientRect().top;
      setTop(Math.floor(above / STEP) * STEP);
      setHeight((scroller?.clientHeight ?? window.innerHeight) + STEP);
    };
    const resizing = new ResizeObserver(follow);
    resizing.observe(list);
    if (scroller) resizing.observe(scroller);
    (scroller ?? window).addEventListener('scroll', follow, { passive: true });
    return () => {
      resizing.disconnect();
      (scroller ?? window).removeEventListener('scroll', follow);
    };
  }, []);
  return { listRef, top, bottom: top + height };
}

/** The real heights of the rows that have shown, by key, and the ref that measures a row. */
function useMeasuredHeights() {
  const [heights, setHeights] = useState<ReadonlyMap<string, number>>(new Map());
  const measure = useMemo(() => {
    const observer = new ResizeObserver((entries) => {
      const sizes = entries
        .map(({ target, contentRect }) => [(target as HTMLElement).dataset.row!, contentRect.height] as const)
        // A hidden list has no heights to learn from.
        .filter(([, height]) => height > 0);
      setHeights((known) =>
        sizes.every(([key, size]) => known.get(key) === size) ? known : new Map([...known, ...sizes]),
      );
    });
    return (row: HTMLDivElement) => {
      observer.observe(row);
      return () => observer.unobserve(row);
    };
  }, []);
  return { heights, measure };
}

export function VirtualList<Item>(props: VirtualListProps<Item>) {
  const { label, items, keyOf, rowHeight, current = -1, role = 'list', multiselectable, oneStop, children } = props;
  const { listRef, top, bottom } = useVisiblePart();
  const { heights, measure } = useMeasuredHeights();
  // The row with the focus stays when it is scrolled away: something may be half typed in it.
  const [focused, setFocused] = useState<string>();

  const keys = items.map((item, index) => String(keyOf(item, index)));
  const offsets = rowOffsets(
    items.map(
      (item, index) => heights.get(keys[index]) ?? (typeof rowHeight === 'number' ? rowHeight : rowHeight(item)),
    ),
  );
  const [from, to] = rowRange(offsets, top - MARGIN, bottom + MARGIN);
  const near = Array.from({ length: to - from }, (_, index) => from + index);
  const shown = [...new Set([...near, current, focused === undefined ? -1 : keys.indexOf(focused)])]
    .filter((index) => index >= 0 && index < items.length)
    .sort((a, b) => a - b);

  const rowOf = useCallback(
    (key: string) => listRef.current!.querySelector(`:scope > [data-row="${CSS.escape(key)}"]`),
    [listRef],
  );

  const currentKey = keys[current];
  useEffect(() => {
    if (currentKey !== undefined) rowOf(currentKey)?.scrollIntoView({ block: 'nearest' });
  }, [rowOf, currentKey]);

  const stop = focused !== undefined && keys.includes(focused) ? focused : keys[near[0]];
  useLayoutEffect(() => {
    if (!oneStop) return;
    for (const row of listRef.current!.querySelectorAll<HTMLElement>(':scope > [data-row]')) {
      allowTab(row, row.dataset.row === stop);
    }
  });

  const step = (event: KeyboardEvent, index: number) => {
    // An owner who names a current row leads through the list itself.
    const next = role === 'list' && current < 0 ? rowForKey(event, index, items.length) : undefined;
    if (next === undefined) return;
    flushSync(() => setFocused(keys[next]));
    focusRow(rowOf(keys[next]));
  };

  const space = (after: number, before: number) =>
    before > after + 1 && (
      <div aria-hidden style={{ height: offsets[before] - offsets[after + 1], overflowAnchor: 'none' }} />
    );
  const listRoles: HTMLAttributes<HTMLElement> = { role, 'aria-label': label, 'aria-multiselectable': multiselectable };
  const rowRoles = (index: number): HTMLAttributes<HTMLElement> =>
    role === 'list'
      ? {
          role: 'listitem',
          onKeyDown: (event) => step(event, index),
          'aria-posinset': index + 1,
          'aria-setsize': items.length,
        }
      : { role: 'none' };

  return (
    <div ref={listRef} {...listRoles}>
      {shown.map((index, place) => (
        <Fragment key={keys[index]}>
          {space(shown[place - 1] ?? -1, index)}
          <div ref={measure} data-row={keys[index]} {...rowRoles(index)} onFocusCapture={() => setFocused(keys[index])}>
            {children(items[index], index)}
          </div>
        </Fragment>
      ))}
      {space(shown.at(-1) ?? -1, items.length)}
    </div>
  );
}
