/** The organiser's tiles in rows, of which only those near the visible part exist. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type RefObject, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { isTouchScreen } from '../../ui/taps.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { getPageSizes } from '../../viewer/page-sizes.ts';
import { chunkPages } from '../split/split-plan.ts';
import { dragPagesByFinger } from './finger-drag.ts';
import { gridDragHandlers } from './grid-drag.ts';
import { runGridKey } from './grid-keys.ts';
import type { Organiser, OrganiserPage } from './organiser-store.ts';
import { PageTile } from './page-tile.tsx';

/** In pixels: beside a picture, and above and below it with its number. */
const COLUMN_GAP = 16;
/**
 * rowHeight adds this to the tallest picture of a row, so it has to change along with the space
 * that a tile takes around its picture.
 */
const ROW_EXTRA = 52;

const HINT =
  'Ziehe Seiten an eine neue Stelle oder PDF-Dateien und Bilder hierher, um sie einzufügen. Mit Strg oder Umschalt wählst du mehrere Seiten, Alt mit Pfeiltaste verschiebt sie.';
const TOUCH_HINT =
  'Der Kreis an einer Seite wählt sie zu den anderen dazu. Halte eine Seite gedrückt und ziehe sie, um sie zu verschieben.';

/**
 * Stays 0 until the element has been measured. The first measuring is in a layout effect, so the
 * tiles don't appear in a wrong arrangement first.
 */
function useWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const measure = () => setWidth(element.current!.clientWidth);
    const resizing = new ResizeObserver(measure);
    resizing.observe(element.current!);
    measure();
    return () => resizing.disconnect();
  }, [element]);
  return width;
}

/** Writes the ratios into the pages, where they outlast the next edit. */
function useRatios(proxy: PDFDocumentProxy, pages: readonly OrganiserPage[]): void {
  useLoaded(
    async (signal) => {
      const sizes = await getPageSizes(proxy);
      // Checked before writing, so that an aborted run leaves the ratios alone.
      signal.throwIfAborted();
      // Sizes and pages have the same order. An upright A4 page of 595 by 842 points gives about
      // 1.42.
      for (const [index, { width, height }] of sizes.entries()) pages[index].look.ratio = height / width;
    },
    [proxy, pages],
  );
}

/** The focused tile takes the keys when it changes, and whenever they would else go nowhere. */
function useTileFocus(area: RefObject<HTMLElement | null>, selected: ReadonlySet<number>, focus: number): void {
  const before = useRef({ selected, focus });
  // Without dependencies, so it runs after each rendering: the focus also gets lost when the tile
  // that had it is no longer rendered, though neither focus nor selection has changed.
  useEffect(() => {
    const active = document.activeElement;
    // Selections are compared as objects, so a new set counts as a change even with the same pages
    // in it.
    const changed = before.current.focus !== focus || before.current.selected !== selected;
    before.current = { selected, focus };
    // Whoever clicks on the tab of another document goes on in its pages; with the keys, they go on to the next tab.
    const isClickedTab = active?.matches('[role=tab]:not(:focus-visible)');
    const isFree = active === document.body || active === area.current || isClickedTab;
    // A free focus is always taken. From another element it is taken only after a change, and not
    // from within a dialog, where someone may be typing.
    if (!isFree && !(changed && !active?.closest('[role=dialog]'))) return;
    // The tile may be missing, as distant rows aren't rendered. Scrolling is left to the list,
    // which gets the row of the focused page as its current one.
    area.current!.querySelector<HTMLElement>(`[data-page="${focus}"]`)?.focus({ preventScroll: true });
  });
}

export function PageGrid({ organiser, tileWidth }: { organiser: Organiser; tileWidth: number }) {
  const { proxy, pages, selected, focus, dropAt } = organiser.store((state) => state);
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const width = useWidth(content);
  // A width of 1000 with tiles of 150 gives 1000 / 166, so 6 columns. At least one is kept, even
  // if the tile is wider than the grid.
  const columns = Math.max(1, Math.floor(width / (tileWidth + COLUMN_GAP)));
  // Rows hold page indices and not pages, so they stay the same until the number of pages or
  // columns changes.
  const rows = useMemo(() => chunkPages(pages.length, columns), [pages.length, columns]);
  const dragHandlers = useMemo(() => gridDragHandlers(organiser), [organiser]);
  // dragPagesByFinger gives back its clean-up, which React runs before the next organiser's and on
  // leaving.
  useEffect(() => dragPagesByFinger(area.current!, organiser), [organiser]);
  useRatios(proxy, pages);
  useTileFocus(area, selected, focus);

  // A page whose ratio isn't known yet borrows that of the first page, and failing that the square
  // root of 2, as in upright A4: a width of 150 then gives 212.
  const heightOf = (index: number) =>
    Math.round(tileWidth * (pages[index].look.ratio ?? pages[0].look.ratio ?? Math.SQRT2));
  // A gap is marked on the tile behind it. The last gap has none, so the last tile marks it on its
  // other side: with 5 pages, gap 5 shows after tile 4.
  const dropSide = (index: number) => {
    if (dropAt === index) return 'before';
    return dropAt === pages.length && index === pages.length - 1 ? 'after' : undefined;
  };

  // The list waits for a measured width, since the columns depend on it. Its row keys contain tile
  // width and columns, so a change of either gives new rows.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it listens for the list box inside
    <div
      ref={area}
      data-own-drop
      tabIndex={-1}
      {...dragHandlers}
      onKeyDown={(event) => {
        // Keys that the grid has used go no further, or handlers around it would act on them as
        // well. The others pass through untouched.
        if (!runGridKey(organiser, event.nativeEvent, columns)) return;
        event.preventDefault();
        event.stopPropagation();
      }}
      className="min-h-0 flex-1 overflow-y-scroll overscroll-contain bg-viewer px-3 py-3 outline-none md:px-6"
    >
      <div ref={content}>
        {width > 0 && (
          <VirtualList
            role="listbox"
            multiselectable
            label="Seiten"
            items={rows}
            keyOf={(_, row) => `${tileWidth} ${columns} ${row}`}
            rowHeight={(row) => Math.max(...row.map(heightOf)) + ROW_EXTRA}
            current={Math.floor(focus / columns)}
          >
            {(row) => (
              <div role="none" className="grid" style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
                {row.map((index) => (
                  <PageTile
                    key={index}
                    organiser={organiser}
                    proxy={proxy}
                    page={pages[index]}
                    index={index}
                    width={tileWidth}
                    height={heightOf(index)}
                    selected={selected.has(index)}
                    focused={focus === index}
                    drop={dropSide(index)}
                  />
                ))}
              </div>
            )}
          </VirtualList>
        )}
      </div>
      <p className="mx-auto max-w-2xl py-6 text-center text-caption text-balance text-muted">
        {isTouchScreen() ? TOUCH_HINT : HINT}
      </p>
    </div>
  );
}
