/** What belongs to words without being text, and has to go where they go: underlines, backgrounds, links and marks. */

import { PDFArray, PDFDict, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import { groupsOf, numbersOf, pointsOf } from '../../../annotations/appearances/annotation-entries.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import { type Box, cornersOf, normalizeRect, type Rect } from '../../../pdf/geometry/rect.ts';
import { readNumberArray } from '../../../pdf/objects/dict-entries.ts';
import { isBlank, type Letter, type OldLine } from './line-letters.ts';
import { boxInFrame, type TextPage } from './text-page.ts';

export interface Follower {
  kind: 'underline' | 'strike' | 'background' | 'link' | 'mark';
  shape?: Shape;
  annotation?: PDFDict;
  /** Which piece of the marked text, when the annotation marks several. */
  piece?: number;
  letters: Set<Letter>;
  /** Measured from the start of its first letter, the end of its last one, and the baseline. */
  margins: Rect;
}

export function annotationsOfKind(page: PDFPage, ...subtypes: PDFName[]): { annotation: PDFDict; rect: Rect }[] {
  const list = page.node.lookup(PDFName.of('Annots'));
  return (list instanceof PDFArray ? list.asArray() : []).flatMap((entry) => {
    const annotation = page.doc.context.lookup(entry);
    if (!(annotation instanceof PDFDict) || !subtypes.includes(annotation.lookup(PDFName.of('Subtype')) as PDFName))
      return [];
    const rect = readNumberArray(annotation.lookup(PDFName.of('Rect')));
    return rect?.length === 4 ? [{ annotation, rect: normalizeRect(rect) }] : [];
  });
}

const MARKS = ['Highlight', 'Underline', 'StrikeOut', 'Squiggly', 'Redact'].map((subtype) => PDFName.of(subtype));

/** One for each piece of text that a comment or a redaction marks. */
function findMarks(page: TextPage) {
  return annotationsOfKind(page.page, ...MARKS).flatMap(({ annotation, rect }) => {
    const quads = groupsOf(numbersOf(annotation, 'QuadPoints'), 8);
    const pieces = quads.length > 0 ? quads.map(pointsOf) : [cornersOf(rect)];
    return pieces.map((points, piece) => ({ annotation, piece, box: boxInFrame(page, points) }));
  });
}

/** How far, in sizes, its ends may lie from those of its words. A table's border runs on beyond them. */
const REACH = { underline: 0.3, strike: 0.3, background: 0.15, link: 0.6, mark: 1 };

const HUGGING = 0.05;
/** In sizes: TeX draws its lines under the deepest letter. So far down, others belong to what stands below. */
const DEEP = 0.33;
const DEEPEST = 0.42;

/** Words are underlined from end to end, and parts of them from letter to letter. The top of a table below ends anywhere. */
function endsWithinLetter(
  { letters: all, size }: OldLine,
  letters: readonly Letter[],
  [before, , behind]: Rect,
): boolean {
  const [first, last] = [all.indexOf(letters[0]), all.indexOf(letters[letters.length - 1])];
  const isInWord = (index: number) =>
    index > 0 && index < all.length && !isBlank(all[index - 1]) && !isBlank(all[index]);
  const isOff = (margin: number) => Math.abs(margin) > HUGGING * size;
  return (isInWord(first) && isOff(before)) || (isInWord(last + 1) && isOff(behind));
}

export function findFollowers(page: TextPage, lines: readonly OldLine[]): Follower[] {
  const shapes = page.scene.shapes
    .filter(({ isCurved, points, isBlank }) => !isCurved && !isBlank && points.length > 1 && points.length <= 5)
    .map((shape) => ({ shape, box: boxInFrame(page, shape.points) }));
  const links = annotationsOfKind(page.page, PDFName.of('Link')).map(({ annotation, rect }) => ({
    annotation,
    box: boxInFrame(page, cornersOf(rect)),
  }));
  const followers: Follower[] = [];
  for (const { box, ...source } of [...shapes, ...links, ...findMarks(page)]) {
    for (const line of lines) {
      const letters = line.letters.filter(({ x, width }) => x + width / 2 > box.x1 && x + width / 2 < box.x2);
      if (letters.length === 0) continue;
      const kind =
        'shape' in source
          ? (kindOfShape(box, line) ?? kindOfShape(box, raisedLine(letters)))
          : kindOfAnnotation(box, line, 'piece' in source);
      if (!kind) continue;
      const last = letters[letters.length - 1];
      const margins: Rect = [box.x1 - letters[0].x, box.y1 - line.y, box.x2 - last.x - last.width, box.y2 - line.y];
      const overhang = Math.max(Math.abs(margins[0]), Math.abs(margins[2]));
      // A cell's colour only happens to lie behind all of a line; one that ends where the text does belongs to it.
      const isCell = letters.length === line.letters.length && overhang > HUGGING * line.size;
      const isShading = kind === 'background' && (isCell || letters.every(isBlank));
      if (overhang > REACH[kind] * line.size || isShading) continue;
      if (kind === 'underline' && margins[1] < -DEEP * line.size && overhang > HUGGING * line.size) continue;
      if ((kind === 'underline' || kind === 'strike') && endsWithinLetter(line, letters, margins)) continue;
      followers.push({ kind, ...source, letters: new Set(letters), margins });
      break;
    }
  }
  return followers;
}

type Baseline = Pick<OldLine, 'y' | 'size'>;

/** Footnote marks and the like have a baseline of their own. */
function raisedLine(letters: readonly Letter[]): Baseline | undefined {
  const [{ look, models }] = letters;
  return letters.every((letter) => letter.look.script) ? { y: models[0].y, size: look.size } : undefined;
}

/** Below and above the baseline, in sizes. */
const heightsOn = ({ y, size }: Baseline, { y1, y2 }: Box) => [(y1 - y) / size, (y2 - y) / size];

function surrounds(box: Box, line: Baseline): boolean {
  const [bottom, top] = heightsOn(line, box);
  return bottom > -0.6 && bottom < 0.35 && top > 0.4 && top < 1.4;
}

function kindOfAnnotation(box: Box, line: Baseline, isMark: boolean): Follower['kind'] | undefined {
  if (!surrounds(box, line)) return undefined;
  return isMark ? 'mark' : 'link';
}

function kindOfShape(box: Box, line: Baseline | undefined): Follower['kind'] | undefined {
  if (!line) return undefined;
  const [bottom, top] = heightsOn(line, box);
  if (top - bottom > 0.14) return surrounds(box, line) && bottom < 0 ? 'background' : undefined;
  if (bottom > -DEEPEST && top < 0.04) return 'underline';
  return bottom > 0.15 && top < 0.45 ? 'strike' : undefined;
}
