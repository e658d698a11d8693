/** Work on the page itself, without a tool: hover, double-click, click into a form, selection bar and menu. */

import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { slotHint } from '../../forms/slots/slot-texts.ts';
import { EDITOR_MODE_NONE } from '../../viewer/engine-codes.ts';
import { keepInView } from '../../viewer/overlays/keep-in-view.ts';
import { overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { placementModeStore } from '../../viewer/placing/placement-mode.ts';
import { getViewer } from '../../viewer/registry.ts';
import { pageHitAt } from '../../viewer/selection/page-hit.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { viewStateOf } from '../../viewer/view-store.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { useEditablePages } from '../edit-mode.ts';
import { lineEditStore } from '../line-editor/line-edit.ts';
import type { LineBox } from '../line-editor/line-screen-box.ts';
import { placementGeometry } from '../placement/placement-geometry.ts';
import { PlacementGuide } from '../placement/placement-guide.tsx';
import { textPlacementStore } from '../placement/text-placement.ts';
import { openComment } from '../text-editors/open-text.ts';
import { watchStrayLetters } from '../text-editors/stray-letters.ts';
import { isEntry, isOnText, pointOfHit } from './direct-edit-hits.ts';
import { type DirectView, type Hover, hoveredText } from './hovered-text.ts';
import { dropEarlyPress, openByPress } from './open-by-press.ts';
import { PageContextMenu, type PageMenuRequest } from './page-context-menu.tsx';
import { DirectSelectionBar, editSelectedText, type SelectedText } from './selected-text-bar.tsx';
import { LinkDialog } from './selection-tools.ts';
import { type SelectionPlace, watchSelection } from './watch-selection.ts';
import '../text-editors/text-editors.css';

/** On the view while it can be edited directly: the text then shows a text cursor. */
const ACTIVE_CLASS = 'pv-direct';

/**
 * Keeps the hooks and listeners of DirectEdit out of documents whose pages can't be edited. Once
 * that changes, unmounting runs its cleanup, which ends the listeners.
 */
export function DirectEditController(props: ViewPartProps) {
  return useEditablePages(props.documentId) ? <DirectEdit {...props} /> : null;
}

/**
 * One effect sets up the pointer work for this view and reports through the four states below.
 * Rendering then decides which of them may show, so the listeners needn't know about open editors
 * or menus.
 */
function DirectEdit({ documentId, viewId }: ViewPartProps) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  const isPlacing = placementModeStore(({ byDoc }) => Boolean(byDoc[documentId]));
  const editorMode = viewStateOf(viewId, (view) => view.editorMode);
  // Placing something, another editor mode or the edit tool each take the presses for themselves.
  // The context menu is less strict: of these, it gives way to placing alone.
  const isActive = !isPlacing && editorMode === EDITOR_MODE_NONE && doc?.tool !== 'edit';
  // There a double click picks a word: to mark it, to suggest another, or to redact it.
  const opensText = doc?.tool !== 'comment' && doc?.tool !== 'redact';
  // Neither store is asked for a document here, so a text open anywhere quiets the hover box and
  // the bar of this view too.
  const isWriting = textPlacementStore(({ open }) => open !== null);
  const isEditing = lineEditStore(({ edit }) => edit !== null);

  const [hover, setHover] = useState<Hover | null>(null);
  const [bar, setBar] = useState<SelectionPlace | null>(null);
  const [menu, setMenu] = useState<PageMenuRequest | null>(null);
  const [link, setLink] = useState<PageQuads[] | null>(null);
  const viewer = getViewer(viewId);

  // Runs anew whenever one of its dependencies changes. What depends on a flag, such as
  // `isActive`, is fixed per run, and the signal ends the old listeners before new ones are added.
  useEffect(() => {
    if (!viewer) return;
    const { container } = viewer;
    const listening = new AbortController();
    const { signal } = listening;
    const view: DirectView = { documentId, viewId, viewer, signal, opensText };
    const hideBar = () => setBar(null);
    const hovered = hoveredText(view, setHover);
    const selection = watchSelection(view, isActive, setBar);

    // The boxes are measured for the layout of the moment. After a zoom, a turn or another page
    // arrangement they would lie beside their text.
    const forgetPlaces = () => {
      hovered.clear();
      hideBar();
      selection.forget();
    };
    for (const change of ['scalechanging', 'rotationchanging', 'scrollmodechanged', 'spreadmodechanged']) {
      viewer.eventBus.on(change, forgetPlaces, { signal });
    }
    // Returning before `preventDefault` leaves the browser's own menu in place, as it does for
    // fields and for points off a page.
    const openMenu = (event: MouseEvent) => {
      const { clientX: x, clientY: y, target } = event;
      const hit = isPlacing || isEntry(event) ? null : pageHitAt(container, x, y, target);
      // A finger that rests on text selects it. Some platforms call the pointer of this event a mouse all the same.
      if (!hit || (selection.byFinger() && isOnText(target))) return;
      event.preventDefault();
      const selected = selection.selectedAt(x, y);
      hideBar();
      hovered.clear();
      // The selected parts and text go into the request itself, so the menu works with what was
      // selected when it opened. Without a selection they are empty, not null.
      setMenu({ x, y, hit, parts: selected?.parts ?? [], text: selected?.text ?? '' });
    };
    container.addEventListener('contextmenu', openMenu, { signal });
    // A lifted finger also leaves the container. Clearing then would forget the text that a first
    // tap chose, and a second tap could no longer open it.
    const leave = ({ pointerType }: PointerEvent) => pointerType !== 'touch' && hovered.clear();
    container.addEventListener('pointerleave', leave, { signal });

    if (isActive) {
      container.classList.add(ACTIVE_CLASS);
      // With a button down the pointer is dragging, perhaps to select, and no box should follow.
      // Fingers get their box from `showTapped` instead.
      const follow = (event: PointerEvent) => {
        if (event.buttons === 0 && event.pointerType !== 'touch') hovered.follow(event);
      };
      container.addEventListener('pointermove', follow, { signal });
      openByPress(view, hovered, hideBar);
      watchStrayLetters();
    } else {
      // The previous run may have left a box in the state, which outlives the effect. A press made
      // before this run is dropped as well, since no `openByPress` will pick it up.
      hovered.clear();
      dropEarlyPress(view);
    }
    return () => {
      listening.abort();
      container.classList.remove(ACTIVE_CLASS);
    };
  }, [viewer, documentId, viewId, isActive, isPlacing, opensText]);

  // Stands below the hooks, which React needs in the same order on each render.
  if (!viewer || !doc) return null;

  const clearSelection = () => {
    getSelection()?.removeAllRanges();
    setBar(null);
  };
  // Serves both the bar and the menu, whose request also carries the selected text.
  const editSelection = (selected: SelectedText) => {
    setBar(null);
    editSelectedText(documentId, viewer, selected);
  };

  const isQuiet = !isWriting && !isEditing && !menu;
  // A box belongs to the version it was measured in. If an edit takes the document from 4 to 5, a
  // hover of version 4 fails this test and vanishes without anyone clearing it. A missing hover
  // fails it too.
  const isHovering = hover?.version === doc.version && isQuiet && isActive;
  // Has the same version rule as the hover but doesn't ask `isActive`, which `watchSelection` has
  // been given instead.
  const shownBar = bar?.version === doc.version && isQuiet ? bar : null;
  const geometry = isHovering && 'place' in hover ? placementGeometry(viewId, hover.place) : null;
  return (
    <>
      {createPortal(
        <>
          {isHovering && 'box' in hover && <HoverBox {...hover} />}
          {geometry && hover && 'place' in hover && (
            <PlacementGuide geometry={geometry} label={slotHint(hover.place.slot ?? { kind: 'cell' })} />
          )}
          {shownBar && (
            <DirectSelectionBar
              documentId={documentId}
              viewer={viewer}
              bar={shownBar}
              onEdit={editSelection}
              onLink={setLink}
              onDone={clearSelection}
            />
          )}
        </>,
        overlayRoot(viewer.container),
      )}
      {menu && (
        <PageContextMenu
          documentId={documentId}
          request={menu}
          onClose={() => setMenu(null)}
          onEditSelection={() => editSelection(menu)}
          onLink={() => setLink(menu.parts)}
          onComment={(kind) => {
            const { hit, parts } = menu;
            // The page may have no view by now, and then there is no point to attach a comment to.
            // The selected parts go along for the kind 'comment'; other kinds get the point alone.
            const point = pointOfHit(documentId, hit);
            if (!point) return;
            openComment({ documentId, page: hit.page, point, shift: [0, 0], parts: kind === 'comment' ? parts : [] });
          }}
        />
      )}
      {link && (
        <LinkDialog
          documentId={documentId}
          parts={link}
          onClose={() => {
            // The link's parts came from the selection, so closing the dialog ends that selection
            // and its bar as well.
            setLink(null);
            clearSelection();
          }}
        />
      )}
    </>
  );
}

/**
 * Draws the frame slightly larger than the text: 3 pixels at each side and 2 above and below. A
 * box at left 100 and 200 wide spans 97 to 303. The angle is in radians, and level text gets no
 * transform.
 */
function HoverBox({ box: { left, top, width, height, angle }, isTapped }: { box: LineBox; isTapped?: boolean }) {
  return (
    <div
      className="pv-hover-box"
      title="Doppelklick zum Bearbeiten"
      style={{
        left: left - 3,
        top: top - 2,
        width: width + 6,
        height: height + 4,
        transform: angle ? `rotate(${angle}rad)` : undefined,
      }}
    >
      {isTapped && (
        <span ref={(label) => void (label && keepInView(label))} className="pv-guide-label absolute -top-8 left-0">
          Nochmals tippen zum Bearbeiten
        </span>
      )}
    </div>
  );
}
