/** Whether rows that move down would leave something behind that belongs to them. */

import { type PDFDict, PDFName } from '@cantoo/pdf-lib';
import { isBlankGlyph, isInvisible } from '../../../pdf/content/page-glyphs.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import { type Box, cornersOf, normalizeRect } from '../../../pdf/geometry/rect.ts';
import { readNumberArray } from '../../../pdf/objects/dict-entries.ts';
import { seenSize } from '../run-tools.ts';
import type { OldParagraph } from './old-paragraph.ts';
import { boxInFrame } from './text-page.ts';

export interface Item extends Box {
  /** Only text has a baseline. */
  y?: number;
  text?: string;
  shape?: Shape;
  annotation?: PDFDict;
  /** Pictures, form fields and drawn comments stay where somebody put them. */
  isFixed?: boolean;
}

/** The borders of a table touch it from outside. */
export const overlap = (a: Pick<Box, 'x1' | 'x2'>, b: Pick<Box, 'x1' | 'x2'>) => a.x1 < b.x2 + 1 && a.x2 > b.x1 - 1;

export function areTornApart(paragraph: OldParagraph, moving: readonly Item[], staying: readonly Item[]): boolean {
  return (
    cutsDrawing(moving, staying) ||
    leavesValues(paragraph, moving, staying) ||
    leavesFixed(paragraph, moving, staying) ||
    leavesTurnedText(paragraph, moving) ||
    cutsMark(paragraph, moving)
  );
}

const TOUCH = 0.5;

/** The squares of a payment code are shapes of their own, and so are the strokes of a signature. */
function cutsDrawing(moving: readonly Item[], staying: readonly Item[]): boolean {
  const drawn = (items: readonly Item[]) => items.filter(({ shape }) => shape && !shape.isBlank);
  const others = drawn(staying);
  return drawn(moving).some((one) =>
    others.some((other) => {
      const touches =
        one.x1 < other.x2 + TOUCH &&
        one.x2 > other.x1 - TOUCH &&
        one.y1 < other.y2 + TOUCH &&
        one.y2 > other.y1 - TOUCH;
      const isGround =
        other.x1 < one.x1 + 1 && other.x2 > one.x2 - 1 && other.y1 < one.y1 + TOUCH && other.y2 > one.y2 - TOUCH;
      return touches && !isGround;
    }),
  );
}

/** An amount, a number of pieces, a date. */
const VALUE = /^\P{L}*\d\P{L}*\p{L}{0,4}\P{L}*$/u;
/** Lines of one text are closer than this, in heights of their letters. */
const ALONE = 2.6;

/** A price may stand a little higher or lower than its row, or between the two lines of what it is for. */
function leavesValues({ lines }: OldParagraph, moving: readonly Item[], staying: readonly Item[]): boolean {
  const { size, y: lastLine } = lines[lines.length - 1];
  const lowest = Math.min(...moving.flatMap(({ y }) => y ?? []));
  const texts = staying.filter(({ y }) => y !== undefined);
  return texts.some((one) => {
    const { y = 0, y1, y2, text = '' } = one;
    if (y > lastLine - 0.2 * size || y2 < lowest) return false;
    const hasLabel = texts.some((other) => Math.abs(other.y! - y) < 0.2 * size && !VALUE.test(other.text ?? ''));
    if (VALUE.test(text)) return !hasLabel;
    return !texts.some((other) => other !== one && overlap(other, one) && Math.abs(other.y! - y) < ALONE * (y2 - y1));
  });
}

/** The field or the picture that a row is about. */
function leavesFixed({ lines }: OldParagraph, moving: readonly Item[], staying: readonly Item[]): boolean {
  const lastLine = lines[lines.length - 1].y;
  const lowest = Math.min(...moving.map(({ y1 }) => y1));
  return staying.some(({ isFixed, y1, y2 }) => isFixed && (y1 + y2) / 2 < lastLine && y2 > lowest);
}

/** Larger than this, in sizes, it is a watermark. */
const LARGEST_LABEL = 4;

/** Stamps, and what is written along the side of a table. */
function leavesTurnedText({ page, lines: [{ size }] }: OldParagraph, moving: readonly Item[]): boolean {
  const [x1, x2] = [Math.min(...moving.map((item) => item.x1)), Math.max(...moving.map((item) => item.x2))];
  const [y1, y2] = [Math.min(...moving.map((item) => item.y1)), Math.max(...moving.map((item) => item.y2))];
  return page.glyphs.some((glyph) => {
    const { x, y, run, isAlong } = glyph;
    if (isAlong || x < x1 - 3 * size || x > x2 + 3 * size || y < y1 || y > y2) return false;
    return seenSize(run, size) < LARGEST_LABEL * size && !isBlankGlyph(glyph) && !isInvisible(run);
  });
}

/** A mark may reach from the changed text into the rows below. */
function cutsMark({ page, followers }: OldParagraph, moving: readonly Item[]): boolean {
  const top = Math.max(...moving.flatMap(({ y }) => y ?? []));
  return followers.some(({ annotation }) => {
    const rect = annotation && readNumberArray(annotation.lookup(PDFName.of('Rect')));
    return rect?.length === 4 && boxInFrame(page, cornersOf(normalizeRect(rect))).y1 < top;
  });
}
