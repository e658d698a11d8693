/** Tells which comments stand on the page like its own text. Taking one of them away changes what was signed. */

import { decodePDFRawStream, PDFDict, PDFName, PDFNumber, PDFRawStream } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';
import type { ObjectView } from './revision.ts';
import { dictOf, itemsOf, nameAt } from './view-entries.ts';

/** A price in a text box, a clause struck out. Other comments are about it. */
export const STATEMENTS = 'FreeText Line Square Circle Polygon PolyLine StrikeOut Stamp Ink'.split(' ');
const STATES = PDFName.of('ExtGState');
/** In points. No note needs a larger sign. */
const LARGEST_SIGN = 40;
/** In points. Lines beneath a text are thinner. */
const THICKEST_LINE = 6;
const LETTERS = /^(Tj|TJ|'|"|BI|sh)$/;
const MAX_DEPTH = 8;

/** A sign may be a letter itself; a price takes several. */
function writesWords(look: PDFRawStream): boolean {
  const ops = parseContentOps(look.contents.length > 0 ? decodePDFRawStream(look).decode() : new Uint8Array());
  const isLong = ({ operands: [text] }: (typeof ops)[number]) => text?.type === 'string' && text.bytes.length > 1;
  return ops.some((op) => op.operator === 'TJ' || (op.operator === 'Tj' && isLong(op)));
}

/** Letters, pictures or areas, where a mark draws lines and a note its sign. */
function drawsMore(view: ObjectView, look: PDFRawStream, depth = 0): boolean {
  const ops = parseContentOps(look.contents.length > 0 ? decodePDFRawStream(look).decode() : new Uint8Array());
  const isArea = (points: Parameters<typeof boundingRect>[0]) => {
    const [x1, y1, x2, y2] = boundingRect(points);
    return Math.min(x2 - x1, y2 - y1) > THICKEST_LINE;
  };
  if (ops.some(({ operator }) => LETTERS.test(operator))) return true;
  if (readPageScene(ops).shapes.some(({ filled, points }) => filled && isArea(points))) return true;
  const objects = dictOf(view, dictOf(view, look.dict.get(PDFName.of('Resources')))?.get(PDFName.of('XObject')));
  return ops.some(({ operator, operands: [name] }) => {
    const inner = operator === 'Do' && name?.type === 'name' && view.resolve(objects?.get(PDFName.of(name.value)));
    if (!(inner instanceof PDFRawStream)) return false;
    return nameAt(view, inner.dict, 'Subtype') === 'Image' || depth > MAX_DEPTH || drawsMore(view, inner, depth + 1);
  });
}

export function isStatement(view: ObjectView, annotation: PDFDict): boolean {
  const subtype = nameAt(view, annotation, 'Subtype') ?? '';
  if (STATEMENTS.includes(subtype)) return true;
  const looks = view.resolve(dictOf(view, annotation.get(PDFName.of('AP')))?.get(PDFName.of('N')));
  const state = nameAt(view, annotation, 'AS');
  const look = looks instanceof PDFDict && state ? view.resolve(looks.get(PDFName.of(state))) : looks;
  if (!(look instanceof PDFRawStream)) return false;
  // A highlight that lets nothing through hides what would show without it.
  if (subtype === 'Highlight') return !dictOf(view, look.dict.get(PDFName.of('Resources')))?.has(STATES);
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = itemsOf(view, annotation.get(PDFName.of('Rect'))).map((item) => {
    const number = view.resolve(item);
    return number instanceof PDFNumber ? number.asNumber() : 0;
  });
  const isSign = Math.max(Math.abs(x2 - x1), Math.abs(y2 - y1)) <= LARGEST_SIGN;
  return isSign ? writesWords(look) : drawsMore(view, look);
}
