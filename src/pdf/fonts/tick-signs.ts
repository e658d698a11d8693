/** Boxes and ticks, which no text font has. A font of their own draws them, so that they stay letters of their line. */

import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { SIZE_HINT, sizeHintGlyph } from './size-hint.ts';
import { writeToUnicode } from './to-unicode.ts';

/** Only filled shapes: lines would take a colour that the text doesn't have. In thousandths of the size. */
const BOX = '60 -60 700 700 re 120 0 580 580 re f*';
/**
 * Each bar has an `f` of its own. They run round in opposite directions, so in one path their
 * windings would cancel out and leave a hole where they cross.
 */
const CROSS = '145 75 m 195 25 l 675 505 l 625 555 l h f 145 505 m 195 555 l 675 75 l 625 25 l h f';
const TICK = '160 300 m 215 350 l 345 200 l 640 560 l 695 510 l 350 95 l h f';

/**
 * The order sets the codes, from ☐ at 65 to ✘ at 71. Signs with the same drawing still get a code
 * each, so that copied text keeps ✓ and ✔ apart.
 */
const DRAWINGS = new Map([
  ['☐', BOX],
  ['☑', `${BOX} ${TICK}`],
  ['☒', `${BOX} ${CROSS}`],
  ['✓', TICK],
  ['✔', TICK],
  ['✗', CROSS],
  ['✘', CROSS],
]);

/**
 * The box spans 60 to 760, which leaves 60 free on either side.
 */
export const TICK_SIGN_WIDTH = 820;
const FIRST_CODE = 65;
const NAME = 'ParvelaTicks';

/** Nothing for any other character. */
export function tickSignCode(character: string): number | undefined {
  const index = [...DRAWINGS.keys()].indexOf(character);
  return index < 0 ? undefined : FIRST_CODE + index;
}

const embedded = new WeakMap<PDFDocument, PDFRef>();

/**
 * Builds the font at a document's first call and gives the same reference from then on. Glyph
 * names, widths and the map to Unicode follow the order of `DRAWINGS`, so they fit the codes of
 * `tickSignCode`.
 */
export function embedTickSigns(document: PDFDocument): PDFRef {
  const known = embedded.get(document);
  if (known) return known;
  const { context } = document;
  const signs = [...DRAWINGS.keys()];
  const names = signs.map((sign) => `uni${sign.codePointAt(0)!.toString(16).toUpperCase()}`);
  const glyphs = [...DRAWINGS.values()].map((drawing, index) => [
    names[index],
    context.register(context.flateStream(`${TICK_SIGN_WIDTH} 0 0 -100 ${TICK_SIGN_WIDTH} 700 d1 ${drawing}`)),
  ]);
  const descriptor = context.obj({
    Type: 'FontDescriptor',
    FontName: NAME,
    Flags: 4,
    FontBBox: [0, -100, TICK_SIGN_WIDTH, 700],
    ItalicAngle: 0,
    Ascent: 700,
    Descent: -100,
    CapHeight: 700,
    StemV: 60,
  });
  // The size hint takes code 64, just before the signs: codes 64 to 71 need eight `Widths`.
  const font = context.obj({
    Type: 'Font',
    Subtype: 'Type3',
    BaseFont: NAME,
    FontDescriptor: context.register(descriptor),
    FontBBox: [0, -100, TICK_SIGN_WIDTH, 700],
    FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
    CharProcs: Object.fromEntries([[SIZE_HINT.name, sizeHintGlyph(document)], ...glyphs]),
    Encoding: { Type: 'Encoding', Differences: [FIRST_CODE - 1, SIZE_HINT.name, ...names] },
    FirstChar: FIRST_CODE - 1,
    LastChar: FIRST_CODE + signs.length - 1,
    Widths: [SIZE_HINT.width, ...signs.map(() => TICK_SIGN_WIDTH)],
    Resources: {},
    ToUnicode: writeToUnicode(document, new Map(signs.map((sign, index) => [FIRST_CODE + index, sign])), 2),
  } as never);
  const ref = context.register(font);
  embedded.set(document, ref);
  return ref;
}
