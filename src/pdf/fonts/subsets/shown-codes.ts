/** Which character codes a document shows under each name that its content gives a font. */

import { PDFArray, type PDFDocument, PDFName, type PDFObject } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../content/content-lexer.ts';
import { someContentOp } from '../../content/content-ops.ts';
import { decodeStreamBytes, readPageContent } from '../../content/page-content.ts';
import { appearanceStreams } from '../../content/unused-resources.ts';
import { dictAt, entryAt, hasName, numberAt, pdfName } from '../../objects/dict-entries.ts';
import { walkDicts } from '../../objects/walk-dicts.ts';
import { breathe, type PageStep } from '../../pause.ts';

interface Codes {
  /** What simple fonts read. */
  single: Set<number>;
  /** What composite fonts read: two bytes each. */
  double: Set<number>;
}

export type ShownCodes = (name: PDFName) => Codes[];

/** For text in a form that goes on in the font of whatever draws it. */
const INHERITED = PDFName.of('');

/** Forms, patterns, and the letters of fonts that the file draws itself. */
function drawnStreams(doc: PDFDocument): Set<PDFObject> {
  const streams = new Set<PDFObject>();
  walkDicts(doc, (dict, stream) => {
    if (stream && (hasName(dict, 'Subtype', 'Form') || numberAt(dict, 'PatternType') === 1)) streams.add(stream);
    for (const glyph of dictAt(dict, 'CharProcs')?.values() ?? []) streams.add(glyph);
    // Some of them don't say that they are forms.
    for (const look of dict.has(pdfName('AP')) ? appearanceStreams(doc, dict) : []) streams.add(look);
    if (entryAt(dict, 'Font') instanceof PDFArray) throw new Error('a font without a name');
  });
  return streams;
}

/**
 * Content of any page or form counts for every font of that name: too much rather than too little. Throws when some
 * content can't be read.
 */
export async function findShownCodes(doc: PDFDocument, onPage: PageStep = breathe): Promise<ShownCodes> {
  const shown = new Map<PDFName, Codes>();
  const note = (name: PDFName, operand: ContentOperand | undefined) => {
    if (operand?.type === 'array') for (const item of operand.items) note(name, item);
    if (operand?.type !== 'string') return;
    const codes = shown.get(name) ?? { single: new Set(), double: new Set() };
    shown.set(name, codes);
    const { bytes } = operand;
    for (let at = 0; at < bytes.length; at++) {
      codes.single.add(bytes[at]);
      if (at % 2) codes.double.add(bytes[at - 1] * 256 + bytes[at]);
    }
  };
  const read = (content: Uint8Array | null) => {
    let font = INHERITED;
    const saved: PDFName[] = [];
    someContentOp(content ?? new Uint8Array(), ({ operator, operands }) => {
      if (operator === 'q') saved.push(font);
      else if (operator === 'Q') font = saved.pop() ?? font;
      else if (operator === 'Tf') font = operands[0]?.type === 'name' ? pdfName(operands[0].value) : font;
      else if (['Tj', 'TJ', "'", '"'].includes(operator)) note(font, operands.at(-1));
    });
  };
  for (const [pageIndex, page] of doc.getPages().entries()) {
    read(readPageContent(doc, page));
    await onPage(pageIndex);
  }
  for (const stream of drawnStreams(doc)) {
    read(decodeStreamBytes(doc, stream));
    await breathe();
  }
  return (name) => [name, INHERITED].flatMap((key) => shown.get(key) ?? []);
}
