/** One tab per open document. Tabs follow the arrow keys; Delete closes the focused one. */

import { ChevronDown, X } from 'lucide-react';
import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { Button } from '../../../ui/controls/button.tsx';
import { classes } from '../../../ui/controls/classes.ts';
import { Menu, MenuContent, MenuRadioItems, MenuTrigger } from '../../../ui/controls/menu.tsx';
import { Tooltip } from '../../../ui/controls/tooltip.tsx';
import { scrollSideways } from '../../../ui/scroll-sideways.ts';
import { getViewer } from '../../../viewer/registry.ts';
import { documentStore } from '../../documents/document-store.ts';

/**
 * Links a document to its tab button: the button carries this id, and `focusTab` finds it again by
 * it.
 */
export const tabId = (documentId: string) => `tab-${documentId}`;

/** The id of the area that the tabs switch. */
export const WORKSPACE_ID = 'workspace';

/**
 * Does nothing for a missing id or for a tab that isn't in the page, so callers needn't check
 * whether a document is left.
 */
function focusTab(documentId: string | null | undefined) {
  if (documentId) document.getElementById(tabId(documentId))?.focus();
}

/** The arrow keys scroll from there. */
function focusPages() {
  // Taking the focus must not move the pages, hence `preventScroll`. Without a viewer for the
  // active document nothing happens.
  getViewer(documentStore.getState().active)?.container.focus({ preventScroll: true });
}

/**
 * The code for closing is loaded on first use and called through its module, as it has the same
 * name as this function. If the focus has fallen back to the body, it goes to the pages; a control
 * that holds it by then keeps it.
 */
async function closeDocument(documentId: string) {
  const close = await import('../../files/saving/close-document.ts');
  await close.closeDocument(documentId);
  // What was pressed has gone with its tab.
  requestAnimationFrame(() => document.activeElement === document.body && focusPages());
}

/**
 * For the keyboard, the focus should stay among the tabs. `closeDocument` has already requested
 * its frame, and callbacks run in the order they were requested, so this one comes second and wins
 * over `focusPages`. If no document is active any more, the focus stays where it is.
 */
async function closeFocused(documentId: string) {
  await closeDocument(documentId);
  requestAnimationFrame(() => focusTab(documentStore.getState().active));
}

function handleKey(event: KeyboardEvent, documentId: string) {
  // Already this press scrolls: the browser asks for the focus afterwards.
  if (event.key === 'ArrowDown' || event.key === 'ArrowUp') return focusPages();
  // Read from the store at each press, so the neighbours are right even after tabs have come or
  // gone.
  const ids = documentStore.getState().docs.map(({ id }) => id);
  // Both directions wrap round. With three tabs, right on the last gives (2 + 1) % 3 = 0, the
  // first; left on the first gives `at(-1)`, the last. Only the focus moves: the document changes
  // when the focused button is pressed.
  const neighbours: Record<string, string | undefined> = {
    ArrowRight: ids[(ids.indexOf(documentId) + 1) % ids.length],
    ArrowLeft: ids.at(ids.indexOf(documentId) - 1),
    Home: ids[0],
    End: ids.at(-1),
  };
  if (event.key === 'Delete') void closeFocused(documentId);
  else if (event.key in neighbours) focusTab(neighbours[event.key]);
  else return;
  // Reached only for keys that were handled here. The up and down arrows have returned before,
  // because the browser still has to scroll with them, and so have keys such as Tab and Enter,
  // which keep their usual effect.
  event.preventDefault();
}

