/**
 * Which codes of each font a document shows, in its pages and in everything that is drawn on them. What can't be read
 * shows none.
 */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, PDFStream } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../content/content-lexer.ts';
import { someContentOp } from '../content/content-ops.ts';
import { operandNumber } from '../content/operands.ts';
import { dictAt, dictOf, hasName, pdfName } from '../objects/dict-entries.ts';
import { breathe } from '../pause.ts';
import { innerContents } from '../resources/inner-contents.ts';
import { pageResources, tryDecodeStream, tryReadPage } from '../resources/stream-content.ts';
import { readCodeMap } from './code-map.ts';

export interface ShownFont {
  font: PDFDict;
  /** The codes that leave a mark, or a blank. */
  drawn: Set<number>;
  /** Those of invisible text, such as recognised text over a scan. */
  hidden: Set<number>;
}

/** The text mode that paints nothing. */
const INVISIBLE = 3;

/**
 * A new object takes the place of the old one at each change, so what `q` has put aside stays as
 * it was when `Q` brings it back.
 */
interface TextState {
  font: ShownFont | undefined;
  mode: number;
}

/**
 * One reader serves the whole document: a font that several pages use gathers its codes in a
 * single entry, found by its dictionary object and not by its name, which each page may give
 * differently.
 */
class ShownFontReader {
  readonly fonts = new Map<PDFDict, ShownFont>();
  private readonly twoByte = new Map<PDFDict, boolean>();

  constructor(private readonly doc: PDFDocument) {}

  /**
   * Makes the entry on first sight and settles in the same step whether codes take two bytes,
   * which `note` relies on. The encoding of a simple font isn't read as a code map at all.
   */
  private shown(font: PDFDict | undefined): ShownFont | undefined {
    if (!font) return undefined;
    const known = this.fonts.get(font);
    if (known) return known;
    const made = { font, drawn: new Set<number>(), hidden: new Set<number>() };
    this.fonts.set(font, made);
    const isComposite = hasName(font, 'Subtype', 'Type0');
    this.twoByte.set(font, isComposite && readCodeMap(this.doc, font.lookup(pdfName('Encoding'))).twoByte);
    return made;
  }

  /**
   * An array, as `TJ` has it, goes through here item by item; its numbers only shift the text and
   * drop out at the type check.
   */
  private note({ font, mode }: TextState, operand: ContentOperand | undefined): void {
    if (!font) return;
    if (operand?.type === 'array') for (const item of operand.items) this.note({ font, mode }, item);
    if (operand?.type !== 'string') return;
    const codes = mode === INVISIBLE ? font.hidden : font.drawn;
    const { bytes } = operand;
    const isDouble = this.twoByte.get(font.font);
    // The bytes 1 and 65 are the one code 321 in a two-byte font, but the codes 1 and 65 in any
    // other. An odd byte at the end counts as the first half of a code whose second half is 0.
    for (let at = 0; at < bytes.length; at += isDouble ? 2 : 1)
      codes.add(isDouble ? bytes[at] * 256 + (bytes[at + 1] ?? 0) : bytes[at]);
  }

  /**
   * Each content starts without a font and in mode 0, whatever the one before it ended with. Text
   * that comes before a font is set, or after a name that the resources lack, is noted nowhere.
   * Missing content reads as empty.
   */
  read(content: Uint8Array | undefined, resources: PDFDict | undefined): void {
    const fonts = dictAt(resources, 'Font');
    const states = dictAt(resources, 'ExtGState');
    let state: TextState = { font: undefined, mode: 0 };
    const saved: TextState[] = [];
    someContentOp(content ?? new Uint8Array(), ({ operator, operands }) => {
      const [first] = operands;
      if (operator === 'q') saved.push(state);
      else if (operator === 'Q') state = saved.pop() ?? state;
      else if (operator === 'Tr') state = { ...state, mode: operandNumber(first) };
      else if (operator === 'Tf' && first?.type === 'name')
        state = { ...state, font: this.shown(dictAt(fonts, first.value)) };
      else if (operator === 'gs' && first?.type === 'name') {
        const font = dictAt(states, first.value)?.lookup(pdfName('Font'));
        // A graphics state gives its font as an array of the font and its size, so the first item
        // is the dictionary.
        if (font instanceof PDFArray) state = { ...state, font: this.shown(dictOf(font.lookup(0))) };
      } else if (['Tj', 'TJ', "'", '"'].includes(operator)) this.note(state, operands.at(-1));
    });
  }
}

/** Each step reads one page, or one drawing that `counts`. */
function* readFonts(doc: PDFDocument, counts: (drawing: PDFStream) => boolean): Generator<undefined, ShownFont[]> {
  const reader = new ShownFontReader(doc);
  for (const page of doc.getPages()) {
    reader.read(tryReadPage(page), pageResources(page));
    yield;
  }
  // A drawing without resources of its own looks up its fonts in those of what draws it.
  for (const { stream, owner, parent } of innerContents(doc)) {
    if (stream instanceof PDFStream && counts(stream))
      reader.read(tryDecodeStream(doc, stream), dictAt(owner, 'Resources') ?? parent);
    yield;
  }
  // A font that was set but wrote nothing has an entry too, and is left out here.
  return [...reader.fonts.values()].filter(({ drawn, hidden }) => drawn.size + hidden.size > 0);
}

/** What lies in the streams of `idle` isn't drawn, and shows nothing. */
export async function findShownFonts(doc: PDFDocument, idle?: ReadonlySet<PDFObject>): Promise<ShownFont[]> {
  const steps = readFonts(doc, (stream) => !idle?.has(stream));
  // The fonts are the return value of the generator, which a `for...of` loop would throw away, so
  // the steps are taken by hand.
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
    await breathe();
  }
}

/** In one go, for the few documents where it matters. */
export function fontsShownBy(doc: PDFDocument, counts: (drawing: PDFDict) => boolean): ShownFont[] {
  const steps = readFonts(doc, ({ dict }) => counts(dict));
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}
