/** One page in the organiser's grid. */

import { Check, RotateCcw, RotateCw, Trash2 } from 'lucide-react';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type MouseEvent, memo, useLayoutEffect, useRef } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { isSecondPress } from '../../ui/controls/first-press.ts';
import { Tooltip } from '../../ui/controls/tooltip.tsx';
import { renderThumbnail } from '../../viewer/sidebar/thumbnails.ts';
import type { Organiser, OrganiserPage } from './organiser-store.ts';
import { remove, rotate } from './page-edits.ts';
import { afterClick } from './selection.ts';

/** Pages that only fly past while scrolling are not worth drawing. */
const REST_MS = 40;

const TILE_BUTTONS = [
  {
    label: 'Nach links drehen',
    Icon: RotateCcw,
    run: (organiser: Organiser, pages: number[]) => rotate(organiser, pages, -90),
  },
  {
    label: 'Nach rechts drehen',
    Icon: RotateCw,
    run: (organiser: Organiser, pages: number[]) => rotate(organiser, pages, 90),
  },
  { label: 'Seite löschen', Icon: Trash2, run: (organiser: Organiser, pages: number[]) => remove(organiser, pages) },
];

interface PageTileProps {
  organiser: Organiser;
  proxy: PDFDocumentProxy;
  page: OrganiserPage;
  index: number;
  width: number;
  height: number;
  selected: boolean;
  focused: boolean;
  /** The side on which something would be dropped. */
  drop?: 'before' | 'after';
}

async function loadPicture(address: string): Promise<HTMLImageElement> {
  const picture = Object.assign(new Image(), {
    src: address,
    alt: '',
    draggable: false,
    className: 'size-full object-contain',
  });
  await picture.decode();
  return picture;
}

/** The ref of the element that shows the page's picture. The last one stays until the new one is drawn. */
function usePicture({ organiser, proxy, page: { look }, index, width }: PageTileProps) {
  const frame = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const show = () => frame.current!.replaceChildren(look.picture ?? '');
    show();
    if (look.drawnWidth === width) return;
    const leaving = new AbortController();
    const { signal } = leaving;
    const timer = setTimeout(async () => {
      // A page that can't be drawn stays white.
      const picture = await renderThumbnail(proxy, index + 1, width, 0, signal)
        // The address of a closed document's picture is released as soon as it is drawn.
        .then((address) => (signal.aborted ? undefined : loadPicture(address)))
        .catch(() => undefined);
      if (signal.aborted || organiser.store.getState().proxy !== proxy) return;
      Object.assign(look, { picture, drawnWidth: picture && width });
      show();
    }, REST_MS);
    return () => {
      leaving.abort();
      clearTimeout(timer);
    };
  }, [organiser, proxy, look, index, width]);
  return frame;
}

export const PageTile = memo(function PageTile(props: PageTileProps) {
  const { organiser, proxy, index, width, height, selected, focused, drop } = props;
  const frame = usePicture(props);
  const select = ({ shiftKey, ctrlKey, metaKey }: MouseEvent) =>
    organiser.store.setState((state) => afterClick(state, index, { shift: shiftKey, ctrl: ctrlKey || metaKey }));
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the grid has the keys
    <div
      role="option"
      aria-label={`Seite ${index + 1}`}
      aria-selected={selected}
      aria-posinset={index + 1}
      aria-setsize={proxy.numPages}
      tabIndex={focused ? 0 : -1}
      data-page={index}
      draggable
      onClick={select}
      className="group relative flex flex-col items-center justify-end gap-2 py-3 outline-none select-none"
    >
      {drop && (
        <span
          className={classes(
            'absolute top-3 bottom-10 w-1 rounded-full bg-focus',
            drop === 'before' ? '-left-0.5' : '-right-0.5',
          )}
        />
      )}
      <div
        className={classes(
          'relative rounded-[2px] bg-white shadow-page outline-offset-3 group-focus-visible:outline-2 group-focus-visible:outline-ink',
          selected ? 'ring-3 ring-focus' : 'group-hover:ring-2 group-hover:ring-line-strong',
        )}
        style={{ width, height }}
      >
        <div ref={frame} className="size-full" />
        {/* Fingers have no Strg: for them the circle is always there, and adds the page. */}
        <span
          aria-hidden
          className="absolute -top-4 -left-4 grid size-10 place-items-center not-any-pointer-coarse:pointer-events-none"
          onClick={(event) => {
            event.stopPropagation();
            organiser.store.setState((state) => afterClick(state, index, { shift: false, ctrl: true }));
          }}
        >
          <span
            className={classes(
              'size-6 place-items-center rounded-full',
              selected
                ? 'grid bg-focus text-surface'
                : 'hidden border-2 border-line-strong bg-surface any-pointer-coarse:grid',
            )}
          >
            {selected && <Check className="size-4" strokeWidth={3} />}
          </span>
        </span>
        <div className="absolute bottom-1.5 left-1/2 hidden -translate-x-1/2 rounded-field border border-line bg-surface shadow-chip group-hover:flex">
          {/* For the pointer only: an option can't hold buttons, and the toolbar has the same commands. */}
          {TILE_BUTTONS.map(({ label, Icon, run }) => (
            <Tooltip key={label} label={label}>
              <span
                aria-hidden
                className="pv-icon-button grid size-8 cursor-pointer place-items-center rounded-field transition hover:bg-hover"
                // The focus stays where it is: the button is gone as soon as the pointer leaves.
                onMouseDown={(event) => event.preventDefault()}
                onClick={(event) => {
                  event.stopPropagation();
                  // The second half of a double click would delete the page that has moved up.
                  if (!isSecondPress(event) || Icon !== Trash2) void run(organiser, [index]);
                }}
              >
                <Icon className="size-4.5" />
              </span>
            </Tooltip>
          ))}
        </div>
      </div>
      <span className={classes('h-5 text-caption tabular-nums', selected ? 'font-bold text-ink' : 'text-muted')}>
        {index + 1}
      </span>
    </div>
  );
});
