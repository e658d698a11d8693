/** Moves what an XFDF file says of a comment to where its words are on the page now. */

import { childrenNamed } from '../../../formats/xml.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import { type PageShift, shiftRect } from './page-shift.ts';
import { parseNumberList } from './xfdf-look.ts';

/**
 * Coordinates: they move and scale with the page. These stand in attributes, those of PLACES_BELOW
 * in the text of elements further down.
 */
const PLACES = ['rect', 'coords', 'start', 'end', 'callout'];
const PLACES_BELOW = ['vertices', 'gesture'];
/**
 * Lengths have no place on the page, so they are only scaled and never moved.
 */
const LENGTHS = [
  ...['width', 'fringe', 'dashes', 'intensity', 'leaderLength', 'leaderExtend', 'leaderOffset'],
  ...['caption-offset-h', 'caption-offset-v'],
];

const listOf = (numbers: readonly number[]) => numbers.map(formatPdfNumber).join(',');

/** Font sizes: "12 Tf" in a default appearance, "12pt" in a style. */
const scaleSizes = (text: string, scale: number) =>
  text.replace(/[\d.]+(?=pt|\s+Tf)/g, (size) => formatPdfNumber(Number(size) * scale));

/**
 * A missing or empty attribute stays so; none is added.
 */
function change(element: Element, name: string, map: (text: string) => string): void {
  const text = element.getAttribute(name);
  if (text) element.setAttribute(name, map(text));
}

/**
 * Changes the element in place, so a second call would move it again. Places come first, as they
 * change even when the size doesn't. Then come lengths, font sizes and the scale of measurements:
 * at a scale of 2, a line of 100 points becomes 200 and a factor of 0.5 becomes 0.25, so both
 * still give 50.
 */
export function shiftElement(element: Element, shift: PageShift): void {
  const { scale } = shift;
  const moved = (text: string) => listOf(shiftRect(parseNumberList(text), shift));
  const below = (name: string) => Array.from(element.getElementsByTagNameNS('*', name));
  for (const name of PLACES) change(element, name, moved);
  for (const place of PLACES_BELOW.flatMap(below)) place.textContent = moved(place.textContent ?? '');
  // Nearly the same size counts as the same: at 1.001 only the places change, and widths and font
  // sizes keep the numbers of the file.
  if (Math.abs(scale - 1) < 0.002) return;
  for (const name of LENGTHS) change(element, name, (text) => listOf(parseNumberList(text).map((one) => one * scale)));
  // At a scale of 1.5, "0 0 1 rg 12 Tf" becomes "0 0 1 rg 18 Tf": the colour isn't followed by Tf
  // or pt.
  for (const look of ['defaultappearance', 'defaultstyle'].flatMap(below))
    look.textContent = scaleSizes(look.textContent ?? '', scale);
  for (const rich of below('contents-richtext'))
    for (const part of rich.querySelectorAll('[style]')) change(part, 'style', (text) => scaleSizes(text, scale));
  // A point on the larger page stands for less.
  for (const axis of childrenNamed(element, 'measure').flatMap((measure) => childrenNamed(measure, 'axis')))
    change(axis, 'factor', (text) => String(Number(text) / scale));
}
