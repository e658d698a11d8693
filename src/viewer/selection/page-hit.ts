/** The page under the pointer, and where on it. */

export interface PageHit {
  /** 1-based. */
  page: number;
  pageEl: HTMLElement;
  /** Pixels inside the page element, as its viewport converts them to PDF points. */
  x: number;
  y: number;
}

const PAGE = '.page[data-page-number]';

export function pageAt(container: HTMLElement, x: number, y: number, pages = PAGE): HTMLElement | undefined {
  return [...container.querySelectorAll<HTMLElement>(pages)].find((page) => {
    const { left, right, top, bottom } = page.getBoundingClientRect();
    return x >= left && x <= right && y >= top && y <= bottom;
  });
}

export function pageHitAt(
  container: HTMLElement,
  clientX: number,
  clientY: number,
  target: EventTarget | null,
): PageHit | null {
  const around = target instanceof Element ? target.closest<HTMLElement>(PAGE) : null;
  const pageEl = around ?? pageAt(container, clientX, clientY);
  if (!pageEl) return null;
  const { left, top } = pageEl.getBoundingClientRect();
  return {
    page: Number(pageEl.dataset.pageNumber),
    pageEl,
    x: clientX - left - pageEl.clientLeft,
    y: clientY - top - pageEl.clientTop,
  };
}

/** Where the corner of all that scrolls lies in the window. Places counted from there stay when an edit swaps the pages. */
export function contentCorner(container: HTMLElement): [x: number, y: number] {
  const { left, top } = container.getBoundingClientRect();
  return [left - container.scrollLeft, top - container.scrollTop];
}
