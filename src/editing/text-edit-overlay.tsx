/** While the edit tool is open, each drawn page gets a layer: its lines as buttons, or a sheet to write new text on. */

import { type MouseEvent, type Ref, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { loadPageSlots, type PageSlots } from '../forms/slots/page-slots.ts';
import { slotHint } from '../forms/slots/slot-texts.ts';
import { useLoaded } from '../ui/use-loaded.ts';
import { drawnPages, usePageMovements } from '../viewer/overlays/drawn-pages.ts';
import { offsetInContainer, overlayRoot } from '../viewer/overlays/overlay-root.ts';
import {
  hasTypedAhead,
  isBoxAwaited,
  missTypeAhead,
  startTypeAhead,
} from '../viewer/page-view/text-boxes/type-ahead.ts';
import { getPageView, getViewer } from '../viewer/registry.ts';
import { caretRangeAt } from '../viewer/selection/selection.ts';
import { documentStore, getDocument, type OpenDocument } from '../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../workspace/tools/contributions.ts';
import { wordAtSelection } from './direct/word-at-selection.ts';
import { useEditMode } from './edit-mode.ts';
import { editToolStore } from './edit-tool-store.ts';
import { findEditedLines } from './existing-text/cell-paragraph.ts';
import { loadPageTextLines } from './existing-text/page-text-lines.ts';
import { noteKeyboardLine, useKeyboardLine } from './line-editor/keyboard-line.ts';
import { linesScreenBox } from './line-editor/line-screen-box.ts';
import { loadOwnTexts, ownTextAtPoint } from './own-text/own-text-hits.ts';
import { placementGeometry } from './placement/placement-geometry.ts';
import { PlacementGuide } from './placement/placement-guide.tsx';
import { placementAt, type TextPlacement, textPlacementStore } from './placement/text-placement.ts';
import { editOwnText, openLines, openPlacement } from './text-editors/open-text.ts';
import { openWhenTyped } from './text-editors/typing-on.ts';
import { keepWaitingPresses } from './text-editors/waiting-presses.ts';
import './text-editors/text-editors.css';

/** On the view: the layers above the pages take no pointer events. */
const ACTIVE_CLASS = 'pv-textedit';

/**
 * Draws nothing while the mode is empty or 'image', so TextLayers only ever gets 'text' or 'add'.
 * Unmounting TextLayers here is also what runs its cleanup and takes ACTIVE_CLASS off the view
 * again.
 */
export function TextEditOverlay({ documentId, viewId }: ViewPartProps) {
  const mode = useEditMode(documentId);
  return mode && mode !== 'image' ? <TextLayers documentId={documentId} viewId={viewId} mode={mode} /> : null;
}

/**
 * Puts one layer over each drawn page, through a portal into the viewer's overlay root. The mode
 * picks the kind of layer; the document comes from the store, so a change to it draws the layers
 * again.
 */
function TextLayers({ documentId, viewId, mode }: ViewPartProps & { mode: 'text' | 'add' }) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  usePageMovements(viewId);
  const viewer = getViewer(viewId);

  useEffect(() => {
    const container = viewer?.container;
    if (!container) return undefined;
    // One controller per pairing of document and viewer. Its signal goes to keepWaitingPresses,
    // and the cleanup aborts it together with removing the class, so nothing of the old view stays
    // behind when either changes.
    const closing = new AbortController();
    container.classList.add(ACTIVE_CLASS);
    keepWaitingPresses(documentId, container, closing.signal);
    return () => {
      closing.abort();
      container.classList.remove(ACTIVE_CLASS);
    };
  }, [documentId, viewer]);

  // This return has to stay below the hooks: React needs them to run in the same order on each
  // drawing, with or without a viewer.
  if (!viewer || !doc) return null;
  const Layer = mode === 'text' ? PageLines : PageSheet;
  // The version in the key makes React throw a layer away when the document changes. PageLines
  // depends on that: it loads its lines with an empty dependency list and would otherwise go on
  // showing buttons for the old text.
  return createPortal(
    drawnPages(viewId).map(({ page, element }) => (
      <Layer key={`${doc.version}-${page}`} doc={doc} page={page} pageElement={element} />
    )),
    overlayRoot(viewer.container),
  );
}

