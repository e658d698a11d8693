/** What one walk over all dictionaries finds against PDF/A. Putting it into words is left to the pre-check. */

import { PDFArray, type PDFDict, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags } from '../../../pdf/annotations/annotation-look.ts';
import {
  dictAt,
  dictOf,
  entryAt,
  flagAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
  pdfName,
  readNumberArray,
} from '../../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../../pdf/objects/walk-dicts.ts';
import { isAddedLater, type PdfaClaim } from './further-rules.ts';

/**
 * Compared with S in whatever dictionary the walk meets, not just in actions. That is why
 * findInObjects has to leave out structure elements, where Sound may be the name of a tag.
 */
const FORBIDDEN_ACTIONS = new Set(
  'Launch Sound Movie ResetForm ImportData JavaScript Hide Rendition Trans GoTo3DView SetState NoOp'.split(' '),
);

/**
 * File attachments are missing here because judgeAnnotation decides on them by part: parts 2 and 3
 * let them pass, 1 and 4 refuse them unless isAddedLater excuses them.
 */
export const FORBIDDEN_ANNOTATIONS = new Set(['Sound', 'Movie', '3D', 'Screen', 'Projection']);

export interface ObjectFindings {
  scripts: number;
  actions: Set<string>;
  /** The subtype of each annotation that doesn't print or has no appearance. */
  annotations: string[];
  annotationTypes: Set<string>;
  lzw: number;
  external: number;
  interpolated: number;
  transparent: number;
  /** The catalog, a page or a picture lists files that belong to it. */
  hasAssociatedFiles: boolean;
}

/**
 * Filter holds one name or a list of names, so a single one is wrapped first. Comparing by
 * identity works because the library keeps one PDFName for equal names.
 */
function usesFilter(dict: PDFDict, name: string): boolean {
  const filter = entryAt(dict, 'Filter');
  return (filter instanceof PDFName ? [filter] : itemsOf(filter)).includes(pdfName(name));
}

export const usesLzw = (dict: PDFDict) => usesFilter(dict, 'LZWDecode');

/** The step of an encryption of its own; the one named "Identity" changes nothing. */
export function isEncryptedApart(dict: PDFDict): boolean {
  if (!usesFilter(dict, 'Crypt')) return false;
  const stored = entryAt(dict, 'DecodeParms');
  // DecodeParms is a single dictionary or a list of them. A step without a Name passes just like
  // Identity, so Crypt by itself gives false.
  const names = (stored instanceof PDFArray ? itemsOf(stored) : [stored]).map((one) => nameAt(dictOf(one), 'Name'));
  return names.some((name) => name !== undefined && name !== 'Identity');
}

/** For a graphics state. */
export function setsTransparency(state: PDFDict): boolean {
  // Readers count with six decimal places.
  const isFaded = (key: string) => (numberAt(state, key) ?? 1) < 0.9999995;
  // Of a list the first entry decides: ['Multiply', 'Normal'] counts as transparent, ['Normal',
  // 'Multiply'] doesn't.
  const mode = entryAt(state, 'BM');
  const [blend] = mode instanceof PDFArray ? itemsOf(mode) : [mode];
  const blends = blend instanceof PDFName && !['Normal', 'Compatible'].includes(blend.decodeText());
  return isFaded('CA') || isFaded('ca') || blends || dictAt(state, 'SMask') !== undefined;
}

export function hasNoArea(annot: PDFDict): boolean {
  // Without four readable numbers the answer is false, so such an annotation is still judged. One
  // flat side is enough: [0, 0, 9, 0] has a height of 0.
  const rect = readNumberArray(entryAt(annot, 'Rect'));
  return rect?.length === 4 && (Math.abs(rect[2] - rect[0]) < 0.01 || Math.abs(rect[3] - rect[1]) < 0.01);
}

function judgeAnnotation(annot: PDFDict, claim: PdfaClaim, found: ObjectFindings): void {
  const { part } = claim;
  const subtype = nameAt(annot, 'Subtype') ?? '';
  if (
    (FORBIDDEN_ANNOTATIONS.has(subtype) || (subtype === 'FileAttachment' && [1, 4].includes(part))) &&
    !isAddedLater(claim, subtype)
  )
    found.annotationTypes.add(subtype);
  if (['Popup', 'Link', 'Projection'].includes(subtype) || hasNoArea(annot)) return;
  const { print, invisible, hidden, noView } = ANNOT_FLAGS;
  // Print has to be set and the other three clear; flags outside the mask don't matter. With F 4
  // an annotation shows, without F it doesn't.
  const shows = (annotFlags(annot) & (print | invisible | hidden | noView)) === print;
  // In the first part only fields need one.
  const needsLooks = part > 1 || subtype === 'Widget';
  if (!shows || (needsLooks && !entryAt(dictAt(annot, 'AP'), 'N'))) found.annotations.push(subtype || 'Anmerkung');
}

/** `idle` is what nothing draws with; how it is packed counts all the same. */
export function findInObjects(doc: PDFDocument, claim: PdfaClaim, idle: ReadonlySet<PDFObject>): ObjectFindings {
  const found: ObjectFindings = {
    scripts: 0,
    actions: new Set(),
    annotations: [],
    annotationTypes: new Set(),
    lzw: 0,
    external: 0,
    interpolated: 0,
    transparent: 0,
    hasAssociatedFiles: false,
  };
  walkDicts(doc, (dict, stream) => {
    // Files, LZW and external data count for idle objects too, so they stand before the return.
    // What follows it skips idle ones.
    found.hasAssociatedFiles ||= itemsOf(entryAt(dict, 'AF')).length > 0;
    if (stream && usesLzw(dict)) found.lzw++;
    if (stream && ['F', 'FFilter', 'FDecodeParms'].some((key) => entryAt(dict, key))) found.external++;
    if (idle.has(stream ?? dict)) return;
    const action = nameAt(dict, 'S');
    if (
      action &&
      FORBIDDEN_ACTIONS.has(action) &&
      !isAddedLater(claim, action) &&
      !hasName(dict, 'Type', 'StructElem')
    ) {
      found.actions.add(action);
      if (action === 'JavaScript') found.scripts++;
    }
    if (stream) {
      if (flagAt(dict, 'Interpolate')) found.interpolated++;
      const isBlended = hasName(dict, 'Subtype', 'Form') && hasName(dictAt(dict, 'Group'), 'S', 'Transparency');
      if (isBlended || (hasName(dict, 'Subtype', 'Image') && entryAt(dict, 'SMask'))) found.transparent++;
    } else if (hasName(dict, 'Type', 'Annot') || (entryAt(dict, 'Rect') && entryAt(dict, 'Subtype'))) {
      // Type may be missing in an annotation, so Rect together with Subtype is enough to be taken
      // for one. Without this, such a dictionary would be looked at as a graphics state.
      judgeAnnotation(dict, claim, found);
    } else if (setsTransparency(dict)) found.transparent++;
  });
  // Adds one for the whole list, however many scripts it names. A list beside one script action in
  // the catalog thus makes 2.
  if (entryAt(dictAt(doc.catalog, 'Names'), 'JavaScript')) found.scripts++;
  return found;
}
