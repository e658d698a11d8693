/** What lies under a point of a page: an image, or one of the program's own texts. */

import { listPageImages } from '../../pdf/content/image-placements.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import type { PageView } from '../../viewer/registry.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import type { OwnText } from '../own-text/own-text.ts';
import { loadOwnTexts, ownTextAtPoint } from '../own-text/own-text-hits.ts';

/** Whether a point lies inside a polygon. */
function isInPolygon(corners: readonly Point[], [x, y]: Point): boolean {
  let inside = false;
  corners.forEach(([ax, ay], index) => {
    const [bx, by] = corners[(index + 1) % corners.length];
    if (ay > y !== by > y && x < ((bx - ax) * (y - ay)) / (by - ay) + ax) inside = !inside;
  });
  return inside;
}

/** The middle of the image at a point of the page (1-based). */
export async function imageAt(
  { bytes, password }: Pick<OpenDocument, 'bytes' | 'password'>,
  page: number,
  point: Point,
): Promise<Point | null> {
  const document = await pdfDocumentCache(bytes, password);
  const image = listPageImages(document, page - 1).findLast(({ corners }) => isInPolygon(corners, point));
  if (!image) return null;
  const [[ax, ay], , [cx, cy]] = image.corners;
  return [(ax + cx) / 2, (ay + cy) / 2];
}

export async function ownTextAt(
  document: Pick<OpenDocument, 'bytes' | 'password'>,
  { page, x, y }: PageHit,
  view: Pick<PageView, 'viewport'> | undefined,
): Promise<OwnText | null> {
  if (!view) return null;
  return ownTextAtPoint(await loadOwnTexts(document, page), view.viewport.convertToPdfPoint(x, y) as [number, number]);
}
