/** Everything that moves or changes a document view. Commands on a view that isn't there do nothing. */

import { getDocument, isNarrowScreen, showPanel } from '../workspace/documents/document-store.ts';
import {
  EDITOR_MODE_NONE,
  SCROLL_MODE_CODES,
  type ScrollModeName,
  SPREAD_MODE_CODES,
  type SpreadModeName,
} from './engine-codes.ts';
import { getViewer, type ViewerEntry } from './registry.ts';
import type { FindOptions } from './search/page-finder.ts';
import { viewStore } from './view-store.ts';

export const ZOOM_STEPS: readonly number[] = [
  0.1, 0.25, 0.33, 0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5, 6.4, 8,
];

/** Keeps a scale that is a step, but for rounding, from counting as the next one. */
const SAME_SCALE = 0.001;

/** The zoom step after or before a scale; the last or first one at the ends. */
export function nextZoomStep(scale: number, direction: number): number {
  return direction > 0
    ? (ZOOM_STEPS.find((step) => step > scale + SAME_SCALE) ?? ZOOM_STEPS.at(-1)!)
    : (ZOOM_STEPS.findLast((step) => step < scale - SAME_SCALE) ?? ZOOM_STEPS[0]);
}

export function zoomStep(viewId: string, direction: number): void {
  const viewer = getViewer(viewId)?.viewer;
  if (viewer) viewer.currentScaleValue = String(nextZoomStep(viewer.currentScale, direction));
}

/** `value` is one of the scale keywords or a number as text. */
export function setZoom(viewId: string, value: string): void {
  const viewer = getViewer(viewId)?.viewer;
  if (!viewer) return;
  viewer.currentScaleValue = value;
  // The whole page is in sight only from its top.
  if (value === 'page-fit') goToPage(viewId, viewer.currentPageNumber);
}

/** Shows a page; numbers outside of the document lead to its first or last page. */
export function goToPage(viewId: string, page: number): void {
  const entry = getViewer(viewId);
  if (!entry) return;
  const { viewer, eventBus } = entry;
  if (!viewer.pagesCount) {
    // While an edit installs a new version, the old pages stay in sight: whoever asks for another one gets it then.
    if (viewer.pdfDocument) eventBus.on('pagesinit', () => goToPage(viewId, page), { once: true });
    return;
  }
  viewer.currentPageNumber = Math.min(Math.max(Math.round(page), 1), viewer.pagesCount);
}

/** The arrow keys scroll from there. */
export function focusPages(viewId: string | null): void {
  getViewer(viewId)?.container.focus({ preventScroll: true });
}

/** On a narrow screen the sidebar covers the pages. Call it when a place on them was asked for. */
export function uncoverPages(documentId: string): void {
  if (!isNarrowScreen() || !getDocument(documentId)?.panel) return;
  showPanel(documentId, null);
  focusPages(documentId);
}

export function turnPage(viewId: string, direction: number): void {
  const viewer = getViewer(viewId)?.viewer;
  if (direction > 0) viewer?.nextPage();
  else viewer?.previousPage();
}

export function rotateView(viewId: string, delta: number): void {
  const viewer = getViewer(viewId)?.viewer;
  if (viewer) viewer.pagesRotation = (viewer.pagesRotation + delta + 360) % 360;
}

export function setScrollMode(viewId: string, mode: ScrollModeName): void {
  const viewer = getViewer(viewId)?.viewer;
  if (!viewer) return;
  viewer.scrollMode = SCROLL_MODE_CODES[mode];
  viewStore.getState().set(viewId, { scroll: mode });
}

export function setSpreadMode(viewId: string, mode: SpreadModeName): void {
  const viewer = getViewer(viewId)?.viewer;
  if (!viewer) return;
  viewer.spreadMode = SPREAD_MODE_CODES[mode];
  viewStore.getState().set(viewId, { spread: mode });
}

/**
 * The view once its annotation editors exist. Stays pending for XFA forms, which never get any: don't wait for it inside
 * a document task.
 */
