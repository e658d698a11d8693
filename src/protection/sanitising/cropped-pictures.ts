/** What scans and photos hold beyond the visible part of a page. */

import type { PDFDict, PDFPage } from '@cantoo/pdf-lib';
import type { PDFWorker } from 'pdfjs-dist';
import { findMarks } from '../../pages/format/scan-marks.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements } from '../../pdf/content/image-placements.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { findPlacedForms } from '../../pdf/content/placed-forms.ts';
import { cropRect, intersection, sheetRect, shortSide } from '../../pdf/geometry/crop-rect.ts';
import { IDENTITY_MATRIX, type Matrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, type Rect } from '../../pdf/geometry/rect.ts';
import { mmToPoints, POINTS_PER_MM } from '../../pdf/geometry/units.ts';
import { dictAt, entryAt, hasName, numberArray } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import type { GrayImage } from '../../pdf/raster/gray-page.ts';
import { createRenderWorker } from '../../pdf/render-document.ts';
import { MAX_FORM_DEPTH, pageResources, resourcesOf, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { drawSheet, photosOf } from './whole-sheet.ts';

/** While one is looked at, the pictures of the others are unpacked. */
const AT_ONCE = 4;
/** Scans that state no resolution make pages as large as a table. No sheet has fewer pixels for each millimetre. */
const COARSEST = 2;
/** Darker is only the lid of a scanner, or what shows when it is open. */
const SCANNER_BLACK = 70;
/** Between a line that the crop cuts through and one that is gone. */
const CUT_LINE = mmToPoints(1.5);
/** No printer's bleed is wider, and no text stands closer to the edge of its sheet. */
const BLEED = mmToPoints(5.5);

/** Where pictures are drawn, also within forms. */
function pictureAreas(
  page: PDFPage,
  content: Uint8Array,
  resources: PDFDict | undefined,
  start: Matrix = IDENTITY_MATRIX,
  depth = 0,
): Rect[] {
  const ops = parseContentOps(content);
  const objects = dictAt(resources, 'XObject');
  const pictures = (objects?.keys() ?? []).filter((key) =>
    hasName(dictAt(objects, key.decodeText()), 'Subtype', 'Image'),
  );
  const sizes = new Map(pictures.map((key): [string, [number, number]] => [key.decodeText(), [1, 1]]));
  const areas = findImagePlacements(ops, sizes).map(({ corners }) =>
    boundingRect(corners.map((corner) => transformPoint(start, corner))),
  );
  if (depth > MAX_FORM_DEPTH) return areas;
  const inner = findPlacedForms(resources, ops, start).flatMap(({ form, matrix }) => {
    const drawn = tryDecodeStream(page.doc, form);
    const box = numberArray(entryAt(form.dict, 'BBox'), 4) as Rect | undefined;
    if (!drawn || !box) return [];
    const shown = boundingRect(cornersOf(box).map((corner) => transformPoint(matrix, corner)));
    return pictureAreas(page, drawn, resourcesOf(form.dict, resources), matrix, depth + 1).map((area) =>
      intersection(area, shown),
    );
  });
  return [...areas, ...inner];
}

/** The sheet of a printer, on which pictures reach beyond the edge that is cut, and marks say where that is. */
function hasBleed({ node }: PDFPage, part: Rect): boolean {
  const [trim, bleed] = ['TrimBox', 'BleedBox'].map((key) => numberArray(entryAt(node, key), 4));
  const isAlike = (a: readonly number[], b: readonly number[]) => a.every((side, at) => Math.abs(side - b[at]) < 1);
  return !!trim && !!bleed && isAlike(trim, part) && !isAlike(bleed, trim);
}

/** Of pictures that reach further than a printer's bleed. */
function areasBeyond(page: PDFPage): Rect[] {
  if (hasBleed(page, cropRect(page))) return [];
  const sheet = sheetRect(page);
  const part = growRect(cropRect(page), BLEED);
  return pictureAreas(page, readPageContent(page.doc, page), pageResources(page))
    .map((area) => intersection(area, sheet))
    .filter((area) => shortSide(area) > 0 && area.some((side, at) => (at < 2 ? side < part[at] : side > part[at])));
}

/** What is black from the edge of the sheet inwards, with a pixel or two of its blurred edge. */
function leaveOutBlack({ data, width, height }: GrayImage, leftOut: Uint8Array, blur: number): void {
  const open: number[] = [];
  const visit = (x: number, y: number) => {
    const pixel = y * width + x;
    if (leftOut[pixel] || data[pixel] > SCANNER_BLACK) return;
    leftOut[pixel] = 1;
    open.push(pixel);
  };
  for (let x = 0; x < width; x++) for (const y of [0, height - 1]) visit(x, y);
  for (let y = 0; y < height; y++) for (const x of [0, width - 1]) visit(x, y);
  const black: number[] = [];
  for (let pixel = open.pop(); pixel !== undefined; pixel = open.pop()) {
    black.push(pixel);
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    if (x > 0) visit(x - 1, y);
    if (x < width - 1) visit(x + 1, y);
    if (y > 0) visit(x, y - 1);
    if (y < height - 1) visit(x, y + 1);
  }
  for (const pixel of black) {
    const [x, y] = [pixel % width, Math.floor(pixel / width)];
    for (let row = Math.max(0, y - blur); row <= Math.min(height - 1, y + blur); row++)
      leftOut.fill(1, row * width + Math.max(0, x - blur), row * width + Math.min(width, x + blur + 1));
  }
}

async function hasMarksBeyond(page: PDFPage, areas: readonly Rect[], worker: () => PDFWorker): Promise<boolean> {
  const { image, scale, toPixel } = (await photosOf(page)) ?? (await drawSheet(page, worker()));
  const inPixels = (area: Rect) => boundingRect(cornersOf(area).map(toPixel)).map(Math.round) as Rect;
  const leftOut = new Uint8Array(image.data.length);
  const [left, top, right, bottom] = inPixels(intersection(growRect(cropRect(page), CUT_LINE), sheetRect(page)));
  for (let y = top; y < bottom; y++) leftOut.fill(1, y * image.width + left, y * image.width + right);
  const perMillimetre = Math.max(COARSEST, scale * POINTS_PER_MM);
  leaveOutBlack(image, leftOut, Math.ceil(perMillimetre / 2));
  await breathe();
  const places = areas.map(inPixels);
  return findMarks(image, perMillimetre, leftOut).some((mark) =>
    places.some((place) => shortSide(intersection(mark, place)) > 0),
  );
}

/** By what of them lies where, so that an unchanged page isn't looked at again. */
const known = new WeakMap<PDFPage, { areas: string; hasMarks: boolean }>();

async function lookAt(page: PDFPage, worker: () => PDFWorker): Promise<boolean> {
  const beyond = areasBeyond(page);
  if (beyond.length === 0) return false;
  const areas = `${cropRect(page)} ${beyond}`;
  const look = known.get(page);
  if (look?.areas === areas) return look.hasMarks;
  const hasMarks = await hasMarksBeyond(page, beyond, worker);
  known.set(page, { areas, hasMarks });
  return hasMarks;
}

/** Whether any of these pages has one. White paper and the dark edges of a scan don't count. */
export async function hasCroppedPicture(pages: readonly PDFPage[], signal?: AbortSignal): Promise<boolean> {
  const waiting = [...pages];
  let worker: PDFWorker | undefined;
  const engine = () => {
    worker ??= createRenderWorker();
    return worker;
  };
  let isFound = false;
  const lookOn = async () => {
    for (let page = waiting.shift(); page && !isFound; page = waiting.shift()) {
      await breathe();
      signal?.throwIfAborted();
      // One that can't be read says nothing of the others.
      const hasPicture = await lookAt(page, engine).catch(() => false);
      isFound ||= hasPicture;
    }
  };
  try {
    await Promise.all(Array.from({ length: AT_ONCE }, lookOn));
    return isFound;
  } finally {
    worker?.destroy();
  }
}
