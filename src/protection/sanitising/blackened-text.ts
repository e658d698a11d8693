/**
 * Text beneath a black area that was only laid over it: a bar from an office program, a rectangle drawn as a comment, or
 * black letters on black. It looks redacted, and everybody can copy it. So can they what lies beneath white and other
 * areas and beneath pictures.
 */

import { type PDFDocument, type PDFPage, PDFRawStream } from '@cantoo/pdf-lib';
import { groupsOf, numbersOf } from '../../annotations/appearances/annotation-entries.ts';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { pageListText } from '../../formats/list-text.ts';
import { ANNOT_FLAGS, annotFlags, appearanceStreamOf, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { findCovers, isBeneath } from '../../pdf/content/covered-text.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { type Glyph, isBlankGlyph, isInvisible, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { type PageLook, readPageLook } from '../../pdf/content/page-look.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene, type Shape } from '../../pdf/content/page-scene.ts';
import { colorToRgb } from '../../pdf/content/text-runs.ts';
import { type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { quadRect } from '../../pdf/geometry/quad.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { nameAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { coveredAreas } from '../../validation/revisions/covering-annotations.ts';
import { letsThrough } from '../../validation/revisions/see-through.ts';

/** Of every colour component, from black to white. */
const DARK = 0.25;
/** Nothing lower or narrower covers a letter. In points. */
const LEAST_SIDE = 4;
/** On a page. A single one may lie beneath a thick line. */
const FEWEST_LETTERS = 3;
/** The middle of a letter above its baseline, as a share of the text size. */
const MIDDLE = 0.3;

const PAINTS_AREAS = /(?:^|[\s\])>])[fFbB]\*?(?=\s|$)/;

/** What one filling operation paints. */
interface Area {
  /** Index of its last operation before the one that fills. */
  at: number;
  rects: Rect[];
  clip: Rect | undefined;
  /** Covers all of its place. */
  isSolid: boolean;
  isDark: boolean;
}

/** `cover` is white or of any other colour. */
type Hiding = 'black' | 'cover' | 'picture';

const isIn = ([x1, y1, x2, y2]: Rect, [x, y]: Point) => x > x1 && x < x2 && y > y1 && y < y2;

/** A frame is a rectangle in another one, and hides nothing within. */
const covers = ({ rects, clip }: Area, point: Point) =>
  rects.filter((rect) => isIn(rect, point)).length % 2 === 1 && (!clip || isIn(clip, point));

/** Office programs begin a rectangle in the middle of a side. */
function isBox({ points, isCurved }: Shape): boolean {
  const bounds = boundingRect(points);
  const [x1, y1, x2, y2] = bounds;
  if (isCurved || !isLarge(bounds)) return false;
  const isNear = (distance: number) => Math.abs(distance) < 0.5;
  const isOnSide = ([x, y]: Point) => [x - x1, x2 - x, y - y1, y2 - y].some(isNear);
  const corners = cornersOf(bounds);
  return (
    points.every(isOnSide) && corners.every(([x, y]) => points.some((at) => isNear(at[0] - x) && isNear(at[1] - y)))
  );
}

/** Black stays black, whatever it is laid over. */
const isBlended = (painting: readonly ContentOp[], look: PageLook) =>
  painting.some(({ operator, operands: [name] }) => {
    if (operator === 'gs') return name?.type === 'name' && look.isBlended(name.value);
    return operator === 'cs' && name?.type === 'name' && (name.value === 'Pattern' || !!look.colorMeaning(name.value));
  });

function isDarkPaint(painting: readonly ContentOp[], { colorMeaning }: PageLook): boolean {
  const color = painting.findLast(({ operator }) => /^(g|rg|k|scn?)$/.test(operator));
  const values = color?.operands.flatMap((operand) => (operand.type === 'number' ? operandNumber(operand) : [])) ?? [0];
  const space = painting.findLast(({ operator }) => operator === 'cs')?.operands[0];
  const meaning =
    /^scn?$/.test(color?.operator ?? '') && space?.type === 'name' ? colorMeaning(space.value) : undefined;
  if (meaning === 'other' || values.length === 0) return false;
  if (meaning === 'tint') return values[0] > 1 - DARK;
  const [cyan, magenta, yellow, black] = values;
  if (values.length === 4) return black > 1 - DARK || Math.min(cyan, magenta, yellow) > 1 - DARK;
  return Math.max(...values) < DARK;
}