interface PageLayerProps {
  doc: OpenDocument;
  /** 1-based. */
  page: number;
  pageElement: HTMLElement;
}

/** In the text of the page, over which the line's button lies. */
function caretBeneath(event: MouseEvent): Range | null {
  // Call this while the click is still being handled, because currentTarget is gone afterwards.
  // The button is hidden just long enough for the lookup at the pointer to reach the text under
  // it; nothing is painted in between. The empty string removes the inline value again.
  const { style } = event.currentTarget as HTMLElement;
  style.visibility = 'hidden';
  const caret = caretRangeAt(event);
  style.visibility = '';
  return caret;
}

/** Every line of the page as a button that opens it. */
function PageLines({ doc, page, pageElement }: PageLayerProps) {
  // The layer is made anew for every version.
  const text = useLoaded(() => loadPageTextLines(doc, page), []).value;
  // Buttons by the index of their line in text.lines. The ref callbacks below fill the array.
  const lineButtons = useKeyboardLine(doc.id, page, text?.lines);
  const paragraph = editToolStore((state) => state.paragraph);

  const viewer = getViewer(doc.id);
  const view = getPageView(viewer, page);
  if (!text || !viewer || !view) return null;
  const offset = offsetInContainer(viewer.container, pageElement);
  const { lines, items, elements, barriers, ownTexts } = text;
  // Shared by the page's own lines and the added texts. `on` may hold several line shapes, which
  // get one button around them, turned by the angle in radians.
  const button = (
    key: string,
    label: string,
    on: Parameters<typeof linesScreenBox>[1],
    open: (event: MouseEvent) => void,
    ref?: Ref<HTMLButtonElement>,
  ) => {
    const { left, top, width, height, angle } = linesScreenBox(view.viewport, on, offset);
    return (
      <button
        key={key}
        ref={ref}
        type="button"
        aria-label={`Text bearbeiten: ${label}`}
        className="pv-line-button"
        style={{ left, top, width, height, transform: `rotate(${angle}rad)` }}
        onClick={open}
      />
    );
  };
  return (
    <>
      {lines.map((line, index) =>
        button(
          `line-${index}`,
          line.text,
          [line],
          (event) => {
            // A click from the keyboard has a detail of 0, while presses of the mouse count from
            // 1. The line is remembered by its origin rather than its index.
            if (event.detail === 0) noteKeyboardLine({ documentId: doc.id, page, origin: line.origin });
            const edited = paragraph ? findEditedLines(lines, line, barriers) : [line];
            // A double click means the word, as everywhere. Typing would else replace the whole line.
            const caret = event.detail === 2 ? caretBeneath(event) : null;
            // A single click passes a null caret. When no word is found, null turns into undefined
            // and openLines gets no selection.
            const selectAt = wordAtSelection(caret, edited, items, elements) ?? undefined;
            void openLines({ documentId: doc.id, page, lines: edited, line, items, paragraph, selectAt });
          },
          (element) => {
            // This function is new on each drawing, so React calls it with null and then with the
            // element again; the entry is also null once the button is gone.
            lineButtons[index] = element;
          },
        ),
      )}
      {ownTexts.map(({ text: own, runs }) => {
        // Without runs there is no place on the page to lay a button over.
        if (runs.length === 0) return null;
        // Brings the runs into the shape that linesScreenBox takes for lines. The width is the
        // straight distance from start to end, so it also holds for slanted text: from (100, 700)
        // to (130, 740) it is 50.
        const drawn = runs.map(({ origin, end, dir, userSize }) => ({
          origin: [...origin] as [number, number],
          dir: [...dir] as [number, number],
          width: Math.hypot(end[0] - origin[0], end[1] - origin[1]),
          size: userSize,
        }));
        return button(`own-${own.id}`, own.text, drawn, () => editOwnText(doc.id, own));
      })}
    </>
  );
}

