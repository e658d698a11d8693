/** Finds the text boxes that people see above the paragraph they belong to, such as the address over a letter's subject. */

import { allBelow, attribute, child, isNamed } from '../package/office-package.ts';
import { LINE_HEIGHT, standsAbove } from './stands-above.ts';

const EMU_PER_POINT = 12700;
const TWENTIETHS = 20;
/** The share of the text's width that leaves no room for words beside a box. */
const WHOLE_WIDTH = 0.8;

const twentieths = (element: Element | undefined, name: 'w:top' | 'w:before' | 'w:after' | 'w:w') =>
  Math.abs(Number(attribute(element, name) ?? 0)) / TWENTIETHS || 0;

const hasOwnText = (paragraph: Element) =>
  allBelow(paragraph, 'w:t').some((text) => text.textContent?.trim() && !text.closest('*|txbxContent'));

/** Where a paragraph begins below the top of the first page, as long as nothing but empty ones stand before it. */
function topOnPage(paragraph: Element, margin: number): number | undefined {
  if (!paragraph.parentElement || !isNamed(paragraph.parentElement, 'w:body')) return undefined;
  const spacing = (one: Element) => child(child(one, 'w:pPr'), 'w:spacing');
  let top = margin + twentieths(spacing(paragraph), 'w:before');
  for (let before = paragraph.previousElementSibling; before; before = before.previousElementSibling) {
    if (!isNamed(before, 'w:p') || hasOwnText(before) || child(child(before, 'w:pPr'), 'w:sectPr')) return undefined;
    top += LINE_HEIGHT + twentieths(spacing(before), 'w:before') + twentieths(spacing(before), 'w:after');
  }
  return top;
}

function isAbove(box: Element, paragraph: Element): boolean {
  let frame: Element | null = box;
  while (frame && !isNamed(frame, 'wp:anchor')) frame = frame.parentElement;
  const position = child(frame, 'wp:positionV');
  const offset = child(position, 'wp:posOffset')?.textContent;
  if (!frame || !offset) return false;
  const section = allBelow(paragraph.ownerDocument.documentElement, 'w:sectPr')[0];
  const margins = child(section, 'w:pgMar');
  const margin = twentieths(margins, 'w:top');
  const from = position?.getAttribute('relativeFrom') ?? '';
  const isOnPage = /^(page|margin|topMargin)$/.test(from);
  if (!isOnPage && !/^(paragraph|line)$/.test(from)) return false;
  const text = isOnPage ? topOnPage(paragraph, margin) : 0;
  if (text === undefined) return false;
  const extent = child(frame, 'wp:extent');
  const [width, height] = ['cx', 'cy'].map((side) => Number(extent?.getAttribute(side)) / EMU_PER_POINT);
  const top = Number(offset) / EMU_PER_POINT + (from === 'margin' ? margin : 0);
  const sides = Number(attribute(margins, 'w:left') ?? 0) + Number(attribute(margins, 'w:right') ?? 0);
  const textWidth = twentieths(child(section, 'w:pgSz'), 'w:w') - sides / TWENTIETHS;
  const isAcross =
    !!child(frame, 'wp:wrapTopAndBottom') || (!child(frame, 'wp:wrapNone') && width > textWidth * WHOLE_WIDTH);
  return standsAbove({ top, height, isAcross }, text);
}

export const boxesAbove = (boxes: readonly Element[], paragraph: Element): Element[] =>
  boxes.filter((box) => isAbove(box, paragraph));
