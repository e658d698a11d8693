/** The scrolling page view of one open document. It stays mounted through edits and keeps its place in the document. */

import { memo, useLayoutEffect, useRef, useState } from 'react';
import { restoreXfaLayer } from '../pdf/xfa/loaded-layer.ts';
import { latePart } from '../ui/late-view.tsx';
import { useLoaded } from '../ui/use-loaded.ts';
import { documentStore, getDocument, type OpenDocument } from '../workspace/documents/document-store.ts';
import { hasDrawings } from '../workspace/documents/drawing-steps.ts';
import { commitAnnotations } from '../workspace/documents/edit-document.ts';
import { registerInputFinisher, registerView } from '../workspace/documents/pending-input.ts';
import { printDocument } from '../workspace/files/saving/print-pdf.ts';
import { settingsStore } from '../workspace/settings/settings.ts';
import { contributed } from '../workspace/tools/contributed.ts';
import {
  EDITOR_MODE_NONE,
  FIND_STATES,
  SCALE_KEYWORDS,
  SCROLL_MODE_CODES,
  SCROLL_MODES,
  SPREAD_MODE_CODES,
  SPREAD_MODES,
} from './engine-codes.ts';
import { completeAnnotationLayer, completeXfaLayer } from './page-view/annotation-labels.ts';
import { keepChoices } from './page-view/fields/chosen-entries.ts';
import { recordFieldSteps } from './page-view/fields/record-field-steps.ts';
import { guardFieldsBeside } from './page-view/fields-beside.ts';
import { freezeViewerFrame } from './page-view/freeze-frame.ts';
import { zoomByGestures } from './page-view/gesture-zoom.ts';
import { closeMediaPlayers } from './page-view/media-player.ts';
import { tickNearby } from './page-view/near-ticks.ts';
import { keepNotesInView } from './page-view/notes-in-view.ts';
import { holdPageFocus } from './page-view/page-focus.ts';
import { releaseLeftPages } from './page-view/page-memory.ts';
import { readPages, waitForFirstPage } from './page-view/read-pages.ts';
import { type KeptSelection, restoreSelection, takeSelection } from './page-view/selection-keeper.ts';
import { turnSinglePages } from './page-view/single-page-turning.ts';
import { keepTextLayersStill } from './page-view/still-text-layers.ts';
import { keepEarlyPress } from './page-view/text-boxes/early-press.ts';
import { endEditing } from './page-view/text-boxes/late-text-boxes.ts';
import { keepTypedLayers, typeIntoLoneFields } from './page-view/text-boxes/typed-fields.ts';
import { typeOnInTextBox } from './page-view/text-boxes/writing-text-boxes.ts';
import {
  hasLeftPosition,
  passPositionOn,
  rememberPosition,
  restorePosition,
  returnToPosition,
  takePosition,
  type ViewerPosition,
} from './page-view/viewer-position.ts';
import { createViewer } from './page-view/viewer-setup.ts';
import {
  type EditorManager,
  getViewer,
  type PageView,
  registerViewer,
  unregisterViewer,
  type ViewerEntry,
} from './registry.ts';
import { copyLongSelections } from './selection/copy-text.ts';
import { isSelecting, keepLateSelections } from './selection/late-selection.ts';
import { selectToLineEnds } from './selection/line-ends.ts';
import { useSettledProxy } from './settled-proxy.ts';
import { leaveFullscreen } from './toolbar/fullscreen.ts';
import { zoomForFields } from './typing-zoom.ts';
import { followBrowserUndo } from './undo-commands.ts';
import { restoreLayers } from './view-commands.ts';
import { viewStateOf, viewStore } from './view-store.ts';
import './page-view/viewer.css';

interface PageViewerProps {
  /**
   * Key the component by the document's id: what scrolls, is selected or was left over the pages must not reach another
   * document.
   */
  doc: OpenDocument;
  /** Absent for the document's main view, which also keeps the document's current page. */
  viewId?: string;
}

/** What a view does between two documents. */
interface Swap {
  position: ViewerPosition;
  /** The old pages stay in sight until the new ones are drawn. */
  frozen: boolean;
  selection: KeptSelection | null;
}

