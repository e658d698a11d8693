/** Work on the page itself, without a tool: hover, double-click, click into a form, selection bar and menu. */

import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { slotHint } from '../../forms/slots/slot-texts.ts';
import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { clickOfTap, listenForTaps, type Tap } from '../../ui/taps.ts';
import { EDITOR_MODE_NONE } from '../../viewer/engine-codes.ts';
import { keepInView } from '../../viewer/overlays/keep-in-view.ts';
import { offsetInContainer, overlayRoot } from '../../viewer/overlays/overlay-root.ts';
import { takeEarlyPress } from '../../viewer/page-view/early-press.ts';
import { pagesInPlace } from '../../viewer/page-view/freeze-frame.ts';
import {
  dropTypeAhead,
  missTypeAhead,
  startTypeAhead,
  waitBehindTypeAhead,
} from '../../viewer/page-view/type-ahead.ts';
import { CLICK_SLOP, placementModeStore } from '../../viewer/placing/placement-mode.ts';
import { getViewer } from '../../viewer/registry.ts';
import { type PageHit, pageHitAt } from '../../viewer/selection/page-hit.ts';
import { selectedViewerText } from '../../viewer/selection/selection.ts';
import { type PageQuads, selectionQuads } from '../../viewer/selection/selection-quads.ts';
import { viewStateOf } from '../../viewer/view-store.ts';
import { documentStore, getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { useEditablePages } from '../edit-mode.ts';
import { lineEditStore } from '../line-editor/line-edit.ts';
import { type LineBox, linesScreenBox } from '../line-editor/line-screen-box.ts';
import { finishPlacement } from '../placement/finish-placement.ts';
import { placementGeometry } from '../placement/placement-geometry.ts';
import { PlacementGuide } from '../placement/placement-guide.tsx';
import { placementForSlot, type TextPlacement, textPlacementStore } from '../placement/text-placement.ts';
import { editOwnText, openComment, openPlacement } from '../text-editors/open-text.ts';
import {
  isOnText,
  type LineHit,
  lineAtHit,
  openLineAt,
  openSlotAt,
  pointOfHit,
  textCaretAt,
  viewOfHit,
} from './direct-edit-hits.ts';
import { ownTextAt } from './object-hits.ts';
import { PageContextMenu, type PageMenuRequest } from './page-context-menu.tsx';
import { DirectSelectionBar, editSelectedText, type SelectedText, type ShownSelection } from './selected-text-bar.tsx';
import { LinkDialog } from './selection-tools.ts';
import '../text-editors/text-editors.css';

/** On the view while it can be edited directly: the text then shows a text cursor. */
const ACTIVE_CLASS = 'pv-direct';

type Hover = { version: number } & ({ box: LineBox; isTapped?: boolean } | { place: TextPlacement });

type Spot = Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>;

const isTextOpen = () => textPlacementStore.getState().open !== null || lineEditStore.getState().edit !== null;

export function DirectEditController(props: ViewPartProps) {
  return useEditablePages(props.documentId) ? <DirectEdit {...props} /> : null;
}

function DirectEdit({ documentId, viewId }: ViewPartProps) {
  const doc = documentStore(({ docs }) => docs.find(({ id }) => id === documentId));
  const isPlacing = placementModeStore(({ byDoc }) => Boolean(byDoc[documentId]));
  const editorMode = viewStateOf(viewId, (view) => view.editorMode);
  const isActive = !isPlacing && editorMode === EDITOR_MODE_NONE && doc?.tool !== 'edit';
  // There a double click picks a word: to mark it, to suggest another, or to redact it.
  const opensText = doc?.tool !== 'comment' && doc?.tool !== 'redact';
  const isWriting = textPlacementStore(({ open }) => open !== null);
  const isEditing = lineEditStore(({ edit }) => edit !== null);

  const [hover, setHover] = useState<Hover | null>(null);
  const [bar, setBar] = useState<(ShownSelection & { version: number }) | null>(null);
  const [menu, setMenu] = useState<PageMenuRequest | null>(null);
  const [link, setLink] = useState<PageQuads[] | null>(null);
  /** A right-click may clear the selection before its menu opens. */
  const lastSelection = useRef<(SelectedText & { rects: DOMRect[]; version: number }) | null>(null);
  /** The last press. */
  const byFinger = useRef(false);
  const viewer = getViewer(viewId);

  useEffect(() => {
    if (!viewer) return;
    const { container } = viewer;
    const listening = new AbortController();
    const { signal } = listening;
    let isPressed = false;
    let pressedAt: [x: number, y: number] | null = null;
    let frame = 0;
    /** Answers to an older move don't count. */
    let moves = 0;
    const version = () => getDocument(documentId)?.version ?? 0;
    const hitOf = (event: Spot) => pageHitAt(container, event.clientX, event.clientY, event.target);
    const isEntry = (event: Pick<Event, 'target'>) =>
      event.target instanceof Element && isTextEntryTarget(event.target);
    /** What a first tap chooses and a second one opens. */
    let tapped: Promise<LineHit | null> | null = null;
    const clearHover = () => {
      moves++;
      tapped = null;
      cancelAnimationFrame(frame);
      setHover(null);
    };
    const listen = <Type extends keyof HTMLElementEventMap>(
      type: Type,
      listener: (event: HTMLElementEventMap[Type]) => void,
    ) => container.addEventListener(type, listener, { signal });

    const updateBar = () => {
      const selection = getSelection();
      const anchor = selection?.anchorNode;
      const element = anchor instanceof Element ? anchor : (anchor?.parentElement ?? null);
      const parts = selection?.isCollapsed === false && !isTextEntryTarget(element) ? selectionQuads(viewId) : [];
      if (!selection || parts.length === 0 || isTextOpen()) return setBar(null);
      const rect = selection.getRangeAt(0).getBoundingClientRect();
      const root = overlayRoot(container).getBoundingClientRect();
      const middle = rect.left + rect.width / 2;
      const place = { x: middle - root.left, y: rect.top - root.top, height: rect.height, byFinger: byFinger.current };
      setBar({ ...place, parts, text: selectedViewerText(viewId), version: version() });
    };

    const showHover = async (event: PointerEvent, move: number) => {
      const hit = event.target instanceof Element && event.target.closest('.page') ? hitOf(event) : null;
      if (!hit || isTextOpen()) return clearHover();
      const slot = settingsStore.getState().clickToFill ? await openSlotAt(documentId, hit) : null;
      if (move !== moves) return;
      if (slot) return setHover({ place: placementForSlot(documentId, hit.page, slot), version: version() });
      const found = opensText && isOnText(event.target) ? await lineAtHit(documentId, hit) : null;
      if (move !== moves) return;
      if (!found) return setHover(null);
      const offset = offsetInContainer(container, found.view.div);
      setHover({ box: linesScreenBox(found.view.viewport, found.paragraph, offset), version: version() });
    };

    const fill = async (event: Spot, isEarly = false) => {
      const answerLater = () => {
        const target = document.elementFromPoint(event.clientX, event.clientY);
        if (!signal.aborted && !target?.closest('.pv-text-edit'))
          void fill({ clientX: event.clientX, clientY: event.clientY, target });
      };
      if (!isEarly && waitBehindTypeAhead(answerLater)) return true;
      // A place that opened by itself between press and release would take the keys.
      if (textPlacementStore.getState().open) void finishPlacement();
      const isAwaited = startTypeAhead(isEarly);
      if (!hitOf(event)) await pagesInPlace(container, signal);
      const hit = hitOf(event);
      const slot = hit && (await openSlotAt(documentId, hit));
      if (!isAwaited()) return true;
      if (!slot || getSelection()?.isCollapsed === false) {
        missTypeAhead();
        return false;
      }
      clearHover();
      openPlacement(placementForSlot(documentId, hit.page, slot));
      return true;
    };
    const canFill = ({ target }: Spot) => {
      if (!(target instanceof Element) || isEntry({ target }) || !settingsStore.getState().clickToFill) return false;
      const isSwapping = target === container && container.querySelector('.pv-freeze') !== null;
      return (target.closest('.page') || isSwapping) && !target.closest('.annotationLayer section, a, button');
    };

    const openText = async (spot: Spot, hit: PageHit, record: OpenDocument) => {
      const caret = textCaretAt(spot);
      const own = await ownTextAt(record, hit, viewOfHit(documentId, hit)).catch(() => null);
      clearHover();
      setBar(null);
      if (!own) return openLineAt(documentId, hit, { caret });
      getSelection()?.removeAllRanges();
      editOwnText(documentId, own);
    };
    const answerTap = async (tap: Tap) => {
      const [hit, record] = [hitOf(tap), getDocument(documentId)];
      if (!hit || !record || isEntry(tap) || getSelection()?.isCollapsed === false) return;
      const before = tapped;
      clearHover();
      // Looked up at once, so that a quick second tap finds the first one's text.
      const finding = opensText && isOnText(tap.target) ? lineAtHit(documentId, hit) : null;
      tapped = finding;
      await clickOfTap();
      if (canFill(tap) && (await fill(tap))) return;
      const [found, chosen] = await Promise.all([finding, before]);
      if (!found || tapped !== finding || isTextOpen() || getSelection()?.isCollapsed === false) return;
      if (found.paragraph[0] === chosen?.paragraph[0]) return openText(tap, hit, record);
      const offset = offsetInContainer(container, found.view.div);
      const box = linesScreenBox(found.view.viewport, found.paragraph, offset);
      setHover({ box, isTapped: true, version: version() });
    };

    listen('pointerleave', ({ pointerType }) => pointerType !== 'touch' && clearHover());
    // What was measured on the screen no longer lies where it did.
    const forgetSelection = () => {
      lastSelection.current = null;
    };
    const forgetPlaces = () => {
      clearHover();
      setBar(null);
      forgetSelection();
    };
    listen('scroll', forgetSelection);
    for (const change of ['scalechanging', 'rotationchanging', 'scrollmodechanged', 'spreadmodechanged']) {
      viewer.eventBus.on(change, forgetPlaces, { signal });
    }
    listen('pointerdown', (event) => {
      if (event.target instanceof Element && event.target.closest('.pv-selection-bar')) return;
      isPressed = true;
      byFinger.current = event.pointerType === 'touch';
      pressedAt = event.button === 0 ? [event.clientX, event.clientY] : null;
      setBar(null);
    });
    // A drag may end beside the view, and a finger that selects is taken over by the platform.
    const release = () => {
      // The selection is final only after this event.
      if (isPressed && isActive) setTimeout(updateBar);
      isPressed = false;
    };
    document.addEventListener('pointerup', release, { signal });
    document.addEventListener('pointercancel', release, { signal });
    listen('pointerup', (event) => {
      if (!isActive || event.pointerType === 'touch') return;
      const start = pressedAt;
      pressedAt = null;
      if (!start || !canFill(event)) return;
      if (Math.hypot(event.clientX - start[0], event.clientY - start[1]) > CLICK_SLOP) return;
      if (getSelection()?.isCollapsed !== false) void fill(event);
    });
    listen('contextmenu', (event) => {
      const hit = isPlacing || isEntry(event) ? null : hitOf(event);
      // A finger that rests on text selects it. Some platforms call the pointer of this event a mouse all the same.
      if (!hit || (byFinger.current && isOnText(event.target))) return;
      event.preventDefault();
      const parts = selectionQuads(viewId);
      const last = lastSelection.current?.version === version() ? lastSelection.current : null;
      const isOnLast = last?.rects.some(
        ({ left, right, top, bottom }) =>
          event.clientX >= left - 2 &&
          event.clientX <= right + 2 &&
          event.clientY >= top - 2 &&
          event.clientY <= bottom + 2,
      );
      const selected = parts.length > 0 ? { parts, text: selectedViewerText(viewId) } : isOnLast ? last : null;
      setBar(null);
      clearHover();
      setMenu({ x: event.clientX, y: event.clientY, hit, parts: selected?.parts ?? [], text: selected?.text ?? '' });
    });
    document.addEventListener(
      'selectionchange',
      () => {
        const selection = getSelection();
        if (!selection || selection.isCollapsed) return setBar(null);
        if (!container.contains(selection.anchorNode)) return;
        const parts = selectionQuads(viewId);
        if (parts.length === 0) return;
        const rects = [...selection.getRangeAt(0).getClientRects()];
        lastSelection.current = { parts, text: selectedViewerText(viewId), rects, version: version() };
        if (!isPressed && isActive) updateBar();
      },
      { signal },
    );

    if (isActive) {
      container.classList.add(ACTIVE_CLASS);
      listen('pointermove', (event) => {
        if (event.buttons !== 0 || event.pointerType === 'touch') return;
        moves++;
        const move = moves;
        cancelAnimationFrame(frame);
        frame = requestAnimationFrame(() => void showHover(event, move).catch(console.error));
      });
      /** `isAwaited` as for what is typed meanwhile, which is for the text that opens. */
      const openByDoubleClick = async (event: Spot, isAwaited = () => false) => {
        let spot = event;
        if (!isOnText(event.target) && container.querySelector('.pv-freeze') !== null) {
          isAwaited = startTypeAhead();
          await pagesInPlace(container, signal);
          if (!isAwaited()) return;
          const { clientX, clientY } = event;
          spot = { clientX, clientY, target: document.elementFromPoint(clientX, clientY) };
        }
        const [hit, record] = [hitOf(spot), getDocument(documentId)];
        if (hit && record && isOnText(spot.target) && !isEntry(spot)) await openText(spot, hit, record);
        if (isAwaited() && !textPlacementStore.getState().open) missTypeAhead();
      };
      listen('dblclick', (event) => {
        if (!opensText || isEntry(event)) return;
        const { clientX, clientY } = event;
        const answerLater = () => {
          const target = document.elementFromPoint(clientX, clientY);
          if (!signal.aborted) void openByDoubleClick({ clientX, clientY, target }, startTypeAhead());
        };
        if (waitBehindTypeAhead(answerLater)) return;
        if (isOnText(event.target)) event.preventDefault();
        void openByDoubleClick(event);
      });
      const onTap = (tap: Tap) => {
        if (!tap.isHeld && !tap.isDouble && !tap.isUsed) void answerTap(tap).catch(console.error);
        return false;
      };
      listenForTaps(container, onTap, signal);
    } else clearHover();
    const early = takeEarlyPress(container);
    if (early && isActive && canFill(early)) void fill(early, true);
    else if (early) dropTypeAhead();

    return () => {
      listening.abort();
      cancelAnimationFrame(frame);
      container.classList.remove(ACTIVE_CLASS);
    };
  }, [viewer, documentId, viewId, isActive, isPlacing, opensText]);

  if (!viewer || !doc) return null;

  const clearSelection = () => {
    getSelection()?.removeAllRanges();
    setBar(null);
  };
  const editSelection = (selected: SelectedText) => {
    setBar(null);
    editSelectedText(documentId, viewer, selected);
  };

  const isQuiet = !isWriting && !isEditing && !menu;
  const isHovering = hover?.version === doc.version && isQuiet && isActive;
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
            setLink(null);
            clearSelection();
          }}
        />
      )}
    </>
  );
}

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