/** A state that can't be carried elsewhere has a mask, which may leave out the very place where the text is. */
function isOpaque(painting: readonly ContentOp[], { fillAlpha, isPortableState }: PageLook): boolean {
  const states = painting.flatMap(({ operator, operands: [name] }) =>
    operator === 'gs' && name?.type === 'name' ? name.value : [],
  );
  return states.every(isPortableState) && (states.flatMap((name) => fillAlpha(name) ?? []).at(-1) ?? 1) === 1;
}

const isLarge = ([x1, y1, x2, y2]: Rect) => Math.min(x2 - x1, y2 - y1) >= LEAST_SIDE;

/** In the order in which they are painted. */
function paintedAreas(ops: readonly ContentOp[], look: PageLook): Area[] {
  const areas: Area[] = [];
  for (const shape of readPageScene(ops).shapes) {
    const { first, last, clip, painting } = shape;
    if (!shape.filled) continue;
    const rect = boundingRect(shape.points);
    const isOpaqueBox = isBox(shape) && isOpaque(painting, look);
    const path = areas.at(-1);
    if (path?.at === first - 1) {
      path.at = last;
      path.rects.push(rect);
      path.isSolid &&= isOpaqueBox;
      path.isDark &&= isOpaqueBox;
    } else {
      const isDark = isOpaqueBox && isDarkPaint(painting, look);
      areas.push({ at: last, rects: [rect], clip, isSolid: isOpaqueBox && !isBlended(painting, look), isDark });
    }
  }
  return areas.filter(({ rects }) => rects.some(isLarge));
}

/** The entries that hold the colour an annotation covers the page with. */
const COVERING: Record<string, string | undefined> = {
  Square: 'IC',
  Circle: 'IC',
  Polygon: 'IC',
  FreeText: 'C',
  Highlight: 'C',
  Ink: 'C',
};

function annotationAreas(doc: PDFDocument, page: PDFPage): { rect: Rect; isDark: boolean }[] {
  return pageAnnots(page).flatMap((annot) => {
    const subtype = nameAt(annot, 'Subtype') ?? '';
    const color = numbersOf(annot, COVERING[subtype] ?? '');
    const isHidden = annotFlags(annot) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView);
    const isDark = Math.max(...color) < DARK;
    const look = appearanceStreamOf(doc, annot)?.stream;
    // Lines leave the text between them in sight, and thin colours all beneath them.
    const isClear = subtype === 'Ink' || (look instanceof PDFRawStream && letsThrough(doc, look));
    if (isHidden || color.length === 0 || (isClear && !isDark) || (numberAt(annot, 'CA') ?? 1) < 1) return [];
    if (subtype !== 'Highlight') return coveredAreas(doc, page, annot).map((rect) => ({ rect, isDark }));
    return isDark ? groupsOf(numbersOf(annot, 'QuadPoints'), 8).map((quad) => ({ rect: quadRect(quad), isDark })) : [];
  });
}

/** `pictures` are the indices of operations that paint anything else. */
function isBlackened({ run }: Glyph, middle: Point, areas: readonly Area[], pictures: readonly number[]): boolean {
  const isOver = ({ at }: Area) => at > run.index;
  if (areas.some((area) => area.isDark && isOver(area) && covers(area, middle))) return true;
  const ground = areas.findLast((area) => !isOver(area) && covers(area, middle));
  if (!ground?.isDark || Math.max(...colorToRgb(run.fill)) >= DARK) return false;
  return !pictures.some((at) => at > ground.at && at < run.index);
}

/** Of its area. What covers that much is the ground of a page, or a scan over its recognised words. */
const WHOLE_PAGE = 0.7;

const areaOf = ([x1, y1, x2, y2]: Rect) => (x2 - x1) * (y2 - y1);

