/** The photos that can be computed anew without harm, with the largest size at which each is seen. */

import { type PDFDict, type PDFDocument, type PDFObject, type PDFPage, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { findImagePlacements, imageXObjectSizes } from '../../pdf/content/image-placements.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { appearanceStreams, drawingOf } from '../../pdf/content/unused-resources.ts';
import { usedResources } from '../../pdf/copying/used-resources.ts';
import { A4_SIZE } from '../../pdf/geometry/page-size.ts';
import { POINTS_PER_INCH } from '../../pdf/geometry/units.ts';
import { dictAt, dictsAt, entryAt, hasName, nameAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { breathe } from '../../pdf/pause.ts';
import { readColorSpace } from '../../pdf/resources/color-space.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';

export interface RecompressibleImage {
  ref: PDFRef;
  stream: PDFRawStream;
  /** In pixels. */
  width: number;
  height: number;
  /** In points, each the largest of all placements. */
  shownWidth: number;
  shownHeight: number;
  kind: 'jpeg' | 'raw';
  components: 1 | 3;
}

/** Transparency, inverted colours and the layer would be lost. */
const UNSAFE_KEYS = ['SMask', 'Mask', 'Decode', 'ImageMask', 'OC'];

/** 0 for every space but gray and RGB. */
function colorComponents(doc: PDFDocument, colorSpace: PDFObject | undefined): 0 | 1 | 3 {
  const space = readColorSpace(doc, colorSpace);
  if (!space || !/^(Device(Gray|RGB)|Cal|ICC)/.test(space.family)) return 0;
  return space.components === 1 || space.components === 3 ? space.components : 0;
}

function kindOf(dict: PDFDict): RecompressibleImage['kind'] | undefined {
  const filter = nameAt(dict, 'Filter');
  // The browser's decoder can't be told to leave out the colour transform.
  if (filter === 'DCTDecode') return numberAt(dictAt(dict, 'DecodeParms'), 'ColorTransform') === 0 ? undefined : 'jpeg';
  return filter === 'FlateDecode' || !entryAt(dict, 'Filter') ? 'raw' : undefined;
}

export function readImage(doc: PDFDocument, ref: PDFObject | undefined): RecompressibleImage | undefined {
  const stream = doc.context.lookup(ref);
  if (!(ref instanceof PDFRef) || !(stream instanceof PDFRawStream)) return undefined;
  const { dict } = stream;
  if (!hasName(dict, 'Subtype', 'Image') || numberAt(dict, 'BitsPerComponent') !== 8) return undefined;
  const [width, height] = [numberAt(dict, 'Width'), numberAt(dict, 'Height')];
  const [kind, components] = [kindOf(dict), colorComponents(doc, entryAt(dict, 'ColorSpace'))];
  if (!width || !height || !kind || !components || UNSAFE_KEYS.some((key) => entryAt(dict, key))) return undefined;
  return { ref, stream, width, height, shownWidth: 0, shownHeight: 0, kind, components };
}

/** What forms, patterns, letters, appearances and masks use: how large it is seen there isn't known here. */
function usedBesidePages(doc: PDFDocument): Set<PDFObject | undefined> {
  const used = new Set<PDFObject | undefined>();
  const note = (resources: PDFDict | undefined, streams: PDFObject[]) => {
    if (!resources || streams.length === 0 || !dictAt(resources, 'XObject')) return;
    for (const value of dictAt(usedResources(doc, resources, streams), 'XObject')?.values() ?? []) used.add(value);
  };
  walkDicts(doc, (dict, stream) => {
    used.add(dict.get(pdfName('SMask'))).add(dict.get(pdfName('Mask')));
    note(dictAt(dict, 'Resources'), stream ? [stream] : (dictAt(dict, 'CharProcs')?.values() ?? []));
  });
  // Those without resources of their own take the page's.
  const borrowing = (values: PDFObject[]) =>
    values
      .map((value) => drawingOf(doc, value))
      .flatMap((drawing) => (drawing && !drawing.resources ? drawing.streams : []));
  for (const resources of new Set(doc.getPages().map(pageResources))) {
    const kinds = ['XObject', 'Pattern', 'Font', 'ExtGState'];
    note(resources, borrowing(kinds.flatMap((kind) => dictAt(resources, kind)?.values() ?? [])));
  }
  for (const page of doc.getPages()) {
    const looks = dictsAt(page.node, 'Annots').flatMap((annotation) => appearanceStreams(doc, annotation));
    note(pageResources(page), borrowing(looks));
  }
  return used;
}

/** In points: the longer side of a page that may be a larger sheet. */
const SMALL_SIDE = 700;
/** In dots per inch; hardly anybody scans small papers finer than this. */
const FINEST_SCAN = 400;

/**
 * A scan whose resolution is stated too high, such as 600 for 150, makes a sheet as small as a card. Its letters would be
 * gone if its picture had no more pixels than a card needs, so it counts as seen on a common sheet.
 */
function sheetEnlargement(page: PDFPage, image: RecompressibleImage, shownWidth: number, shownHeight: number): number {
  const longerSide = Math.max(page.getWidth(), page.getHeight()) * (numberAt(page.node, 'UserUnit') ?? 1);
  const shown = Math.max(shownWidth, shownHeight);
  if (longerSide > SMALL_SIDE || shown < 0.8 * longerSide) return 1;
  const isFine = Math.max(image.width, image.height) > (FINEST_SCAN * shown) / POINTS_PER_INCH;
  return isFine ? Math.max(...A4_SIZE) / longerSide : 1;
}

/** Each image that the page's content draws, with its size in points; undefined when the content can't be read. */
function findImageDraws(page: PDFPage): { name: string; width: number; height: number }[] | undefined {
  const unit = numberAt(page.node, 'UserUnit') ?? 1;
  try {
    const ops = parseContentOps(readPageContent(page.doc, page));
    return findImagePlacements(ops, imageXObjectSizes(page)).flatMap(({ name, matrix: [a, b, c, d] }) =>
      name === null ? [] : { name, width: Math.hypot(a, b) * unit, height: Math.hypot(c, d) * unit },
    );
  } catch {
    return undefined;
  }
}

export async function findRecompressibleImages(doc: PDFDocument): Promise<RecompressibleImage[]> {
  const images = new Map<PDFObject | undefined, RecompressibleImage | undefined>();
  const unread = new Set<PDFObject>();
  for (const page of doc.getPages()) {
    const listed = dictAt(pageResources(page), 'XObject');
    for (const ref of listed?.values() ?? []) if (!images.has(ref)) images.set(ref, readImage(doc, ref));
    if (!listed?.values().some((ref) => images.get(ref))) continue;
    const draws = findImageDraws(page);
    if (!draws) for (const ref of listed.values()) unread.add(ref);
    for (const { name, width, height } of draws ?? []) {
      const image = images.get(listed.get(pdfName(name)));
      if (!image) continue;
      const enlarged = sheetEnlargement(page, image, width, height);
      image.shownWidth = Math.max(image.shownWidth, enlarged * width);
      image.shownHeight = Math.max(image.shownHeight, enlarged * height);
    }
    await breathe();
  }
  const drawn = [...images.values()].flatMap((image) => (image?.shownWidth && !unread.has(image.ref) ? image : []));
  if (drawn.length === 0) return drawn;
  const elsewhere = usedBesidePages(doc);
  return drawn.filter(({ ref }) => !elsewhere.has(ref));
}