/** Pages have no place in the view until their zoom is known: the browser lays out hundreds of them once, not twice. */
const UNSIZED = 'pv-unsized';

/** Page and layout of a document that the view shows for the first time. */
function openPosition({ viewer, container }: ViewerEntry, startPage: number): void {
  const { openZoom, openLayout } = settingsStore.getState();
  // There is no place to scroll to yet.
  viewer.scrollPageIntoView = () => {};
  viewer.currentScaleValue = openZoom;
  delete (viewer as Partial<typeof viewer>).scrollPageIntoView;
  container.classList.remove(UNSIZED);
  viewer.scrollMode = openLayout === 'single' ? SCROLL_MODE_CODES.page : SCROLL_MODE_CODES.vertical;
  viewer.spreadMode = openLayout === 'spread' ? SPREAD_MODE_CODES.odd : SPREAD_MODE_CODES.none;
  container.scrollTop = 0;
  if (startPage > 1) viewer.currentPageNumber = Math.min(startPage, viewer.pagesCount);
}

interface EditingState {
  hasSomethingToUndo: boolean;
  hasSomethingToRedo: boolean;
}

/** Milliseconds. The engine counts the matches anew after each page, and a book has a thousand. */
const COUNT_PAUSE = 100;

/** Writes what the engine reports into the view's state. */
function followEngine(entry: ViewerEntry, viewId: string, documentId: string): void {
  const { eventBus, viewer } = entry;
  const record = (patch: Parameters<ReturnType<typeof viewStore.getState>['set']>[1]) =>
    viewStore.getState().set(viewId, patch);
  const findState = () => viewStore.getState().views[viewId]?.find.state;

  eventBus.on('annotationeditoruimanager', ({ uiManager }: { uiManager: EditorManager }) => {
    entry.editor = uiManager;
    // Every version of the document begins without an editor, and the engine doesn't say so.
    record({ editorMode: EDITOR_MODE_NONE, editorUndo: false, editorRedo: false });
  });
  eventBus.on('editingstateschanged', ({ details }: { details: EditingState }) =>
    record({ editorUndo: details.hasSomethingToUndo, editorRedo: details.hasSomethingToRedo }),
  );
  eventBus.on('pagechanging', ({ pageNumber }: { pageNumber: number }) => {
    record({ page: pageNumber });
    if (viewId === documentId && getDocument(documentId)?.page !== pageNumber) {
      documentStore.getState().patch(documentId, { page: pageNumber });
    }
  });
  eventBus.on('scalechanging', ({ scale, presetValue }: { scale: number; presetValue?: string }) =>
    record({ scale, scaleValue: presetValue ?? String(scale) }),
  );
  eventBus.on('rotationchanging', ({ pagesRotation, pageNumber }: { pagesRotation: number; pageNumber: number }) => {
    record({ rotation: pagesRotation });
    // Turned pages have other heights, and the view would stand on another one.
    viewer.currentPageNumber = pageNumber;
  });
  eventBus.on('scrollmodechanged', ({ mode }: { mode: number }) => record({ scroll: SCROLL_MODES[mode] }));
  eventBus.on('spreadmodechanged', ({ mode }: { mode: number }) => record({ spread: SPREAD_MODES[mode] }));
  eventBus.on('annotationeditormodechanged', ({ mode }: { mode: number }) => record({ editorMode: mode }));
  let counting: ReturnType<typeof setTimeout> | undefined;
  let count = { current: 0, total: 0 };
  eventBus.on('updatefindmatchescount', ({ matchesCount }: { matchesCount: typeof count }) => {
    count = { ...matchesCount };
    counting ??= setTimeout(() => {
      counting = undefined;
      const state = findState();
      // Without a state the view has closed.
      if (state) record({ find: { ...count, state: state === 'idle' ? 'found' : state } });
    }, COUNT_PAUSE);
  });
  eventBus.on('updatefindcontrolstate', ({ state, matchesCount }: { state: number; matchesCount: typeof count }) => {
    clearTimeout(counting);
    counting = undefined;
    record({ find: { ...matchesCount, state: FIND_STATES[state] ?? 'idle' } });
  });
  eventBus.on('namedaction', ({ action }: { action: string }) => {
    if (action === 'Print' && getDocument(documentId)) void printDocument(documentId);
  });
  eventBus.on('annotationlayerrendered', ({ source }: { source: PageView }) => completeAnnotationLayer(source));
  eventBus.on('xfalayerrendered', ({ source }: { source: PageView }) => {
    completeXfaLayer(source);
    if (viewer.pdfDocument) restoreXfaLayer(viewer.pdfDocument, source.div);
  });
}