export function whenEditorReady(viewId: string): Promise<ViewerEntry | undefined> {
  const entry = getViewer(viewId);
  if (!entry || entry.editor) return Promise.resolve(entry);
  return new Promise((resolve) => {
    // One turn later the engine has finished setting its editors up.
    entry.eventBus.on('annotationeditoruimanager', () => setTimeout(() => resolve(entry)), { once: true });
  });
}

export async function setEditorMode(viewId: string, mode: number): Promise<void> {
  if (mode === EDITOR_MODE_NONE && !getViewer(viewId)?.editor) return;
  const entry = await whenEditorReady(viewId);
  if (!entry) return;
  try {
    entry.viewer.annotationEditorMode = { mode };
  } catch (error) {
    console.warn('The annotation editor did not switch:', error);
  }
}

/** Hands one setting (colour, thickness, size) to the engine's annotation editors: to what is selected and what comes next. */
export function updateEditorParams(viewId: string, parameter: number, value: unknown): void {
  const entry = getViewer(viewId);
  const editors = entry?.editor;
  if (!editors) return;
  const apply = () => {
    editors.updateParams(parameter, value);
    // While something is selected, the engine changes only that.
    editors.firstSelectedEditor?.constructor.updateDefaultParams(parameter, value);
  };
  apply();
  // Before the first page is drawn, the engine has no editors to set, and drops the value.
  if (!editors.currentLayer) entry.eventBus.on('annotationeditorlayerrendered', apply, { once: true });
}

export function findInView(viewId: string, options: FindOptions): void {
  const entry = getViewer(viewId);
  void entry?.find.start(options, entry.viewer.pdfDocument);
}

export function closeFind(viewId: string): void {
  const entry = getViewer(viewId);
  if (!entry) return;
  entry.eventBus.dispatch('findbarclose', { source: entry.container });
  viewStore.getState().set(viewId, { find: { current: 0, total: 0, state: 'idle' } });
}

type LayerConfig = NonNullable<Awaited<ViewerEntry['viewer']['optionalContentConfigPromise']>>;

/** The layers as they were last switched, by view. The engine starts afresh after each edit and each change of tabs. */
const switchedLayers = new Map<string, LayerConfig>();

/** Switches the layers of the document that a view has just taken on as they were in the one before. */
export async function restoreLayers(viewId: string): Promise<void> {
  const viewer = getViewer(viewId)?.viewer;
  const before = switchedLayers.get(viewId);
  if (!viewer || !before) return;
  const shown = viewer.pdfDocument;
  const config = await viewer.optionalContentConfigPromise;
  if (!config || viewer.pdfDocument !== shown) return;
  for (const [id, { name, visible }] of before) {
    // A file that was rebuilt may have given the id to another layer.
    if (config.getGroup(id)?.name === name) config.setVisibility(id, visible, false);
  }
  viewer.optionalContentConfigPromise = Promise.resolve(config);
}

/** Shows or hides one layer of the document and draws the pages again. */
export async function setLayerVisibility(viewId: string, group: string, visible: boolean): Promise<void> {
  const viewer = getViewer(viewId)?.viewer;
  if (!viewer?.pdfDocument) return;
  const config = await viewer.optionalContentConfigPromise;
  if (!config) return;
  config.setVisibility(group, visible);
  switchedLayers.set(viewId, config);
  viewer.optionalContentConfigPromise = Promise.resolve(config);
}

/** Nothing when the view has never been there, and its layers are as the document sets them. */
export async function layersInView(viewId: string): Promise<LayerConfig | null | undefined> {
  return (await getViewer(viewId)?.viewer.optionalContentConfigPromise) ?? switchedLayers.get(viewId);
}

/** Takes every layer back to the state the document gives it. */
export function reloadLayers(viewId: string): void {
  const viewer = getViewer(viewId)?.viewer;
  if (!viewer?.pdfDocument) return;
  switchedLayers.delete(viewId);
  viewer.optionalContentConfigPromise = viewer.pdfDocument.getOptionalContentConfig({ intent: 'display' });
}