/** What hides text on the page. */
function hidingOn(doc: PDFDocument, page: PDFPage): Set<Hiding> {
  const found = new Set<Hiding>();
  const content = readPageContent(doc, page);
  const drawn = annotationAreas(doc, page);
  const paintsAreas = PAINTS_AREAS.test(decodeLatin1(content));
  const ops = paintsAreas || /\sDo\s/.test(decodeLatin1(content)) ? parseContentOps(content) : [];
  const areas = paintsAreas ? paintedAreas(ops, readPageLook(doc, page)) : [];
  const { width, height } = page.getSize();
  const isPart = (rect: Rect) => areaOf(rect) < WHOLE_PAGE * width * height;
  const firstText = ops.findIndex(({ operator }) => operator === 'Tj' || operator === 'TJ');
  const isLate = (at: number) => firstText >= 0 && at > firstText;
  const lids = areas.filter(({ at, isSolid, rects }) => isSolid && isLate(at) && rects.every(isPart));
  const pictures = findCovers(page, ops).filter(({ op, corners }) => isLate(op) && isPart(boundingRect(corners)));
  // Reading the letters takes longest, and hardly a page has such areas.
  if (drawn.length + lids.length + pictures.length === 0 && !areas.some(({ isDark }) => isDark)) return found;
  const pageRuns = readPageRuns(doc, page);
  const painted = pageRuns.ops.flatMap(({ operator }, at) => (/^(Do|sh|BI)$/.test(operator) ? at : []));
  const letters = [...pageGlyphs(pageRuns)].flatMap((glyph) => {
    if (isBlankGlyph(glyph)) return [];
    const [a, b] = glyph.matrix;
    return { glyph, middle: transformPoint(glyph.matrix, [glyph.width / 2 / (Math.hypot(a, b) || 1), MIDDLE]) };
  });
  /** Some programs paint a text twice, with its ground between. */
  const isRepeated = ({ glyph, middle }: (typeof letters)[number], at: number) =>
    letters.some(
      (other) =>
        other.glyph.run.index > at &&
        other.glyph.code === glyph.code &&
        Math.hypot(other.middle[0] - middle[0], other.middle[1] - middle[1]) < 1,
    );
  const counts = { black: 0, cover: 0, picture: 0 };
  let isScan = true;
  for (const letter of letters) {
    const { glyph, middle } = letter;
    const { index } = glyph.run;
    const picture = pictures.find((other) => other.op > index && isBeneath(middle, other));
    const cover = lids.find((area) => area.at > index && covers(area, middle));
    if (isInvisible(glyph.run) && !glyph.run.isCovered) continue;
    isScan &&= !!picture;
    const over = drawn.filter(({ rect }) => isIn(rect, middle));
    if (over.some(({ isDark }) => isDark) || isBlackened(glyph, middle, areas, painted)) counts.black++;
    else if (over.length > 0) counts.cover++;
    else if (cover && !found.has('cover') && !isRepeated(letter, cover.at)) counts.cover++;
    else if (picture && !found.has('picture') && !isRepeated(letter, picture.op)) counts.picture++;
    for (const hiding of ['black', 'cover', 'picture'] as const)
      if (counts[hiding] >= FEWEST_LETTERS) found.add(hiding);
  }
  // Some programs put all recognised words beneath their picture.
  if (isScan) found.delete('picture');
  return found;
}

/** The numbers of the pages that have such text, and what hides it there. Looks only at `pages`, if given. */
export async function pagesWithHiding(doc: PDFDocument, signal?: AbortSignal, pages?: readonly PDFPage[]) {
  const found: { pageNumber: number; hiding: ReadonlySet<Hiding> }[] = [];
  const asked = pages && new Set(pages);
  for (const [index, page] of doc.getPages().entries()) {
    if (asked && !asked.has(page)) continue;
    try {
      const hiding = hidingOn(doc, page);
      if (hiding.size > 0) found.push({ pageNumber: index + 1, hiding });
    } catch (error) {
      // A page that can't be read is no reason to leave out the others.
      console.warn(error);
    }
    await breathe();
    signal?.throwIfAborted();
  }
  return found;
}

export async function blackenedTextWarning(doc: PDFDocument, signal?: AbortSignal): Promise<string | undefined> {
  const pages = await pagesWithHiding(doc, signal);
  if (pages.length === 0) return undefined;
  const isBlack = pages.every(({ hiding }) => hiding.has('black') && hiding.size === 1);
  const where = isBlack ? 'Unter schwarzen Flächen' : 'Unter Flächen oder Bildern';
  return `${where} steht noch Text (${pageListText(pages.map(({ pageNumber }) => pageNumber))}). Er ist nur verdeckt: Wer die Datei bekommt, kann ihn lesen und kopieren. Weg ist er erst, wenn du die Stellen mit „Schwärzen“ markierst und die Schwärzung anwendest.`;
}
