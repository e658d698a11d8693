/** Changes of an image that is printed on a page. Everything else on the page stays as it was. */

import { PDFDict, type PDFDocument, PDFName, type PDFPage, PDFRawStream } from '@cantoo/pdf-lib';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import {
  deleteImage,
  type ImagePlacement,
  type LocatedImage,
  listPageImages,
  locateImage,
  reframeMatrix,
  transformImage,
} from '../../pdf/content/image-placements.ts';
import { operandsMatrix } from '../../pdf/content/operands.ts';
import { spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { dropUnusedResources, listedResources } from '../../pdf/content/unused-resources.ts';
import { jpegOrientation } from '../../pdf/drawing/embed-photo.ts';
import { TURNS } from '../../pdf/drawing/images-to-pdf.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { cmOperator, IDENTITY_MATRIX, invertMatrix, type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import { dropDescription, eraseOwnTags } from './image-description.ts';
import { frameCorners } from './image-geometry.ts';
import { dropOwnLinks, moveOwnLinks } from './image-links.ts';
import { liftOutOfClip, seenPart } from './lift-image.ts';
import { embedUprightImage } from './upright-image.ts';

/** [x, y, width, height] in the image's unit square. */
export type CropRect = [x: number, y: number, width: number, height: number];

/** Points: farther away it is another image. */
const SAME_PLACE = 0.5;

/**
 * The operation that draws an image now. Earlier changes may have moved it in the content, but not on the page, so it
 * is known by its place; by its operation only where several lie exactly there.
 */
export function findImageAgain(doc: PDFDocument, pageIndex: number, { op, frame, pixels }: ImagePlacement): number {
  const corners = frameCorners(frame);
  const distance = (image: ImagePlacement) =>
    Math.max(...image.corners.map(([x, y], index) => Math.hypot(x - corners[index][0], y - corners[index][1])));
  const here = listPageImages(doc, pageIndex).filter(
    (image) => image.pixels.every((side, index) => side === pixels[index]) && distance(image) < SAME_PLACE,
  );
  const found = here.find((image) => image.op === op) ?? here.at(-1);
  if (!found) throw new Error('Das Bild wurde nicht gefunden.');
  return found.op;
}

/** Operators that a block may hold besides the image and still belong to it alone. */
const BESIDES_IMAGE = new Set(
  'q Q cm re m l c v y h W W* n gs ri i w J j M d g G rg RG k K cs CS sc SC scn SCN BDC BMC EMC'.split(' '),
);

/**
 * The outermost q … Q that clips this image and draws nothing else, as the index of its q. Office programs write such
 * blocks: moved inside of it, an image would vanish behind its own edge.
 */
function ownClipBlock(ops: readonly ContentOp[], { start, op }: ImagePlacement): number | null {
  let block: number | null = null;
  let clips = false;
  let depth = 0;
  for (let index = start - 1; index >= 0; index--) {
    const { operator } = ops[index];
    if (!BESIDES_IMAGE.has(operator)) break;
    if (operator === 'W' || operator === 'W*') clips ||= depth === 0;
    if (operator === 'Q') depth++;
    else if (operator === 'q' && depth > 0) depth--;
    else if (operator === 'q') {
      const end = closingOf(ops, index);
      if (end === null || !ops.slice(op + 1, end).every((other) => BESIDES_IMAGE.has(other.operator))) break;
      if (clips) block = index;
    }
  }
  return block;
}

function closingOf(ops: readonly ContentOp[], open: number): number | null {
  let depth = 0;
  for (let index = open; index < ops.length; index++) {
    if (ops[index].operator === 'q') depth++;
    else if (ops[index].operator === 'Q' && --depth === 0) return index;
  }
  return null;
}

/** What turns the drawing of the operation at `end` onto the page. */
export function matrixBefore(ops: readonly ContentOp[], end: number): Matrix {
  const saved: Matrix[] = [];
  let matrix = IDENTITY_MATRIX;
  for (const { operator, operands } of ops.slice(0, end)) {
    if (operator === 'q') saved.push(matrix);
    else if (operator === 'Q') matrix = saved.pop() ?? IDENTITY_MATRIX;
    else if (operator === 'cm') matrix = multiplyMatrix(operandsMatrix(operands), matrix);
  }
  return matrix;
}

/** Moves, scales or turns what can be seen of an image into the frame. */
export function reframeImage(doc: PDFDocument, pageIndex: number, op: number, frame: Matrix): void {
  const located = locateImage(doc, pageIndex, op);
  const { page, data, ops, image } = located;
  const matrix = reframeMatrix(image, frame);
  moveOwnLinks(page, visibleFrame(located), multiplyMatrix(invertMatrix(image.frame), frame));
  const block = ownClipBlock(ops, image);
  if (liftOutOfClip(located, block ?? image.start, frame, matrix)) return;
  if (block === null) {
    transformImage(doc, pageIndex, op, matrix);
    return;
  }
  const around = matrixBefore(ops, block);
  const onPage = multiplyMatrix(invertMatrix(image.matrix), matrix);
  const change = multiplyMatrix(multiplyMatrix(around, onPage), invertMatrix(around));
  const next = ops[block + 1];
  // Changed in place where there is a matrix: each move would add one more otherwise.
  const edit =
    next.operator === 'cm'
      ? { ...next, text: cmOperator(multiplyMatrix(operandsMatrix(next.operands), change)) }
      : { start: ops[block].end, end: ops[block].end, text: ` ${cmOperator(change)}` };
  writePageContent(doc, page, spliceContent(data, [edit]));
}

/** Whether q … Q already keep a clip before the image from reaching anything else. */
function isAlone(ops: readonly ContentOp[], { start, op }: ImagePlacement): boolean {
  let before = start - 1;
  while (ops[before]?.operator === 'cm') before--;
  return ops[before]?.operator === 'q' && ops[op + 1]?.operator === 'Q';
}

/** Shows only the rectangle, or the whole image again. */
export function cropImage(doc: PDFDocument, pageIndex: number, op: number, crop: CropRect | null): void {
  const located = locateImage(doc, pageIndex, op);
  const { page, data, ops, image } = located;
  const [x, y, width, height] = crop ?? [0, 0, 1, 1];
  const frame = multiplyMatrix([width, 0, 0, height, x, y], image.matrix);
  moveOwnLinks(page, visibleFrame(located), multiplyMatrix(invertMatrix(image.frame), frame));
  const oldClip = { start: ops[image.start].start, end: ops[op].start };
  const clip = crop ? `${crop.map(formatPdfNumber).join(' ')} re W n ` : '';
  const { end } = ops[op];
  const edits =
    !crop || isAlone(ops, image)
      ? [{ ...oldClip, text: clip }]
      : [
          { ...oldClip, text: `q ${clip}` },
          { start: end, end, text: ' Q' },
        ];
  writePageContent(doc, page, spliceContent(data, edits));
}

/** Takes the image off the page, and out of the file unless something else shows it. */
export function removeImage(doc: PDFDocument, pageIndex: number, op: number): void {
  const located = locateImage(doc, pageIndex, op);
  const { page, data } = located;
  const visible = visibleFrame(located);
  const listed = listedResources(doc, page);
  const { edits } = dropDescription(located);
  if (edits.length > 0) writePageContent(doc, page, spliceContent(data, edits));
  eraseOwnTags(located);
  deleteImage(doc, pageIndex, op);
  dropOwnLinks(doc, pageIndex, visible);
  dropUnusedResources(doc, listed);
}

/** The turn that a photo's file asks for, when it was placed with it. */
function storedTurn(page: PDFPage, name: string | null): Matrix {
  const objects = page.node.Resources()?.lookup(PDFName.XObject);
  const stream = name && objects instanceof PDFDict ? objects.lookup(PDFName.of(name)) : undefined;
  const isPhoto =
    stream instanceof PDFRawStream && stream.dict.lookup(PDFName.of('Filter')) === PDFName.of('DCTDecode');
  return isPhoto ? TURNS[jpegOrientation(stream.getContents())] : IDENTITY_MATRIX;
}

/** How far the frame's upper edge points up on the page as seen, 1 for upright. */
function uprightness([, , c, d]: Matrix, turn: number): number {
  const radians = (turn * Math.PI) / 180;
  return (d * Math.cos(radians) - c * Math.sin(radians)) / (Math.hypot(c, d) || 1);
}

/** Upside down, and left to right. */
const MIRRORS: readonly Matrix[] = [
  [1, 0, 0, -1, 0, 1],
  [-1, 0, 0, 1, 1, 0],
];

/** What can be seen of the image: web pages cut pictures to size with a clip of their own. */
function visibleFrame({ ops, image }: LocatedImage): Matrix {
  const clip = readPageScene(ops).settings.get(image.op)?.clip;
  const [x, y, width, height] = (clip && seenPart(image, clip)) ?? [0, 0, 0, 0];
  return width > 0 && height > 0 ? multiplyMatrix([width, 0, 0, height, x, y], image.matrix) : image.frame;
}

/** The frame in which a new picture stands as the old one was seen, not as its file stores it. */
function seenFrame(located: LocatedImage): Matrix {
  const { page, image } = located;
  const turn = pageRotation(page);
  const visible = visibleFrame(located);
  const mostUpright = (frames: Matrix[]) =>
    frames.reduce((a, b) => (uprightness(b, turn) > uprightness(a, turn) + 0.01 ? b : a));
  const stored = mostUpright([visible, multiplyMatrix(invertMatrix(storedTurn(page, image.name)), visible)]);
  // Pictures whose rows are stored from the bottom up are placed mirrored, others to look the other way.
  const isMirrored = stored[0] * stored[3] < stored[1] * stored[2];
  const frame = isMirrored ? mostUpright(MIRRORS.map((mirror) => multiplyMatrix(mirror, stored))) : stored;
  // A scan is stored as it went through the scanner, and its page is turned until it stands.
  return turn === 0 ? frame : mostUpright([1, 3, 6, 8].map((orientation) => multiplyMatrix(TURNS[orientation], frame)));
}

function imageResources(doc: PDFDocument, page: PDFPage): PDFDict {
  const own = page.node.Resources();
  const resources = own ?? doc.context.obj({});
  if (!own) page.node.set(PDFName.Resources, resources);
  const objects = resources.lookup(PDFName.XObject);
  if (objects instanceof PDFDict) return objects;
  const created = doc.context.obj({});
  resources.set(PDFName.XObject, created);
  return created;
}

/**
 * Puts another PNG or JPEG into the visible frame: as large as fits, centred, whole. Gives whether the old one had a
 * description, which it takes along.
 */
export async function replaceImage(
  doc: PDFDocument,
  pageIndex: number,
  op: number,
  bytes: Uint8Array,
): Promise<boolean> {
  const located = locateImage(doc, pageIndex, op);
  const { page, data, ops, image } = located;
  const listed = listedResources(doc, page);
  const picture = await embedUprightImage(doc, bytes);
  const frame = seenFrame(located);
  const [width, height] = [Math.hypot(frame[0], frame[1]), Math.hypot(frame[2], frame[3])];
  const aspect = picture.width / picture.height;
  const [w, h] = aspect > width / height ? [1, width / aspect / height] : [(height * aspect) / width, 1];
  const fitted = multiplyMatrix([w, 0, 0, h, (1 - w) / 2, (1 - h) / 2], frame);

  const resources = imageResources(doc, page);
  let number = 1;
  while (resources.has(PDFName.of(`PvIm${number}`))) number++;
  resources.set(PDFName.of(`PvIm${number}`), picture.ref);

  const matrix = multiplyMatrix(multiplyMatrix(picture.turn, fitted), invertMatrix(image.matrix));
  const text = `q ${cmOperator(matrix)} /PvIm${number} Do Q`;
  const edit = { start: ops[image.start].start, end: ops[op].end, text };
  const { edits, isDropped } = dropDescription(located);
  writePageContent(doc, page, spliceContent(data, [...edits, edit]));
  dropUnusedResources(doc, listed);
  return isDropped;
}