/** The next view of the document shows only the drawings that its bytes hold. */
async function writeDrawings(documentId: string): Promise<void> {
  const record = getDocument(documentId);
  if (!record || !hasDrawings(record) || !(await commitAnnotations(documentId))) return;
  const written = getDocument(documentId);
  if (written) passPositionOn(record.proxy, written.proxy);
}

export function PageViewer({ doc, viewId = doc.id }: PageViewerProps) {
  const containerRef = useRef<HTMLDivElement>(null);
  const pagesRef = useRef<HTMLDivElement>(null);
  const swap = useRef<Swap | null>(null);
  const documentId = doc.id;
  const isMain = viewId === documentId;

  // Layout effects, so that the engine begins before the rest of the window is painted.
  useLayoutEffect(() => {
    const container = containerRef.current!;
    const closing = new AbortController();
    // The engine measures a container that stands in the window, which would lay out everything around it for nothing.
    const frame = container.parentElement!;
    container.remove();
    const entry = createViewer(container, pagesRef.current!, closing.signal);
    frame.prepend(container);
    const { viewer, eventBus, linkService } = entry;
    registerViewer(viewId, entry);
    followEngine(entry, viewId, documentId);
    releaseLeftPages(entry);
    keepTextLayersStill(entry);
    keepTypedLayers(entry);
    typeIntoLoneFields(container, closing.signal);
    recordFieldSteps(entry, documentId, closing.signal);
    followBrowserUndo(container, documentId, closing.signal);
    guardFieldsBeside(entry, closing.signal);
    keepChoices(entry, closing.signal);
    readPages(entry);
    zoomByGestures(entry, closing.signal);
    zoomForFields(entry, closing.signal);
    tickNearby(container, closing.signal);
    selectToLineEnds(container, closing.signal);
    copyLongSelections(entry, closing.signal);
    keepLateSelections(container, closing.signal);
    keepNotesInView(container, closing.signal);
    turnSinglePages(entry, closing.signal);
    closeMediaPlayers(container, closing.signal);
    if (isMain) keepEarlyPress(container, closing.signal);

    // The size of the view that the pages were last fitted to. An edit brings back their old zoom and fits nothing.
    let fitted = '';
    const viewSize = () => `${container.clientWidth} ${container.clientHeight}`;

    eventBus.on('pagesinit', () => {
      const last = swap.current;
      swap.current = null;
      if (last) restorePosition(entry, last.position, last.frozen);
      else {
        const startPage = isMain ? (getDocument(documentId)?.page ?? 1) : 1;
        if (!isMain || !returnToPosition(entry, startPage)) openPosition(entry, startPage);
        fitted = viewSize();
        // The arrow keys scroll a newly shown document at once.
        if (document.activeElement === document.body) container.focus({ preventScroll: true });
      }
      if (last?.selection) restoreSelection(entry, last.selection);
      void restoreLayers(viewId);
      viewStore.getState().set(viewId, {
        pages: viewer.pagesCount,
        page: viewer.currentPageNumber,
        scaleValue: viewer.currentScaleValue,
        ready: true,
      });
    });

    // Taking away an element that has the focus would also lay out the half-changed window.
    const dropFocus = documentStore.subscribe(({ active }, before) => {
      if (active !== before.active && document.activeElement === container) container.blur();
    });

    const dropFinisher = registerInputFinisher((proxy, typingGoesOn) => {
      if (viewer.pdfDocument !== proxy || !entry.editor) return;
      if (!typingGoesOn || !typeOnInTextBox(entry.editor)) endEditing(entry, documentId);
    });

    const dropView = registerView((proxy) => viewer.pdfDocument === proxy);

    let frameRequest = 0;
    const resizing = new ResizeObserver(() => {
      // The first call only tells the size at the beginning.
      if (viewSize() === fitted) return;
      fitted = viewSize();
      cancelAnimationFrame(frameRequest);
      frameRequest = requestAnimationFrame(() => {
        const value = viewer.currentScaleValue;
        if (!viewer.pdfDocument || !SCALE_KEYWORDS.has(value)) return;
        // The engine notes a jump one frame late, and would go back to the page before it.
        viewer.update();
        viewer.currentScaleValue = value;
      });
    });
    resizing.observe(container);

    return () => {
      dropFocus();
      dropFinisher();
      dropView();
      resizing.disconnect();
      cancelAnimationFrame(frameRequest);
      unregisterViewer(viewId);
      swap.current = null;
      leaveFullscreen(entry);
      if (isMain) rememberPosition(entry);
      entry.editor?.endCurrentEditing();
      void writeDrawings(documentId);
      viewer.setDocument(null as never);
      linkService.setDocument(null);
      closing.abort();
      viewStore.getState().drop(viewId);
    };
  }, [viewId, documentId, isMain]);

  const proxy = useSettledProxy(doc);
  useLayoutEffect(() => {
    const entry = getViewer(viewId);
    if (!entry || entry.viewer.pdfDocument === proxy) return;
    const { viewer, container, linkService } = entry;
    if (viewer.pdfDocument && viewer.pagesCount > 0) {
      const position = takePosition(entry);
      const selection = isSelecting(container) ? null : takeSelection(entry);
      const samePages = viewer.pdfDocument.numPages === proxy.numPages;
      holdPageFocus(entry);
      swap.current = { position, selection, frozen: samePages && freezeViewerFrame(entry) };
    } else if (!swap.current) {
      // With a swap still under way, its position holds for this version too, and nothing would show the pages again.
      container.classList.toggle(UNSIZED, !hasLeftPosition(proxy));
    }
    entry.editor = null;
    viewer.setDocument(proxy);
    linkService.setDocument(proxy, null);
  }, [viewId, proxy]);

  const label = isMain ? `Dokument ${doc.name}` : `Zweite Ansicht: ${doc.name}`;
  return (
    <div className="relative isolate size-full overflow-hidden bg-viewer" data-document={documentId}>
      {/* biome-ignore lint/a11y/useSemanticElements: the engine insists on a div */}
      <div ref={containerRef} className="pv-viewer" tabIndex={-1} role="region" aria-label={label}>
        <div ref={pagesRef} className="pdfViewer" />
      </div>
      <ViewParts documentId={documentId} viewId={viewId} />
    </div>
  );
}