function DocumentTab({ documentId, first }: { documentId: string; first: boolean }) {
  // The selector builds a new object each time. `useShallow` compares the fields, so a tab is
  // drawn again only when one of them differs, not at every change in the store.
  const { name, dirty, selected, anySelected } = documentStore(
    useShallow(({ docs, active }) => {
      const doc = docs.find(({ id }) => id === documentId);
      return {
        name: doc?.name ?? '',
        dirty: doc?.dirty ?? false,
        selected: active === documentId,
        anySelected: active !== null,
      };
    }),
  );
  const tab = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!selected) return;
    // Waits for the next frame, when the changed classes have taken effect in the layout. If the
    // selection moves on before that, the cleanup cancels the scrolling.
    const frame = requestAnimationFrame(() => tab.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' }));
    return () => cancelAnimationFrame(frame);
  }, [selected]);

  // The Tab key stops at one tab only: the selected one, or the first while the start page is
  // shown. The others are reached with the arrow keys. The closing button is left out of that
  // order and hidden from screen readers, since Delete does the same from the tab.
  return (
    <div
      ref={tab}
      role="presentation"
      className={classes(
        'group relative flex h-9 min-w-0 sm:min-w-[120px] max-w-[240px] flex-1 basis-[200px] items-center rounded-field transition',
        selected ? 'bg-sunken text-ink' : 'text-muted hover:bg-hover hover:text-ink max-sm:hidden',
      )}
    >
      <Tooltip label={dirty ? `${name} (ungespeicherte Änderungen)` : name}>
        <button
          type="button"
          role="tab"
          id={tabId(documentId)}
          aria-selected={selected}
          aria-controls={selected ? WORKSPACE_ID : undefined}
          tabIndex={selected || (first && !anySelected) ? 0 : -1}
          className={classes(
            'flex h-full min-w-0 flex-1 items-center gap-2 rounded-field pl-3 text-left text-label -outline-offset-2',
            selected ? 'pr-8' : 'pr-3',
          )}
          onClick={() => documentStore.getState().activate(documentId)}
          onAuxClick={(event) => event.button === 1 && void closeDocument(documentId)}
          onKeyDown={(event) => handleKey(event, documentId)}
        >
          <span className="truncate">{name}</span>
          {dirty && <span role="img" aria-label="ungespeichert" className="size-2 shrink-0 rounded-full bg-accent" />}
        </button>
      </Tooltip>
      <button
        type="button"
        tabIndex={-1}
        aria-hidden
        title={`${name} schließen`}
        className={classes(
          'absolute right-1.5 grid size-6 place-items-center rounded-full',
          // Beside other tabs it covers the end of the name while the pointer is there.
          selected ? 'hover:bg-line' : 'invisible bg-hover group-hover:visible hover:bg-line',
        )}
        onClick={({ nativeEvent }) => {
          // Where there is a mouse too, a finger counts as hovering, and hits the button before anybody has seen it.
          if (!selected && (nativeEvent as PointerEvent).pointerType === 'touch')
            documentStore.getState().activate(documentId);
          else void closeDocument(documentId);
        }}
      >
        <X className="size-4" aria-hidden />
      </button>
    </div>
  );
}

/** A phone has room for one tab, and elsewhere some may be out of sight: all documents are in this menu. */
function DocumentChooser({ ids, onlyOnPhones }: { ids: string[]; onlyOnPhones: boolean }) {
  // Matched to `ids` by position below, which works because both come from `docs` in the same
  // order.
  const labels = documentStore(
    useShallow(({ docs }) => docs.map(({ name, dirty }) => (dirty ? `● ${name} (ungespeichert)` : name))),
  );
  const active = documentStore((state) => state.active);
  // Stands after the hooks, which have to run at every drawing. A single document that is shown
  // leaves nothing to choose. On the start page the menu stays even for one, since a phone hides
  // tabs that aren't selected.
  if (ids.length === 1 && active) return null;
  return (
    <Menu>
      <MenuTrigger>
        <Button
          size="sm"
          variant="ghost"
          aria-label={`Geöffnete Dokumente: ${ids.length}`}
          styleClass={classes('gap-0.5! px-1.5!', onlyOnPhones && 'sm:hidden')}
        >
          {ids.length}
          <ChevronDown aria-hidden />
        </Button>
      </MenuTrigger>
      <MenuContent align="end">
        <MenuRadioItems
          value={active ?? ''}
          onChange={documentStore.getState().activate}
          options={ids.map((value, index) => ({ value, label: labels[index] }))}
        />
      </MenuContent>
    </Menu>
  );
}

/** CSS pixels that a tab needs at least, with the gap beside it. */
const NARROWEST_TAB = 124;

/** View hook: how many tabs an element has room for. */
function useRoomForTabs() {
  // Until the first measurement there is room for any number, so on wide windows the menu doesn't
  // flash up at the start.
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY);
  // Kept the same between drawings, as React would otherwise detach and attach it each time and
  // start a new observer.
  const observe = useCallback((list: HTMLElement | null) => {
    if (!list) return;
    // Measures the visible width of the list, not that of the tabs scrolled out of it. 800 pixels
    // give 800 / 124 = 6.45, so 6: with seven documents the menu appears on wide windows too.
    const resizing = new ResizeObserver(([{ contentRect }]) => setRoom(Math.floor(contentRect.width / NARROWEST_TAB)));
    resizing.observe(list);
    return () => resizing.disconnect();
  }, []);
  return { room, observe };
}

export function DocumentTabs() {
  // Changes only when documents are added, removed or reordered; a new name or unsaved work
  // redraws just the tab concerned and the menu.
  const ids = documentStore(useShallow(({ docs }) => docs.map(({ id }) => id)));
  const { room, observe } = useRoomForTabs();
  // The tab list comes into the page only with the first document. `observe` is a ref callback and
  // so starts measuring at that moment, whenever it is.
  if (!ids.length) return <div className="flex-1" />;
  return (
    <>
      <div
        ref={observe}
        role="tablist"
        aria-label="Geöffnete Dokumente"
        className="flex min-w-0 flex-1 gap-1 overflow-x-auto [scrollbar-width:none]"
        onWheel={scrollSideways}
      >
        {ids.map((id, index) => (
          <DocumentTab key={id} documentId={id} first={index === 0} />
        ))}
      </div>
      <DocumentChooser ids={ids} onlyOnPhones={ids.length <= room} />
    </>
  );
}
