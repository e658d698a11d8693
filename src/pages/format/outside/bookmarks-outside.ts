/** Bookmarks whose heading was cropped away: people see them in their list, so they stay, and are named. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { cropRect } from '../../../pdf/geometry/crop-rect.ts';
import {
  actionDestination,
  destinationResolver,
  type PageTarget,
  readDestinationTarget,
} from '../../../pdf/outline/destinations.ts';
import { type OutlineNode, type OutlineTarget, readOutline } from '../../../pdf/outline/outline.ts';

/** In points. A bookmark leads to the upper edge of its heading, or a little above. */
const HIGHEST_HEADING = 40;
const LEAST_SEEN = 8;

/** The titles, in their order. */
export function headingsOutside(doc: PDFDocument, pages: readonly PDFPage[]): string[] {
  const resolve = destinationResolver(doc);
  const indices = new Set(pages.map((page) => doc.getPages().indexOf(page)));

  const placeOf = (target: OutlineTarget): PageTarget | null => {
    if (target.kind === 'page') return target;
    if (target.kind === 'none') return null;
    return readDestinationTarget(doc, resolve(target.dest ?? actionDestination(doc, target.action)));
  };
  const isOutside = ({ target }: OutlineNode): boolean => {
    const { page = -1, top } = placeOf(target) ?? {};
    if (!indices.has(page) || top === undefined) return false;
    const [, lower, , upper] = cropRect(doc.getPage(page));
    const sheet = doc.getPage(page).getMediaBox();
    // The upper edge of the sheet stands for the whole page.
    const isBelowEdge = top < sheet.y + sheet.height - HIGHEST_HEADING / 2;
    return top < lower + LEAST_SEEN || (isBelowEdge && top > upper + HIGHEST_HEADING);
  };
  const titles = (nodes: readonly OutlineNode[]): string[] =>
    nodes.flatMap((node) => [...(isOutside(node) ? [node.title] : []), ...titles(node.children)]);
  return titles(readOutline(doc));
}