const FlashBox = latePart(async () => (await import('./overlays/flash-box.tsx')).FlashBox);
const PlacementModeController = latePart(
  async () => (await import('./placing/placement-mode-controller.tsx')).PlacementModeController,
);
const ReadAloudBar = latePart(async () => (await import('./reading/read-aloud-bar.tsx')).ReadAloudBar);

/** Tools don't wait for a page that takes longer to draw. */
const TOOLS_WAIT_MS = 150;

/** What tools draw into the view, from the moment its pages are there and the person sees one. */
const ViewParts = memo(function ViewParts({ documentId, viewId }: { documentId: string; viewId: string }) {
  const ready = viewStateOf(viewId, (view) => view.ready);
  const wait = async () => ready && (await waitForFirstPage(getViewer(viewId), TOOLS_WAIT_MS).then(() => true));
  const seen = useLoaded(wait, [ready, viewId]).value;
  // Once there, the tools stay while the view loads a new version.
  const [shown, setShown] = useState(false);
  if (seen && !shown) setShown(true);
  if (!shown) return null;
  const isMain = viewId === documentId;
  const parts = [
    ...contributed.everyViewParts,
    ...(isMain ? [...contributed.mainViewParts, FlashBox, ReadAloudBar] : []),
  ];
  return (
    <>
      {isMain && <PlacementModeController documentId={documentId} />}
      {parts.map((Part, index) => (
        <Part key={index} documentId={documentId} viewId={viewId} />
      ))}
    </>
  );
});
