/** Where a document uses RGB without a profile, and the content outside the pages in which that may be. */

import { PDFDict, type PDFDocument, type PDFObject, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { isRegularByte } from '../../pdf/content/content-lexer.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictEntry } from '../../pdf/content/operands.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { dictAt, dictsAt, entryAt, hasName, numberAt } from '../../pdf/objects/dict-entries.ts';
import { someDict, walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { type ColorSpace, fullSpaceName, readColorSpace } from '../../pdf/resources/color-space.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

export const COLOR_SPACE_KEYS = ['ColorSpace', 'CS', 'Colorants'];

function isRgbInlineImage({ operator, operands: [entries] }: ContentOp): boolean {
  if (operator !== 'BI' || entries?.type !== 'dict') return false;
  const space = dictEntry(entries.entries, 'CS') ?? dictEntry(entries.entries, 'ColorSpace');
  const name = space?.type === 'array' ? space.items[1] : space;
  return name?.type === 'name' && fullSpaceName(name.value) === 'DeviceRGB';
}

function setsDeviceRgb(op: ContentOp): boolean {
  const [first] = op.operands;
  if (op.operator === 'cs' || op.operator === 'CS') return first?.type === 'name' && first.value === 'DeviceRGB';
  return op.operator === 'rg' || op.operator === 'RG' || isRgbInlineImage(op);
}

/** Every way to say RGB holds "RG" or the word "rg"; looking for them is far quicker than parsing. */
function mayUseRgb(content: Uint8Array): boolean {
  for (let at = 1; at < content.length; at++) {
    if (content[at] === 71 && content[at - 1] === 82) return true;
    if (content[at] === 103 && content[at - 1] === 114 && !isRegularByte(content[at + 1] ?? 32)) return true;
  }
  return false;
}

export function deviceRgbOps(content: Uint8Array | undefined): ContentOp[] {
  return content && mayUseRgb(content) ? parseContentOps(content).filter(setsDeviceRgb) : [];
}

export interface InnerContent {
  ref: PDFRef;
  stream: PDFStream;
  /** Has the resources, if any has: the stream's dictionary, or the font of a drawn glyph. */
  owner: PDFDict;
  /** The resources that list the owner. */
  parent: PDFDict | undefined;
}

/** Forms, appearances, tiling patterns and drawn glyphs, each once. */
export function innerContents(doc: PDFDocument): InnerContent[] {
  const parents = new Map<PDFDict, PDFDict>();
  const owners = new Map<PDFObject, PDFDict>();
  walkDicts(doc, (dict, stream) => {
    for (const key of ['XObject', 'Pattern', 'Font']) for (const owner of dictsAt(dict, key)) parents.set(owner, dict);
    // Appearances don't always say that they are forms, but they have a box like all forms and tiling patterns.
    const isDrawing = entryAt(dict, 'BBox') || hasName(dict, 'Subtype', 'Form') || numberAt(dict, 'PatternType') === 1;
    if (stream && isDrawing) owners.set(stream, dict);
    for (const glyph of dictAt(dict, 'CharProcs')?.values() ?? []) {
      if (glyph instanceof PDFRef) owners.set(doc.context.lookup(glyph) ?? glyph, dict);
    }
  });
  return doc.context.enumerateIndirectObjects().flatMap(([ref, stream]) => {
    const owner = owners.get(stream);
    return owner && stream instanceof PDFStream ? [{ ref, stream, owner, parent: parents.get(owner) }] : [];
  });
}

const restsOnDeviceRgb = (space: ColorSpace | undefined): boolean =>
  space !== undefined && (space.family === 'DeviceRGB' || restsOnDeviceRgb(space.base));

export function hasDeviceRgb(doc: PDFDocument): boolean {
  const namesRgb = (dict: PDFDict) =>
    COLOR_SPACE_KEYS.some((key) => {
      const value = entryAt(dict, key);
      const spaces = value instanceof PDFDict ? value.values() : [value];
      return spaces.some((space) => restsOnDeviceRgb(readColorSpace(doc, space)));
    });
  return (
    someDict(doc, namesRgb) ||
    doc.getPages().some((page) => deviceRgbOps(readPageContent(doc, page)).length > 0) ||
    innerContents(doc).some(({ stream }) => deviceRgbOps(tryDecodeStream(doc, stream)).length > 0)
  );
}
