/** An inline image as an image object, which unlike the inline one can refer to a colour profile. */

import { type PDFContext, PDFHexString, PDFNull, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../pdf/content/content-lexer.ts';
import { type ContentOp, inlineImageHeadEnd } from '../../pdf/content/content-ops.ts';
import { SHORT_FILTER_NAMES } from '../../pdf/content/short-filter-names.ts';
import { entryAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';

/**
 * Short keys of an inline image and their full names. A key that isn't here is taken as already
 * written out.
 */
const INLINE_IMAGE_KEYS = new Map(
  Object.entries({
    BPC: 'BitsPerComponent',
    CS: 'ColorSpace',
    D: 'Decode',
    DP: 'DecodeParms',
    F: 'Filter',
    H: 'Height',
    IM: 'ImageMask',
    I: 'Interpolate',
    L: 'Length',
    W: 'Width',
  }),
);

/**
 * Builds the object from the parsed operand, going down into arrays and dictionaries. The table of
 * names reaches through arrays, so each filter in a list gets its full name.
 */
function pdfObject(context: PDFContext, operand: ContentOperand, names?: ReadonlyMap<string, string>): PDFObject {
  switch (operand.type) {
    case 'number':
      return context.obj(operand.value);
    case 'bool':
      return context.obj(operand.value);
    case 'name':
      return pdfName(names?.get(operand.value) ?? operand.value);
    case 'string':
      // Written as hexadecimal, which keeps every byte without any escaping.
      return PDFHexString.fromBytes(operand.bytes);
    case 'array':
      return context.obj(operand.items.map((item) => pdfObject(context, item, names)));
    case 'dict':
      // The table isn't passed on: names inside a dictionary are kept as written.
      return context.obj(Object.fromEntries(operand.entries.map(([key, value]) => [key, pdfObject(context, value)])));
    case 'null':
      return PDFNull;
  }
}

/** Without the white space before EI. */
function filteredData(data: Uint8Array): Uint8Array {
  // Takes off one line end or blank at most: "00>" with CR and LF loses both, while two LF lose
  // one. Empty data stays empty, as there is no last byte to match.
  let end = data.length;
  if ([10, 13, 32].includes(data[end - 1])) end -= data[end - 1] === 10 && data[end - 2] === 13 ? 2 : 1;
  return data.slice(0, end);
}

/** For an image in RGB, plain or indexed; `rgb` takes the place of that space. */
export function rgbImageObject(context: PDFContext, content: Uint8Array, op: ContentOp, rgb: PDFObject) {
  const headEnd = inlineImageHeadEnd(content, op);
  const [head] = op.operands;
  // Undefined tells the converter to leave the inline image where it is.
  if (headEnd === undefined || head.type !== 'dict') return undefined;
  const dict = context.obj({ Type: 'XObject', Subtype: 'Image' });
  // Samples for each pixel, needed below to count the bytes: three for plain RGB, one for an
  // index.
  let components = 3;
  for (const [short, value] of head.entries) {
    const key = INLINE_IMAGE_KEYS.get(short) ?? short;
    if (key !== 'ColorSpace')
      dict.set(pdfName(key), pdfObject(context, value, key === 'Filter' ? SHORT_FILTER_NAMES : undefined));
    else if (value.type !== 'array') dict.set(pdfName(key), rgb);
    else {
      // The first two items, family and base, are replaced; the highest index and the colour table
      // are kept.
      components = 1;
      dict.set(
        pdfName(key),
        context.obj(['Indexed', rgb, ...value.items.slice(2).map((item) => pdfObject(context, item))]),
      );
    }
  }
  // An inline image may state a length of its own; pdf-lib writes the one that fits the stream.
  dict.delete(pdfName('Length'));
  // Leaves out the single blank after ID and the two letters of EI. The maximum keeps the end from
  // falling before the start.
  const data = content.subarray(headEnd + 1, Math.max(headEnd + 1, op.end - 2));
  // The length of filtered data doesn't follow from the picture's size, so here the blank before
  // EI can only be trimmed.
  if (entryAt(dict, 'Filter')) return PDFRawStream.of(dict, filteredData(data));
  // Counted, not trimmed: the last sample may look like a blank.
  const [width, height, bits] = ['Width', 'Height', 'BitsPerComponent'].map((key) => numberAt(dict, key) ?? 8);
  // Every row fills whole bytes: three indexed pixels of 4 bits are 12 bits and take 2 bytes. One
  // RGB pixel of 8 bits takes 3.
  return PDFRawStream.of(dict, data.slice(0, Math.ceil((width * components * bits) / 8) * height));
}
