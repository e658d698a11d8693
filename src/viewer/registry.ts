/** The live viewer objects of every mounted document view, by view id. Registering draws nothing again. */

import type { PageViewport, PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import type { EventBus, PDFLinkService, PDFViewer } from 'pdfjs-dist/web/pdf_viewer.mjs';
import type { PageFinder } from './search/page-finder.ts';

/** What tools call on the engine's annotation editors. */
export interface EditorManager {
  updateParams: (type: number, value: unknown) => void;
  firstSelectedEditor?: { constructor: { updateDefaultParams: (type: number, value: unknown) => void } };
  /** Missing until the page that is looked at is drawn. */
  currentLayer?: object;
  /** Keeps what is being drawn or written. */
  endCurrentEditing: () => void;
  undo: () => void;
  redo: () => void;
  getEditors: (pageIndex: number) => Iterable<unknown>;
}

/** A file that the page holds. */
export interface AskedFile {
  filename: string;
  bytes: Uint8Array;
}

export interface ViewerEntry {
  viewer: PDFViewer;
  eventBus: EventBus;
  linkService: PDFLinkService;
  find: PageFinder;
  /** The scrolling element. Its page elements carry `data-page-number` and, once drawn, `data-loaded`. */
  container: HTMLDivElement;
  /** None until the engine announces it, and again after every change of the document. Never comes for XFA forms. */
  editor: EditorManager | null;
  /** Asked for on the page, announced as `attachmentasked`. They stay here until someone hands them out. */
  askedFiles: AskedFile[];
}

/** One page as the engine shows it. */
export interface PageView {
  /** 1-based. */
  id: number;
  div: HTMLDivElement;
  /** Converts between pixels of the page element and PDF user space, zoom and rotation included. */
  viewport: PageViewport;
  /** None until the engine has read the page. */
  pdfPage: PDFPageProxy | null;
  /** The page's own rotation in degrees; what is new on the page stands upright by it. */
  pdfPageRotate: number;
  /** The turn of the view in degrees. */
  rotation: number;
  /** 3 once the page is drawn. */
  renderingState: number;
}

/** On the screen, at the current zoom. Pages of large plans may count in units of several points. */
export function pixelsPerPoint({ scale, userUnit }: Pick<PageViewport, 'scale' | 'userUnit'>): number {
  return scale * userUnit;
}

const viewerRegistry = new Map<string, ViewerEntry>();

export function registerViewer(viewId: string, entry: ViewerEntry): void {
  viewerRegistry.set(viewId, entry);
}

export function unregisterViewer(viewId: string): void {
  viewerRegistry.delete(viewId);
}

export function getViewer(viewId: string | null | undefined): ViewerEntry | undefined {
  return viewId ? viewerRegistry.get(viewId) : undefined;
}

export const viewersShown = (): ViewerEntry[] => [...viewerRegistry.values()];

/** The view whose pages hold a place of the window. */
export function viewerAround(node: Node | null): ViewerEntry | undefined {
  return viewersShown().find(({ container }) => container.contains(node));
}

/** Those that are shown beside a view. */
export function otherViewers(entry: ViewerEntry): ViewerEntry[] {
  return viewersShown().filter((other) => other !== entry);
}

/** A page of a view by its 1-based number. */
export function getPageView(entry: ViewerEntry | undefined, page: number): PageView | undefined {
  return entry?.viewer.getPageView(page - 1);
}

/** The page elements of a view in order. Pages of the state before an edit, shown until the new ones are drawn, don't count. */
export function pageElementsOf(entry: ViewerEntry | undefined): HTMLElement[] {
  return entry ? [...entry.container.querySelectorAll<HTMLElement>('.page[data-page-number]')] : [];
}

/** The page of a view that an element belongs to. */
export function pageViewAround(entry: ViewerEntry | undefined, element: Element | null): PageView | undefined {
  const page = element?.closest<HTMLElement>('.page[data-page-number]');
  return page ? getPageView(entry, Number(page.dataset.pageNumber)) : undefined;
}

/** Whether a view shows the page of an engine document, or keeps it drawn nearby. */
export function isPageInView(proxy: PDFDocumentProxy, page: number): boolean {
  return viewersShown().some(
    ({ viewer }) => viewer.pdfDocument === proxy && viewer.getCachedPageViews().has(viewer.getPageView(page - 1)),
  );
}
