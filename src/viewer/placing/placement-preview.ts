/** What is drawn over a page while the user shows a place on it. */

import type { ScreenPoint } from './placement-gesture.ts';
import type { PlacementMode } from './placement-mode.ts';

const SVG = 'http://www.w3.org/2000/svg';
/**
 * In CSS pixels, right of and below the point, so that the text doesn't lie under the pointer.
 */
const READOUT_OFFSET = 14;

/**
 * Creating and positioning a preview both ask this, so that an SVG is given line ends and a box is
 * given a place and a size.
 */
function isLine({ preview }: PlacementMode): boolean {
  return preview === 'line' || preview === 'arrow';
}

/**
 * The shape has to be the first child, as the drawing functions reach it through
 * `firstElementChild`. Both elements need the SVG namespace: made with `createElement`, they would
 * not be drawn.
 */
function svgWith(shape: 'line' | 'polyline' | 'polygon', { color }: PlacementMode): SVGSVGElement {
  const svg = document.createElementNS(SVG, 'svg');
  svg.setAttribute('class', 'pv-place pv-place-lines');
  if (color) svg.style.setProperty('--place-color', color);
  svg.append(document.createElementNS(SVG, shape));
  return svg;
}

/** The shape of a drag; it takes no pointer events. */
export function createPlacePreview(mode: PlacementMode): HTMLElement | SVGSVGElement {
  if (isLine(mode)) return svgWith('line', mode);
  const box = document.createElement('div');
  box.className = `pv-place pv-place-box pv-place-${mode.preview ?? 'rect'}`;
  if (mode.color) box.style.setProperty('--place-color', mode.color);
  return box;
}

/**
 * Needs the mode that the preview was created with. A box may be dragged in any direction: from
 * [50, 80] to [20, 100], it gets left 20, top 80, width 30 and height 20.
 */
export function positionPlacePreview(
  preview: HTMLElement | SVGSVGElement,
  mode: PlacementMode,
  start: ScreenPoint,
  current: ScreenPoint,
): void {
  if (isLine(mode)) {
    const line = preview.firstElementChild!;
    // The ends are not sorted, unlike the sides of a box: a line keeps the direction in which it
    // was dragged.
    for (const [name, value] of Object.entries({ x1: start[0], y1: start[1], x2: current[0], y2: current[1] })) {
      line.setAttribute(name, String(value));
    }
    return;
  }
  Object.assign(preview.style, {
    left: `${Math.min(start[0], current[0])}px`,
    top: `${Math.min(start[1], current[1])}px`,
    width: `${Math.abs(current[0] - start[0])}px`,
    height: `${Math.abs(current[1] - start[1])}px`,
  });
}

/** The outline of a series of points. */
export function createOutline(mode: PlacementMode): SVGSVGElement {
  // Any mode but a polygon gets an open line, whose last point is not joined to the first.
  return svgWith(mode.preview === 'polygon' ? 'polygon' : 'polyline', mode);
}

export function drawOutline(outline: SVGSVGElement, points: ScreenPoint[]): void {
  // Replaces all points at once: [[1, 2], [3, 4]] becomes "1,2 3,4".
  outline.firstElementChild!.setAttribute('points', points.map((point) => point.join(',')).join(' '));
}

/** The live text beside the pointer. */
export function createReadout(): HTMLElement {
  const readout = document.createElement('div');
  readout.className = 'pv-place-readout';
  return readout;
}

export function showReadout(readout: HTMLElement, page: HTMLElement, text: string, [x, y]: ScreenPoint): void {
  // One element serves every page: appending it to another page takes it off the one before.
  if (readout.parentElement !== page) page.append(readout);
  readout.textContent = text;
  readout.style.left = `${x + READOUT_OFFSET}px`;
  readout.style.top = `${y + READOUT_OFFSET}px`;
}
