/** Takes underlines, backgrounds and links to where their words now stand, and draws those that the person added. */

import { type PDFDict, PDFName } from '@cantoo/pdf-lib';
import { groupsOf, numbersOf, pointsOf, setEntries } from '../../../annotations/appearances/annotation-entries.ts';
import { followShownAddress } from '../../../annotations/links/links.ts';
import { groupBy } from '../../../formats/group-by.ts';
import { formatPdfNumber } from '../../../pdf/content/content-write.ts';
import type { ContentEdit } from '../../../pdf/content/page-content.ts';
import { fillOperator } from '../../../pdf/content/text-runs.ts';
import { invertMatrix, type Matrix, multiplyMatrix, type Point, transformPoint } from '../../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../../pdf/geometry/rect.ts';
import type { Follower } from '../reading/followers.ts';
import { isBlank } from '../reading/line-letters.ts';
import type { OldParagraph } from '../reading/old-paragraph.ts';
import type { TextPage } from '../reading/text-page.ts';
import type { PlacedLetter, PlacedLine } from '../setting/placed-line.ts';

/** Neighbours on one line for which `keyOf` gives the same; letters without a key are left out. */
function stretches(lines: readonly PlacedLine[], keyOf: (letter: PlacedLetter) => unknown): PlacedLetter[][] {
  return lines.flatMap(({ letters }) => {
    const found: PlacedLetter[][] = [];
    letters.forEach((letter, index) => {
      if (!keyOf(letter)) return;
      if (index > 0 && keyOf(letters[index - 1]) === keyOf(letter)) found[found.length - 1].push(letter);
      else found.push([letter]);
    });
    return found;
  });
}

function rectAround(letters: readonly PlacedLetter[], [before, below, behind, above]: Rect): Rect {
  const [{ x, y }, last] = [letters[0], letters[letters.length - 1]];
  return [x + before, y + below, last.x + last.width + behind, y + above];
}

function pathThrough(points: readonly Point[], matrix: Matrix): string {
  const steps = points.map((point, index) => [
    ...transformPoint(matrix, point).map(formatPdfNumber),
    index ? 'l' : 'm',
  ]);
  return [...steps.flat(), ...(points.length > 2 ? ['h'] : [])].join(' ');
}

/** Words typed beside those that were linked or marked aren't part of them; what makes such a word longer is. */
function withoutWordsBeside(stretch: PlacedLetter[]): PlacedLetter[] {
  const isKept = ({ letter }: PlacedLetter) => letter.isKept;
  const [first, last] = [stretch.findIndex(isKept), stretch.findLastIndex(isKept)];
  if (first < 0) return stretch;
  const isNewBlank = ({ letter }: PlacedLetter) => !letter.isKept && isBlank(letter);
  const before = stretch.slice(0, first).findLastIndex(isNewBlank);
  const behind = stretch.findIndex((placed, index) => index > last && isNewBlank(placed));
  return stretch.slice(before + 1, behind < 0 ? undefined : behind);
}

/** Who corrects an address doesn't see that a link behind it would go on leading to the old one. */
function retarget({ page }: TextPage, { annotation, letters }: Follower, lines: readonly PlacedLine[]): void {
  const before = [...letters].map(({ text }) => text).join('');
  const now = lines.flatMap((line) =>
    line.letters.flatMap(({ letter }) => (letters.has(letter.model) ? letter.text : [])),
  );
  followShownAddress(page.doc, page.doc.getPages().indexOf(page), annotation!, before, now.join(''));
}

/** Where its words now stand, one rectangle for each line; undefined when they stand as before. */
function newPlaces({ kind, letters, margins }: Follower, lines: readonly PlacedLine[]): Rect[] | undefined {
  const isDropped = ({ letter }: PlacedLetter) =>
    (kind === 'underline' || kind === 'strike') && letter.change[kind] === false;
  const all = stretches(lines, (placed) => letters.has(placed.letter.model) && !isDropped(placed));
  const now = kind === 'link' || kind === 'mark' ? all.map(withoutWordsBeside) : all;
  const isInPlace = ({ letter, x, y }: PlacedLetter) =>
    letter.isKept && letter.isUntouched && Math.hypot(x - letter.model.x, y - letter.model.y) < 0.01;
  if (now.length === 1 && now[0].length === letters.size && now[0].every(isInPlace)) return undefined;
  return now.map((stretch) => rectAround(stretch, margins));
}

const barPath = ([x1, y1, x2, y2]: Rect, matrix: Matrix, isLine = false) =>
  pathThrough(cornersOf([x1, y1, x2, y2]).slice(0, isLine ? 2 : 4), matrix);

