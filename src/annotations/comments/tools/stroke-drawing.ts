/** A stroke of the pen as the engine would hold it, for one that no page takes any more. */

import { AnnotationEditorType } from 'pdfjs-dist';
import { hexToRgb } from '../../../pdf/geometry/colors.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { boundingRect, growRect } from '../../../pdf/geometry/rect.ts';
import type { ViewerEntry } from '../../../viewer/registry.ts';
import { contentCorner } from '../../../viewer/selection/page-hit.ts';
import { seenPlace } from '../../../viewer/selection/seen-place.ts';

export interface PenLook {
  /** "#rrggbb" */
  color: string;
  /** Points. */
  thickness: number;
}

/** The engine draws curves alone. The first of a path only says where it begins. */
function curvesThrough(points: readonly Point[]): number[] {
  const begin = [Number.NaN, Number.NaN, Number.NaN, Number.NaN, ...points[0]];
  const curves = points.slice(1).flatMap((end, index) => {
    const start = points[index];
    const [before, after] = [points[index - 1] ?? start, points[index + 2] ?? end];
    const part = (from: Point, to: Point, at: Point, sign: number) =>
      [0, 1].map((axis) => at[axis] + (sign * (to[axis] - from[axis])) / 6);
    return [...part(before, end, start, 1), ...part(start, after, end, -1), ...end];
  });
  return [...begin, ...curves];
}

/** `samples` are pixels from the corner of all that scrolls. Undefined beside the pages. */
export function strokeDrawing(
  entry: ViewerEntry,
  samples: readonly { x: number; y: number }[],
  { color, thickness }: PenLook,
): object | undefined {
  const [left, top] = contentCorner(entry.container);
  const places = samples.map(({ x, y }) => seenPlace(entry, { clientX: x + left, clientY: y + top }));
  const first = places[0];
  if (!first) return undefined;
  const points = places.flatMap((place) => (place?.page === first.page ? [place.point] : []));
  // A tap leaves a dot.
  if (points.length === 1) points.push(points[0]);
  const rotation = entry.viewer.getPageView(first.page - 1)?.viewport.rotation ?? 0;
  return {
    annotationType: AnnotationEditorType.INK,
    pageIndex: first.page - 1,
    rect: growRect(boundingRect(points), thickness),
    rotation,
    color: hexToRgb(color).map((part) => Math.round(part * 255)),
    opacity: 1,
    thickness,
    paths: { lines: [curvesThrough(points)], points: [points.flat()] },
  };
}