/** The whole page takes clicks; each shows first where the text would go. */
function PageSheet({ doc, page, pageElement }: PageLayerProps) {
  const [hover, setHover] = useState<TextPlacement | null>(null);
  const isOpen = textPlacementStore(({ open }) => open !== null);
  // Counts moves and leavings of the pointer, so that an answer which arrives late can be told
  // from the newest one. A ref, because counting must not draw anything.
  const pointer = useRef(0);
  /** The press that ends one text begins the next at once only in a cell or slot, elsewhere when the person types on. */
  const endsText = useRef(false);
  // Listens on the window in the capture phase, ahead of the document listeners with which
  // usePressOutside ends an editor. By the time of the click the text may be closed already, and
  // the store could no longer tell that this press ended it.
  useEffect(() => {
    const note = () => {
      endsText.current = textPlacementStore.getState().open !== null;
    };
    window.addEventListener('pointerdown', note, true);
    return () => window.removeEventListener('pointerdown', note, true);
  }, []);
  const viewer = getViewer(doc.id);
  const view = getPageView(viewer, page);
  if (!viewer || !view) return null;

  // Finds what lies under the pointer: the place for new text and, if there is one, the added
  // text. The event's fields are taken before the first await, since currentTarget does not
  // outlast the handler.
  const readAt = async ({ clientX, clientY, currentTarget }: MouseEvent) => {
    const { left, top } = currentTarget.getBoundingClientRect();
    const [x, y] = view.viewport.convertToPdfPoint(clientX - left, clientY - top);
    // The store may hold a newer state of the document than the one this layer was drawn with.
    const shown = getDocument(doc.id) ?? doc;
    // Each load catches its own failure, so a page whose slots or added texts cannot be read still
    // yields a place.
    const [slots, ownTexts] = await Promise.all([
      loadPageSlots(shown, page).catch((): PageSlots | null => null),
      loadOwnTexts(shown, page).catch(() => []),
    ]);
    // The place comes first because it decides about the added text: on a slot of kind 'check'
    // that text is ignored.
    const place = placementAt(doc.id, slots, page, x, y, view.pdfPageRotate);
    // Whoever presses a text that was added means to change it: another one would be printed across it.
    const own = place.slot?.kind === 'check' ? null : ownTextAtPoint(ownTexts, [x, y]);
    return { place, own };
  };
  const offset = offsetInContainer(viewer.container, pageElement);
  const geometry = hover && !isOpen && placementGeometry(doc.id, hover);
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a place on a page can only be shown with a pointer */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
      <div
        className="pv-text-sheet absolute cursor-text"
        style={{ left: offset.x, top: offset.y, width: pageElement.clientWidth, height: pageElement.clientHeight }}
        onPointerMove={async (event) => {
          if (event.pointerType === 'touch') return;
          pointer.current++;
          const move = pointer.current;
          const { place, own } = await readAt(event);
          // Example: move 5 is still loading when the pointer leaves and raises the count to 6.
          // The answer for 5 is then dropped, and the guide does not come back.
          if (move === pointer.current) setHover(own ? null : place);
        }}
        onPointerLeave={() => {
          pointer.current++;
          setHover(null);
        }}
        onClick={async (event) => {
          // Begun before the await, and asked again after it: if the answer is no by then, this
          // click opens nothing.
          const isAwaited = startTypeAhead(isBoxAwaited(doc.id), doc.id);
          const { place, own } = await readAt(event);
          if (!isAwaited()) return;
          // After a press that ended a text, and outside a cell, nothing opens at once unless
          // letters were typed meanwhile and no added text was hit. A free place then waits for
          // typing; an added text stays closed. In a cell, or when no text was open, the click
          // opens its target directly.
          if (endsText.current && !place.cell && !(hasTypedAhead() && !own)) {
            missTypeAhead();
            if (!own) openWhenTyped(() => openPlacement(place));
          } else if (own) await editOwnText(doc.id, own);
          else openPlacement(place);
        }}
      />
      {geometry && <PlacementGuide geometry={geometry} label={slotHint(hover.slot ?? { kind: 'cell' })} />}
    </>
  );
}
