/**
 * Fonts whose letters the file draws itself: each letter states the width that the font lists, and a code without a
 * letter gets an empty one, which is what readers show for it.
 */

import { PDFArray, type PDFDict, type PDFDocument, PDFNumber, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import { someContentOp } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber, serializeOperand } from '../../pdf/content/content-write.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { readSimpleFont } from '../../pdf/fonts/font-info.ts';
import { dictAt, ensureDict, entryAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { replaceStreamContent, tryDecodeStream } from '../../pdf/resources/stream-content.ts';

/** In the units of the font. */
function listedWidth(font: PDFDict, code: number): number {
  const widths = entryAt(font, 'Widths');
  const index = code - (numberAt(font, 'FirstChar') ?? 0);
  const width = widths instanceof PDFArray && index >= 0 && index < widths.size() ? widths.lookup(index) : undefined;
  return width instanceof PDFNumber ? width.asNumber() : 0;
}

/** The name for missing letters, which may not be shown. Some programs give it to letters that they do draw. */
const MISSING = '.notdef';

/** Of several names for a code, the last one counts. */
function nameLetter(font: PDFDict, code: number, name: string): void {
  const { context } = font;
  const encoding = ensureDict(font, 'Encoding');
  const differences = entryAt(encoding, 'Differences');
  const list = differences instanceof PDFArray ? differences : context.obj([]);
  list.push(context.obj(code));
  list.push(pdfName(name));
  encoding.set(pdfName('Differences'), list);
}

function addEmptyLetter(font: PDFDict, code: number, name: string | undefined): void {
  const { context } = font;
  const used = name || `empty${code}`;
  const drawing = context.flateStream(`${formatPdfNumber(listedWidth(font, code))} 0 d0`);
  ensureDict(font, 'CharProcs').set(pdfName(used), context.register(drawing));
  if (!name) nameLetter(font, code, used);
}

function stateWidth(doc: PDFDocument, ref: PDFRef, width: number): void {
  const stream = doc.context.lookup(ref);
  const content = tryDecodeStream(doc, ref);
  const edits: ContentEdit[] = [];
  const isStated = someContentOp(content ?? new Uint8Array(), ({ operator, operands, start, end }) => {
    if (!/^d[01]$/.test(operator)) return false;
    const stated = [formatPdfNumber(width), ...operands.slice(1).map(serializeOperand), operator].join(' ');
    if (operandNumber(operands[0]) !== width) edits.push({ start, end, text: stated });
    return true;
  });
  if (!isStated) edits.push({ start: 0, end: 0, text: `${formatPdfNumber(width)} 0 d0\n` });
  if (content && edits.length > 0 && stream instanceof PDFStream)
    replaceStreamContent(doc, ref, stream, spliceContent(content, edits));
}

export function mendDrawnFont(doc: PDFDocument, font: PDFDict, codes: Iterable<number>): void {
  const { glyphName } = readSimpleFont(doc, font);
  for (const code of codes) {
    const stated = glyphName?.(code);
    const letter = stated ? dictAt(font, 'CharProcs')?.get(pdfName(stated)) : undefined;
    const name = stated === MISSING ? `letter${code}` : stated;
    if (stated === MISSING) {
      nameLetter(font, code, name!);
      if (letter) ensureDict(font, 'CharProcs').set(pdfName(name!), letter);
    }
    if (letter instanceof PDFRef) stateWidth(doc, letter, listedWidth(font, code));
    else if (!letter) addEmptyLetter(font, code, name);
  }
}

/** Every letter that is shown is there, and as wide as the font says. The first part of PDF/A takes letters of any name. */
export function hasSoundLetters(doc: PDFDocument, font: PDFDict, shown: ReadonlySet<number>, part = 2): boolean {
  const glyphs = dictAt(font, 'CharProcs');
  const { glyphName } = readSimpleFont(doc, font);
  return [...shown].every((code) => {
    if (part > 1 && glyphName?.(code) === MISSING) return false;
    const content = tryDecodeStream(doc, glyphs?.get(pdfName(glyphName?.(code) ?? '')));
    let stated: number | undefined;
    someContentOp(content ?? new Uint8Array(), ({ operator, operands }) => {
      if (/^d[01]$/.test(operator)) stated = operandNumber(operands[0]);
      return stated !== undefined;
    });
    return stated !== undefined && Math.abs(stated - listedWidth(font, code)) <= 1;
  });
}