/** Changes the links at once, and gives the edits that move the shapes. */
export function moveFollowers({ page, followers }: OldParagraph, lines: readonly PlacedLine[]): ContentEdit[] {
  return followers.flatMap((follower) => {
    const { kind, shape } = follower;
    const rects = kind === 'mark' ? undefined : newPlaces(follower, lines);
    if (kind === 'link') retarget(page, follower, lines);
    if (!rects) return [];
    if (!shape) {
      moveLink(page, follower, rects);
      return [];
    }
    const toShape = multiplyMatrix(page.toPage, invertMatrix(shape.ctm));
    // The painting operator behind it needs a path, if only one that paints nothing.
    const text = rects.map((rect) => barPath(rect, toShape, shape.points.length === 2)).join(' ') || '0 0 m';
    return [{ start: page.ops[shape.first].start, end: page.ops[shape.last].end, text }];
  });
}

/** A link that now runs over two lines becomes two. One whose words are gone stays for the person to delete, unless they were its address. */
function moveLink({ page, toPage }: TextPage, { annotation }: Follower, rects: readonly Rect[]): void {
  const { context } = page.doc;
  rects.forEach((rect, index) => {
    const link = index === 0 ? annotation! : annotation!.clone();
    link.set(
      PDFName.of('Rect'),
      context.obj(boundingRect(cornersOf(rect).map((corner) => transformPoint(toPage, corner)))),
    );
    link.delete(PDFName.of('QuadPoints'));
    if (index === 0) return;
    for (const key of ['StructParent', 'NM']) link.delete(PDFName.of(key));
    page.node.addAnnot(context.register(link));
  });
}

/** Gives the annotations that changed, for their looks to be drawn anew. One whose words are all gone stays as it is. */
export function moveMarks({ page, followers }: OldParagraph, lines: readonly PlacedLine[]): PDFDict[] {
  const marks = groupBy(
    followers.filter(({ kind }) => kind === 'mark'),
    ({ annotation }) => annotation!,
  );
  return [...marks].flatMap(([annotation, pieces]) => {
    const quads = groupsOf(numbersOf(annotation, 'QuadPoints'), 8);
    const moved = new Map(pieces.map((follower) => [follower.piece!, newPlaces(follower, lines)]));
    if (![...moved.values()].some(Boolean)) return [];
    const places: (Rect | number[])[] = (quads.length > 0 ? quads : [[]]).flatMap<Rect | number[]>(
      (quad, piece) => moved.get(piece) ?? [quad],
    );
    if (places.length === 0) return [];
    const now = joinOnLine(places).map((place) => (isRect(place) ? quadOnPage(page, place) : place));
    const isDrawn = quads.length === 0 && now.length === 1;
    const Rect = boundingRect(pointsOf(now.flat()));
    setEntries(annotation, { Rect, ...(!isDrawn && { QuadPoints: now.flat() }) });
    return [annotation];
  });
}

/** What moved is given in the text's frame, what stayed as its corners on the page. */
const isRect = (place: Rect | number[]): place is Rect => place.length === 4;

/** Marked text that went on in the next line may now stand in one: then the blank between is marked too. */
function joinOnLine(places: readonly (Rect | number[])[]): (Rect | number[])[] {
  const joined: (Rect | number[])[] = [];
  for (const place of places) {
    const last = joined.at(-1);
    const goesOn =
      last &&
      isRect(last) &&
      isRect(place) &&
      Math.abs(place[1] - last[1]) < 1 &&
      place[0] > last[0] &&
      place[0] - last[2] < 0.6 * (last[3] - last[1]);
    if (goesOn) joined[joined.length - 1] = boundingRect([...cornersOf(last), ...cornersOf(place)]);
    else joined.push(place);
  }
  return joined;
}

function quadOnPage({ toPage }: TextPage, [x1, y1, x2, y2]: Rect): number[] {
  const corners: Point[] = [
    [x1, y2],
    [x2, y2],
    [x1, y1],
    [x2, y1],
  ];
  return corners.flatMap((corner) => transformPoint(toPage, corner));
}

/** From and to, in sizes above the baseline. */
const BARS = { underline: [-0.15, -0.09], strike: [0.27, 0.33], highlight: [-0.22, 0.9] };

/** The operators for new bars of one kind, in the page's initial state. */
export function newBars({ toPage }: TextPage, lines: readonly PlacedLine[], kind: keyof typeof BARS): string[] {
  const colorOf = ({ letter: { change, model } }: PlacedLetter) => {
    if (!change[kind]) return undefined;
    const values = kind === 'highlight' ? change.highlight : change.color;
    return fillOperator(values ? { fill: { space: 'rgb', values } } : model.models[0].run);
  };
  return stretches(lines, colorOf).map((stretch) => {
    const [below, above] = BARS[kind].map((share) => share * stretch[0].letter.size);
    return `/Artifact BMC q ${colorOf(stretch[0])} ${barPath(rectAround(stretch, [0, below, 0, above]), toPage)} f Q EMC`;
  });
}
