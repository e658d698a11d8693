/**
 * Letters that only their program knows, such as the bullets of symbol fonts. Level A wants a replacement text around
 * each: in a mark of the same content, or in the very tag that the content belongs to.
 */

import type { PDFDict, PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../../pdf/content/content-lexer.ts';
import { type ContentOp, someContentOp } from '../../../pdf/content/content-ops.ts';
import { readCodeMap } from '../../../pdf/fonts/code-map.ts';
import { dictAt, dictOf, entryAt, hasName } from '../../../pdf/objects/dict-entries.ts';
import { innerContents } from '../../../pdf/resources/inner-contents.ts';
import { pageResources, tryDecodeStream, tryReadPage } from '../../../pdf/resources/stream-content.ts';
import { markText } from '../../accessibility/content-marks.ts';
import { sequenceWatcher } from '../../marked-content.ts';
import { SHOWS_TEXT } from '../../print/color-operators.ts';
import { type ElementFinder, elementFinders } from '../../tagged-content.ts';

/** By font. */
export type CodesOfFonts = ReadonlyMap<PDFObject, ReadonlySet<number>>;

/**
 * Lists of text mix strings with numbers for spacing; strings are searched, nested lists followed,
 * and other operands give false.
 */
function hasCode(operand: ContentOperand | undefined, codes: ReadonlySet<number>, isDouble: boolean): boolean {
  if (operand?.type === 'array') return operand.items.some((item) => hasCode(item, codes, isDouble));
  if (operand?.type !== 'string') return false;
  const { bytes } = operand;
  // With two bytes per code, pairs start at even places: the bytes 1 and 2 make 258. A last byte
  // without a partner is read as if 0 followed.
  return bytes.some((byte, at) =>
    isDouble ? at % 2 === 0 && codes.has(byte * 256 + (bytes[at + 1] ?? 0)) : codes.has(byte),
  );
}

/** Gives what looks at each operation of a content, and says whether it shows one of the letters unexplained. */
function letterWatcher(
  doc: PDFDocument,
  letters: CodesOfFonts,
  resources: PDFDict | undefined,
  elementOf: ElementFinder,
): (op: ContentOp) => boolean {
  const named = dictAt(resources, 'Properties');
  const isExplained = sequenceWatcher(
    (op) => markText(op, named, 'ActualText') !== undefined || entryAt(elementOf(op), 'ActualText') !== undefined,
  );
  // Follows q and Q, which save and restore the font along with the rest of the state. A Q without
  // its q keeps the current font.
  const saved: (PDFObject | undefined)[] = [];
  let font: PDFObject | undefined;
  return (op) => {
    const { operator, operands } = op;
    // Has to see all operations, not just those that show text, because it keeps track of which
    // marks are open. Asked later, after the return for other operators, it would miss their
    // beginnings and ends.
    const inside = isExplained(op);
    if (operator === 'q') saved.push(font);
    else if (operator === 'Q') font = saved.pop() ?? font;
    else if (operator === 'Tf' && operands[0]?.type === 'name')
      font = entryAt(dictAt(resources, 'Font'), operands[0].value);
    // Found by the font object itself, so `letters` must hold the same objects that the resources
    // lead to.
    const codes = SHOWS_TEXT.has(operator) && !inside && font ? letters.get(font) : undefined;
    if (!codes) return false;
    const dict = dictOf(font);
    const isDouble = hasName(dict, 'Subtype', 'Type0') && readCodeMap(doc, entryAt(dict, 'Encoding')).twoByte;
    // The text is the last operand; one of the operators for showing text has two numbers before
    // it.
    return hasCode(operands.at(-1), codes, isDouble);
  };
}

export function showsUnexplained(doc: PDFDocument, letters: CodesOfFonts): boolean {
  // Pages and the contents inside them are searched alike, each with a new watcher, so fonts and
  // marks don't carry over from one to the next. A content without resources uses those of its
  // parent.
  const finders = elementFinders(doc);
  const contents = [
    ...doc
      .getPages()
      .map((page) => ({ holder: page.node as PDFDict, read: () => tryReadPage(page), resources: pageResources(page) })),
    ...innerContents(doc).map(({ stream, owner, parent }) => ({
      holder: stream.dict,
      read: () => tryDecodeStream(doc, stream),
      resources: dictAt(owner, 'Resources') ?? parent,
    })),
  ];
  // Stops at the first letter found. Content that can't be read is taken as empty and so shows
  // none.
  return contents.some(({ holder, read, resources }) =>
    someContentOp(read() ?? new Uint8Array(), letterWatcher(doc, letters, resources, finders(holder, resources))),
  );
}
