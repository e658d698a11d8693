/**
 * Leaves out places that are not blank on the page as it looks: crossed out, shaded dark, part of a picture, or filled
 * with the upright name of a narrow column.
 */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { type Box, boundingBox } from '../../pdf/geometry/rect.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { type GrayImage, renderGrayByLongSide } from '../../pdf/raster/gray-page.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import { pageTurn, turnItem } from '../../pdf/text/page-turn.ts';
import type { DetectedField } from './detect-fields.ts';
import { groundOf } from './scans/scan-ground.ts';
import { type Ink, inkOf } from './scans/scan-ink.ts';

const PIXELS_PER_POINT = 100 / POINTS_PER_INCH;
const LONGEST_SIDE = 4000;
/** In points: what belongs to the border of a place. */
const BORDER = 2;
/** A letter may reach into a place, and a speck lie in it. */
const MOST_INK = 0.04;
/** Nobody writes on a darker ground. */
const DARKEST_GROUND = 110;

/** Underscores and dots are ink themselves, and so are the borders between boxes for letters. */
const isChecked = ({ reason, letters, kind, isOpaque }: DetectedField) =>
  !letters && !isOpaque && kind !== 'checkbox' && reason !== 'Unterstriche' && reason !== 'Punktlinie';

function isBlank(image: GrayImage, ink: Ink, { x1, y1, x2, y2 }: Box): boolean {
  let [dark, light, count] = [0, 0, 0];
  for (let y = Math.max(0, Math.round(y1)); y < Math.min(image.height, y2); y++) {
    for (let x = Math.max(0, Math.round(x1)); x < Math.min(image.width, x2); x++, count++) {
      dark += ink.data[y * image.width + x];
      light += image.data[y * image.width + x];
    }
  }
  return count === 0 || (dark <= MOST_INK * count && light >= DARKEST_GROUND * count);
}

/** The middles of the texts that are read upwards or downwards. */
async function upendedTexts(page: PDFPageProxy): Promise<[x: number, y: number][]> {
  const turn = pageTurn(page.rotate);
  const isUpended = ([a, b]: readonly number[]) => Math.abs(a) < 0.01 * Math.abs(b);
  return (await pageTextItems(page))
    .filter((item) => item.str.trim() && isUpended(turnItem(item, turn).transform))
    .map(({ transform: [a, b, , , x, y], width }) => {
      const half = width / 2 / Math.hypot(a, b);
      return [x + half * a, y + half * b];
    });
}

export async function onlyBlankPlaces(
  proxy: PDFDocumentProxy,
  pageNumber: number,
  finds: readonly DetectedField[],
): Promise<DetectedField[]> {
  if (!finds.some(isChecked)) return [...finds];
  const page = await proxy.getPage(pageNumber);
  const upended = await upendedTexts(page);
  const { width, height } = page.getViewport({ scale: PIXELS_PER_POINT });
  const longSide = Math.min(LONGEST_SIDE, Math.round(Math.max(width, height)));
  const { image, viewport } = await renderGrayByLongSide(proxy, pageNumber, longSide);
  const ink = inkOf(image, groundOf(image, PIXELS_PER_POINT));
  return finds.filter((find) => {
    if (!isChecked(find)) return true;
    const [x1, y1, x2, y2] = find.rect;
    if (upended.some(([x, y]) => x > x1 && x < x2 && y > y1 && y < y2)) return false;
    const toImage = (x: number, y: number) => viewport.convertToViewportPoint(x, y) as [number, number];
    const corners = [toImage(x1 + BORDER, y1 + BORDER), toImage(x2 - BORDER, y2 - BORDER)];
    return isBlank(image, ink, boundingBox(corners));
  });
}
