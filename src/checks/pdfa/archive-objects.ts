/** One walk over all dictionaries that takes out or mends what PDF/A forbids and a page doesn't need. */

import { PDFArray, PDFDict, type PDFDocument, PDFName, type PDFObject, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import { someContentOp } from '../../pdf/content/content-ops.ts';
import { dictEntry } from '../../pdf/content/operands.ts';
import { SHORT_FILTER_NAMES } from '../../pdf/content/short-filter-names.ts';
import {
  deleteEntries,
  dictAt,
  dictOf,
  ensureDict,
  entryAt,
  flagAt,
  hasName,
  itemsOf,
  nameAt,
  numberAt,
  pdfName,
  readNumberArray,
} from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { innerContents } from '../../pdf/resources/inner-contents.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { removeForbiddenKeys } from './forbidden-keys.ts';
import { actsOnClick, isArchivalAction } from './rules/annotation-rules.ts';
import { RESOURCE_KINDS } from './rules/drawings.ts';
import { isEncryptedApart, usesLzw } from './rules/object-findings.ts';
import { isAllowedIntent, unfitBoxes, usualBlendMode } from './rules/object-rules.ts';

/** Attributes of tags, bookmarks and resources may stand under the same keys; they have no kind. */
const isForbiddenAction = (value: PDFObject | undefined) =>
  value instanceof PDFDict && !entryAt(value, 'O') && entryAt(value, 'S') !== undefined && !isArchivalAction(value);

const isVoidAction = (owner: PDFDict, value: PDFObject | undefined) =>
  value instanceof PDFDict && !nameAt(value, 'S') && actsOnClick(owner);

function dropForbiddenActions(dict: PDFDict): void {
  for (const key of ['A', 'PA', 'OpenAction', 'Next']) {
    const value = entryAt(dict, key);
    if (isForbiddenAction(value) || (key !== 'Next' && isVoidAction(dict, value))) deleteEntries(dict, key);
    if (key !== 'Next' || !(value instanceof PDFArray)) continue;
    for (let index = value.size() - 1; index >= 0; index--)
      if (isForbiddenAction(value.lookup(index))) value.remove(index);
  }
}

const needsRepacking = (dict: PDFDict) => usesLzw(dict) || isEncryptedApart(dict);

/** The predictor isn't undone in decoding, so it passes to the new filter. A chain that ends in a picture's filter stays. */
function repack(doc: PDFDocument): void {
  for (const [ref, stream] of doc.context.enumerateIndirectObjects()) {
    const bytes = stream instanceof PDFRawStream && needsRepacking(stream.dict) && tryDecodeStream(doc, stream);
    if (!bytes) continue;
    const stored = entryAt(stream.dict, 'DecodeParms');
    const parameters = dictOf(stored instanceof PDFArray ? itemsOf(stored).at(-1) : stored)?.clone();
    deleteEntries(parameters, 'EarlyChange', 'Name');
    const { dict } = replaceStreamContent(doc, ref, stream, bytes);
    if (parameters) dict.set(pdfName('DecodeParms'), parameters);
  }
}

/** The short names are for pictures inside content. */
function writeFiltersInFull(dict: PDFDict): void {
  const filter = entryAt(dict, 'Filter');
  const inFull = (name: PDFObject | undefined) => {
    const full = name instanceof PDFName && SHORT_FILTER_NAMES.get(name.decodeText());
    return full ? pdfName(full) : undefined;
  };
  const single = inFull(filter);
  if (single) dict.set(pdfName('Filter'), single);
  if (!(filter instanceof PDFArray)) return;
  for (const [index, name] of itemsOf(filter).entries()) filter.set(index, inFull(name) ?? filter.get(index));
}

/** Where the names stand that an operator takes. */
const CATEGORIES = new Map([...RESOURCE_KINDS, ['BDC', 'Properties']]);

/** Only what the content names: with all of them, a drawn font would hold the font that it is. */
function copyNamedResources(content: Uint8Array, from: PDFDict | undefined, to: PDFDict): void {
  someContentOp(content, ({ operator, operands }) => {
    const category = operator === 'BI' ? 'ColorSpace' : CATEGORIES.get(operator);
    for (const operand of category ? operands : []) {
      const space = operand.type === 'dict' ? dictEntry(operand.entries, 'CS') : operand;
      const name = space?.type === 'name' ? pdfName(space.value) : undefined;
      const value = name && dictAt(from, category!)?.get(name);
      if (value) ensureDict(to, category!).set(name, value);
    }
  });
}

/** An old form, pattern or drawn font uses the resources of whatever draws with it; in PDF/A it must name its own. */
function giveContentsResources(doc: PDFDocument, all: Set<PDFDict>): void {
  const made = new Map<PDFDict, PDFDict>();
  for (const { stream, owner, parent } of innerContents(doc)) {
    if (dictAt(owner, 'Resources')) continue;
    const own = made.get(owner) ?? doc.context.obj({});
    made.set(owner, own);
    copyNamedResources(tryDecodeStream(doc, stream) ?? new Uint8Array(), parent, own);
  }
  for (const [owner, own] of made) {
    owner.set(pdfName('Resources'), own);
    all.add(own);
  }
}

/** Readers take a depth that is no number for none, and know that of a stencil. */
function dropFalseDepth(picture: PDFDict): void {
  const depth = numberAt(picture, 'BitsPerComponent');
  if (depth === undefined || (flagAt(picture, 'ImageMask') && depth !== 1)) deleteEntries(picture, 'BitsPerComponent');
}

/** Marks for the printer's knife that hold no page. Readers show one that is cropped to nothing as a whole. */
function dropUnfitBoxes(doc: PDFDocument): void {
  for (const { node } of doc.getPages())
    for (const key of unfitBoxes(node)) {
      const box = readNumberArray(entryAt(node, key));
      const isEmpty = box && (box[0] === box[2] || box[1] === box[3]);
      if (key !== 'MediaBox' && (key !== 'CropBox' || isEmpty)) deleteEntries(node, key);
    }
}

/** Gives all resource dictionaries, which it meets on its way. */
export function fitObjectsForArchive(doc: PDFDocument): Set<PDFDict> {
  const allResources = new Set<PDFDict>();
  let hasOldPacking = false;
  deleteEntries(doc.catalog, 'Requirements');
  dropUnfitBoxes(doc);
  walkDicts(doc, (dict, stream) => {
    removeForbiddenKeys(dict);
    // Readers take an intent that they don't know for the usual one. Layers have an "Intent" of another kind.
    const intentKey = hasName(dict, 'Subtype', 'Image') ? 'Intent' : 'RI';
    if (!isAllowedIntent(nameAt(dict, intentKey) ?? 'Perceptual', 2)) deleteEntries(dict, intentKey);
    const blend = entryAt(dict, 'BM');
    if (blend) dict.set(pdfName('BM'), pdfName(usualBlendMode(blend)));
    // The packets of pictures and pages would have to follow the same rules as the document's, and hardly ever do.
    if (
      dict !== doc.catalog &&
      dict.get(pdfName('Metadata')) instanceof PDFRef &&
      hasName(dictAt(dict, 'Metadata'), 'Type', 'Metadata')
    ) {
      deleteEntries(dict, 'Metadata');
    }
    if (stream) {
      // Of a form's two drawings only the one for old printers goes.
      deleteEntries(dict, 'Interpolate', 'PS', hasName(dict, 'Subtype2', 'PS') ? 'Subtype2' : '');
      // A page of another file, for which the form itself stands in.
      if (hasName(dict, 'Subtype', 'Form')) deleteEntries(dict, 'Ref');
      if (hasName(dict, 'Subtype', 'Image')) dropFalseDepth(dict);
      writeFiltersInFull(dict);
      hasOldPacking ||= needsRepacking(dict);
    } else {
      dropForbiddenActions(dict);
      deleteEntries(dict, 'PresSteps', 'AlternatePresentations');
    }
    const resources = dictAt(dict, 'Resources');
    if (resources) allResources.add(resources);
  });
  if (hasOldPacking) repack(doc);
  giveContentsResources(doc, allResources);
  return allResources;
}
