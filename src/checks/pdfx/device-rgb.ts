/** Where a document uses RGB without a profile. */

import { PDFDict, type PDFDocument } from '@cantoo/pdf-lib';
import { isRegularByte } from '../../pdf/content/content-lexer.ts';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictEntry } from '../../pdf/content/operands.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { entryAt } from '../../pdf/objects/dict-entries.ts';
import { someDict } from '../../pdf/objects/walk-dicts.ts';
import { type ColorSpace, fullSpaceName, readColorSpace } from '../../pdf/resources/color-space.ts';
import { innerContents } from '../../pdf/resources/inner-contents.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/**
 * Shared with the converter, so that the search and the conversion look under the same keys.
 */
export const COLOR_SPACE_KEYS = ['ColorSpace', 'CS', 'Colorants'];

/**
 * Recognises RGB in both spellings of the key and the name, plain or as the base of an indexed
 * space.
 */
function isRgbInlineImage({ operator, operands: [entries] }: ContentOp): boolean {
  if (operator !== 'BI' || entries?.type !== 'dict') return false;
  const space = dictEntry(entries.entries, 'CS') ?? dictEntry(entries.entries, 'ColorSpace');
  // In [/I /RGB 0 <00ff00>] the base is the second item; a plain space is the name itself.
  const name = space?.type === 'array' ? space.items[1] : space;
  return name?.type === 'name' && fullSpaceName(name.value) === 'DeviceRGB';
}

/**
 * A cs with a resource's name isn't counted here: the space behind that name is found through the
 * dictionaries instead.
 */
function setsDeviceRgb(op: ContentOp): boolean {
  const [first] = op.operands;
  if (op.operator === 'cs' || op.operator === 'CS') return first?.type === 'name' && first.value === 'DeviceRGB';
  return op.operator === 'rg' || op.operator === 'RG' || isRgbInlineImage(op);
}

/** Every way to say RGB holds "RG" or the word "rg"; looking for them is far quicker than parsing. */
function mayUseRgb(content: Uint8Array): boolean {
  // Starts at the second byte because each test looks back at the one before.
  for (let at = 1; at < content.length; at++) {
    if (content[at] === 71 && content[at - 1] === 82) return true;
    // The word must end after "rg", so "/Merge" is no hit. At the end of the content a blank
    // stands in for the missing byte. A false hit, such as one inside a string, costs just the
    // parsing.
    if (content[at] === 103 && content[at - 1] === 114 && !isRegularByte(content[at + 1] ?? 32)) return true;
  }
  return false;
}

/**
 * Gives no operators for missing content, so callers can pass on a stream that couldn't be
 * decoded.
 */
export function deviceRgbOps(content: Uint8Array | undefined): ContentOp[] {
  return content && mayUseRgb(content) ? parseContentOps(content).filter(setsDeviceRgb) : [];
}

/**
 * Follows the bases down, so a spot colour or an indexed space over DeviceRGB counts as well.
 */
const restsOnDeviceRgb = (space: ColorSpace | undefined): boolean =>
  space !== undefined && (space.family === 'DeviceRGB' || restsOnDeviceRgb(space.base));

/**
 * Looks through the dictionaries, then the pages, then the inner contents, and stops at the first
 * hit.
 */
export function hasDeviceRgb(doc: PDFDocument): boolean {
  const namesRgb = (dict: PDFDict) =>
    COLOR_SPACE_KEYS.some((key) => {
      const value = entryAt(dict, key);
      // A single space is wrapped in a list, so that both kinds of entry go through the same test.
      const spaces = value instanceof PDFDict ? value.values() : [value];
      return spaces.some((space) => restsOnDeviceRgb(readColorSpace(doc, space)));
    });
  return (
    someDict(doc, namesRgb) ||
    doc.getPages().some((page) => deviceRgbOps(readPageContent(doc, page)).length > 0) ||
    innerContents(doc).some(({ stream }) => deviceRgbOps(tryDecodeStream(doc, stream)).length > 0)
  );
}
