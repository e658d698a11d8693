/**
 * A page rebuilt by redacting carries this point. Its free places are black areas of a picture, where nobody is to write,
 * and a text made from the page has to say where they are.
 */

import { indexOfText } from '../../formats/bytes.ts';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, transformPoint } from '../geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../geometry/rect.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { formatPdfNumber } from './content-write.ts';
import { dictEntry, operandNumber, operandsMatrix } from './operands.ts';

const TAG = 'BlackedOut';

export const REDACTED_POINT = `/${TAG} MP`;

/** Follows it where the page was a scan: what recognition misread there is misread still. */
export const SCANNED_POINT = '/Scanned MP';

export function isRedacted(ops: readonly ContentOp[]): boolean {
  return ops.some(({ operator, operands: [tag] }) => operator === 'MP' && tag?.type === 'name' && tag.value === TAG);
}

/** Tells of each covered area what can be seen of it: where it is. */
export function coveredPoint(areas: readonly Rect[]): string {
  return `/${TAG} <</Areas [${areas.flat().map(formatPdfNumber).join(' ')}]>> DP`;
}

export const holdsRedactedPoint = (content: Uint8Array) => indexOfText(content, `/${TAG}`) >= 0;

/** In points of the page, also after its content was moved or scaled. */
export function coveredAreas(content: Uint8Array): Rect[] {
  if (!holdsRedactedPoint(content)) return [];
  const areas: Rect[] = [];
  const saved: Matrix[] = [];
  let ctm = IDENTITY_MATRIX;
  for (const { operator, operands } of parseContentOps(content)) {
    const [tag, properties] = operands;
    if (operator === 'q') saved.push(ctm);
    else if (operator === 'Q') ctm = saved.pop() ?? IDENTITY_MATRIX;
    else if (operator === 'cm') ctm = multiplyMatrix(operandsMatrix(operands), ctm);
    if (operator !== 'DP' || tag?.type !== 'name' || tag.value !== TAG || properties?.type !== 'dict') continue;
    const listed = dictEntry(properties.entries, 'Areas');
    const numbers = listed?.type === 'array' ? listed.items.map((item) => operandNumber(item)) : [];
    for (let at = 0; at + 4 <= numbers.length; at += 4)
      areas.push(boundingRect(cornersOf(numbers.slice(at, at + 4)).map((corner) => transformPoint(ctm, corner))));
  }
  return areas;
}
