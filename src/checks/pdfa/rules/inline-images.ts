/**
 * Pictures inside content, which the walk over all objects doesn't meet: PDF/A wants them unsmoothed too, and not packed
 * with LZW.
 */

import { type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { decodeLatin1, toHex } from '../../../formats/bytes.ts';
import { type ContentOp, inlineImageHeadEnd, parseContentOps } from '../../../pdf/content/content-ops.ts';
import { serializeName, serializeOperand } from '../../../pdf/content/content-write.ts';
import { dictEntry } from '../../../pdf/content/operands.ts';
import type { ContentEdit } from '../../../pdf/content/page-content.ts';
import { SHORT_FILTER_NAMES } from '../../../pdf/content/short-filter-names.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { changeContents } from '../change-contents.ts';

/**
 * The lookbehind keeps the key out of the match, so an edit replaces the word "true" alone.
 */
const SMOOTHED = /(?<=\/I(?:nterpolate)?\s+)true/;
/**
 * Matches the short name and /LZWDecode alike.
 */
const LZW = /\/LZW/;
const FILTER_KEYS = ['F', 'Filter', 'DP', 'DecodeParms'];

/** In digits, which every reader knows; the page packs them again. Undefined for what can't be unpacked. */
function inDigits(doc: PDFDocument, content: Uint8Array, op: ContentOp, headEnd: number): string | undefined {
  const [head] = op.operands;
  // Unpacking parameters aren't carried over, so such a picture stays packed and can only lose its
  // smoothing.
  if (head.type !== 'dict' || dictEntry(head.entries, 'DP') || dictEntry(head.entries, 'DecodeParms')) return undefined;
  const filter = dictEntry(head.entries, 'F') ?? dictEntry(head.entries, 'Filter');
  const names = (filter?.type === 'array' ? filter.items : [filter]).map((item) =>
    item?.type === 'name' ? (SHORT_FILTER_NAMES.get(item.value) ?? item.value) : '',
  );
  // Leaves out the one byte behind the head and the closing "EI", so that only the packed data
  // remains.
  const packed = PDFRawStream.of(doc.context.obj({ Filter: names }), content.slice(headEnd + 1, op.end - 2));
  const plain = tryDecodeStream(doc, packed);
  if (!plain) return undefined;
  // Without its smoothing key a picture counts as unsmoothed, so a repacked one needs no second
  // edit.
  const entries = head.entries.filter(([key]) => !FILTER_KEYS.includes(key) && !['I', 'Interpolate'].includes(key));
  const written = entries.map(([key, value]) => `${serializeName(key)} ${serializeOperand(value)}`);
  return `BI ${written.join(' ')} /F /AHx ID ${toHex(plain)}> EI`;
}

function mendedParts(doc: PDFDocument, content: Uint8Array): ContentEdit[] {
  // One character stands for one byte here, so places in the text serve as byte offsets for the
  // edits.
  const text = decodeLatin1(content);
  // Far quicker than reading all operations, which hardly any page needs.
  if (!SMOOTHED.test(text) && !LZW.test(text)) return [];
  return parseContentOps(content).flatMap((op) => {
    const end = op.operator === 'BI' ? inlineImageHeadEnd(content, op) : undefined;
    if (end === undefined) return [];
    // The quick test may have matched text elsewhere in the content, so each head is tested by
    // itself.
    const head = text.slice(op.start, end);
    const repacked = LZW.test(head) ? inDigits(doc, content, op, end) : undefined;
    if (repacked) return [{ start: op.start, end: op.end, text: repacked }];
    const found = SMOOTHED.exec(head);
    if (!found) return [];
    // With "BI /W 8 /I true" starting at 100, the match lies at 11, and the edit covers 111 to
    // 115.
    const start = op.start + found.index;
    return [{ start, end: start + found[0].length, text: 'false' }];
  });
}

export const fitInlineImages = (doc: PDFDocument) => changeContents(doc, (content) => mendedParts(doc, content));
