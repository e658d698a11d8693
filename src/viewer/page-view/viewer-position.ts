/**
 * Where a view stands in its document: taken before an edit swaps the document, restored in the new one. Also kept while
 * another document or a tool has taken the view's place.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { SCALE_KEYWORDS } from '../engine-codes.ts';
import { type PageView, pageElementsOf, type ViewerEntry } from '../registry.ts';
import { LONGEST_FROZEN_MS } from './freeze-frame.ts';

export interface ViewerPosition {
  page: number;
  scale: number;
  scaleValue: string;
  rotation: number;
  /** The engine's codes. */
  scroll: number;
  spread: number;
  /** The page at the top left of the view, and how far the view's corner lies inside it, in CSS pixels. */
  anchor: { page: number; x: number; y: number };
  scrollTop: number;
  scrollLeft: number;
  /** The size and rotation of every page, so that the new ones stand right before the engine has read them. */
  sizes: Pick<PageView, 'viewport' | 'pdfPageRotate'>[];
}

function anchorOf({ container }: ViewerEntry, page: PageView): ViewerPosition['anchor'] {
  const view = container.getBoundingClientRect();
  const rect = page.div.getBoundingClientRect();
  return { page: page.id, x: view.left - rect.left, y: view.top - rect.top };
}

/** The first page that reaches into the view. */
function firstVisiblePage(entry: ViewerEntry): PageView | undefined {
  const view = entry.container.getBoundingClientRect();
  const element = pageElementsOf(entry).find((page) => {
    const { bottom, right } = page.getBoundingClientRect();
    return bottom > view.top && right > view.left;
  });
  return element && entry.viewer.getPageView(Number(element.dataset.pageNumber) - 1);
}

export function takePosition(entry: ViewerEntry): ViewerPosition {
  const { viewer, container } = entry;
  const first = firstVisiblePage(entry);
  return {
    ...layoutOf(entry),
    anchor: first ? anchorOf(entry, first) : { page: viewer.currentPageNumber, x: 0, y: 0 },
    scrollTop: container.scrollTop,
    scrollLeft: container.scrollLeft,
  };
}

function layoutOf({ viewer }: ViewerEntry) {
  const sizes: ViewerPosition['sizes'] = [];
  for (let index = 0; index < viewer.pagesCount; index++) {
    const { viewport, pdfPageRotate } = viewer.getPageView(index) as PageView;
    sizes.push({ viewport, pdfPageRotate });
  }
  return {
    page: viewer.currentPageNumber,
    scale: viewer.currentScale,
    scaleValue: viewer.currentScaleValue,
    rotation: viewer.pagesRotation,
    scroll: viewer.scrollMode,
    spread: viewer.spreadMode,
    sizes,
  };
}

function scrollToAnchor(entry: ViewerEntry, { page, x, y }: ViewerPosition['anchor']): void {
  const now = anchorOf(entry, entry.viewer.getPageView(page - 1));
  entry.container.scrollTop += y - now.y;
  entry.container.scrollLeft += x - now.x;
}

/**
 * Call it when the pages of the new document are set up: restores layout, zoom, page and the offset in the page.
 * `frozen` tells that the old pages stayed in place meanwhile, so that what the person scrolled since counts too.
 */
export function restorePosition(entry: ViewerEntry, position: ViewerPosition, frozen: boolean): void {
  const { viewer, container, eventBus } = entry;
  const anchor = { ...position.anchor };
  if (frozen) {
    anchor.x += container.scrollLeft - position.scrollLeft;
    anchor.y += container.scrollTop - position.scrollTop;
    // On a slow device the engine would copy the half-drawn page again and again, beneath the old one.
    for (const page of [position.page - 1, position.page, position.page + 1]) {
      const view = viewer.getPageView(page - 1) as { minDurationToUpdateCanvas: number } | undefined;
      if (view) view.minDurationToUpdateCanvas = LONGEST_FROZEN_MS;
    }
  }
  if (position.sizes.length === viewer.pagesCount) {
    for (const [index, size] of position.sizes.entries()) {
      const page = viewer.getPageView(index) as PageView;
      if (!page.pdfPage) Object.assign(page, size);
    }
  }
  // The page comes before anything that draws, or the engine would begin with page 1.
  const page = Math.min(position.page, viewer.pagesCount);
  viewer.currentPageNumber = page;
  viewer.scrollMode = position.scroll;
  viewer.spreadMode = position.spread;
  viewer.pagesRotation = position.rotation;
  // The very same size, even where "page width" would give another one by now; the keyword counts again on a resize.
  viewer.currentScaleValue = String(position.scale);
  viewer._currentScaleValue = position.scaleValue;
  if (page !== position.page || anchor.page > viewer.pagesCount) return;

  const place = () => {
    scrollToAnchor(entry, anchor);
    return container.scrollTop;
  };
  const placed = place();
  const shown = viewer.pdfDocument;
  // Pages that were not read yet may still change their height. An unchanged offset means that nobody has moved on.
  const placeAgain = () => {
    if (viewer.pdfDocument === shown && container.scrollTop === placed) place();
  };
  eventBus.on('pagesread', placeAgain, { once: true });
}

const leftViews = new WeakMap<PDFDocumentProxy, ViewerPosition>();

/** Call it before the view goes. Measures nothing: the next document is waiting for its layout. */
export function rememberPosition(entry: ViewerEntry): void {
  const { viewer } = entry;
  // The top left corner of the view, as the engine noted it while scrolling.
  const noted = viewer._location;
  if (!viewer.pdfDocument || !viewer.pagesCount || !noted) return;
  const { viewport } = viewer.getPageView(noted.pageNumber - 1) as PageView;
  const [x, y] = viewport.convertToViewportPoint(noted.left, noted.top);
  const anchor = { page: noted.pageNumber, x, y };
  leftViews.set(viewer.pdfDocument, { ...layoutOf(entry), anchor, scrollTop: 0, scrollLeft: 0 });
}

export const hasLeftPosition = (proxy: PDFDocumentProxy) => leftViews.has(proxy);

/** For a document that changed while nobody looked at it. */
export function passPositionOn(from: PDFDocumentProxy, to: PDFDocumentProxy): void {
  const position = leftViews.get(from);
  if (position && !leftViews.has(to)) leftViews.set(to, position);
}

/** False when the document wasn't shown before. `page` is where the person has got to meanwhile, in the text view say. */
export function returnToPosition(entry: ViewerEntry, page: number): boolean {
  const { viewer } = entry;
  const position = leftViews.get(viewer.pdfDocument!);
  if (!position) return false;
  const moved = page !== position.page && { page, anchor: { page, x: position.anchor.x, y: 0 } };
  restorePosition(entry, { ...position, ...moved }, false);
  // The window may have another size by now.
  if (SCALE_KEYWORDS.has(position.scaleValue)) viewer.currentScaleValue = position.scaleValue;
  return true;
}
