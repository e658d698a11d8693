/** How a field looked at some time: whether its entry can be read, and whether it hides the page beneath. */

import { decodePDFRawStream, PDFDict, PDFName, PDFNumber, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { fontSizeOf, textColorOf } from '../../forms/fields/field-style.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { colorToRgb } from '../../pdf/content/text-runs.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect, normalizeRect } from '../../pdf/geometry/rect.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import type { ObjectView } from './revision.ts';
import { dictOf, itemsOf } from './view-entries.ts';

/** In points. */
export const SMALLEST = 3;
/** Of the way from black to white, between letters and their ground. */
export const LEAST_CONTRAST = 0.2;

const SPACES = { 1: 'gray', 3: 'rgb', 4: 'cmyk' } as const;

/** Without a colour that of paper. */
export function brightness(color: readonly number[]): number {
  const space = SPACES[color.length as keyof typeof SPACES];
  const [red, green, blue] = space ? colorToRgb({ space, values: color }) : [1, 1, 1];
  return 0.3 * red + 0.59 * green + 0.11 * blue;
}

/** Of a field's sides; frames take the rest. */
const GROUND = 0.8;

function numberOf(view: ObjectView, item: PDFObject): number {
  const number = view.resolve(item);
  return number instanceof PDFNumber ? number.asNumber() : 0;
}

const groundOf = (view: ObjectView, widget: PDFDict) =>
  itemsOf(view, dictOf(view, widget.get(PDFName.of('MK')))?.get(PDFName.of('BG')));

/** Whether a field hides what the page shows beneath it. */
export function hasGround(view: ObjectView, widget: PDFDict): boolean {
  const looks = view.resolve(dictOf(view, widget.get(PDFName.of('AP')))?.get(PDFName.of('N')));
  const state = view.resolve(widget.get(PDFName.of('AS')));
  const look = looks instanceof PDFDict && state instanceof PDFName ? view.resolve(looks.get(state)) : looks;
  if (!(look instanceof PDFRawStream)) return groundOf(view, widget).length > 0;
  const box = itemsOf(view, look.dict.get(PDFName.of('BBox'))).map((item) => numberOf(view, item));
  // On a layer it may have been out of sight.
  if (look.contents.length === 0 || box.length !== 4 || look.dict.has(PDFName.of('OC'))) return false;
  const isWhole = (points: readonly Point[]) => {
    const [inner, outer] = [boundingRect(points), normalizeRect(box)];
    return [0, 1].every((axis) => inner[axis + 2] - inner[axis] >= GROUND * (outer[axis + 2] - outer[axis]));
  };
  const ops = parseContentOps(decodePDFRawStream(look).decode());
  const isLayered = ops.some(
    ({ operator, operands: [tag] }) => operator === 'BDC' && tag?.type === 'name' && tag.value === 'OC',
  );
  return (
    !isLayered &&
    readPageScene(ops).shapes.some(
      ({ filled, clip, painting, points }) =>
        filled && !clip && !painting.some(({ operator }) => operator === 'gs') && isWhole(points),
    )
  );
}

export function isLegible(view: ObjectView, dict: PDFDict): boolean {
  const style = decodePdfText(view.resolve(dict.get(PDFName.of('DA'))));
  const ground = groundOf(view, dict).map((item) => numberOf(view, item));
  // 0 lets the text adapt to the field.
  const size = fontSizeOf(style) || SMALLEST;
  return size >= SMALLEST && Math.abs(brightness(textColorOf(style)) - brightness(ground)) >= LEAST_CONTRAST;
}
