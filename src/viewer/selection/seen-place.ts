/** On which place of a document the pointer is, as one sees it: while an edit swaps the pages, those seen are the old ones. */

import { keptViews } from '../page-view/freeze-frame.ts';
import type { PagePoint } from '../placing/placement-mode.ts';
import { getPageView, type ViewerEntry } from '../registry.ts';
import { pageAt } from './page-hit.ts';
import { clientToPdf } from './selection-quads.ts';

const KEPT_PAGE = '.pv-freeze:not(.pv-freeze-out) .page';

export interface SeenPlace {
  /** 1-based. */
  page: number;
  point: PagePoint;
}

export function seenPlace(
  entry: ViewerEntry,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): SeenPlace | undefined {
  const page = pageAt(entry.container, clientX, clientY, KEPT_PAGE) ?? pageAt(entry.container, clientX, clientY);
  const view = page && (keptViews.get(page) ?? getPageView(entry, Number(page.dataset.pageNumber)));
  return view && { page: view.id, point: clientToPdf(view, clientX, clientY) };
}
