/** The stamp of a visible signature: a coloured bar beside a few lines of text, as large as its box allows. */

import { type PDFDocument, PDFName, type PDFRef } from '@cantoo/pdf-lib';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { typeFor } from '../../pdf/typesetting/mixed-text.ts';
import { INK } from '../../pdf/typesetting/page-ink.ts';
import { drawableText } from '../../pdf/typesetting/typesetter.ts';

/**
 * `strong` chooses the semibold face and a size 1.25 times the usual one; `muted` changes the
 * colour alone, so the two can be combined.
 */
interface StampLine {
  text: string;
  strong?: boolean;
  muted?: boolean;
}

const BAR_COLOR = '0.722 0.141 0.235';
/**
 * Height of a row as a multiple of its font size.
 */
const LEADING = 1.3;

/**
 * Two decimals also keep tiny numbers out of exponent notation, which PDF content doesn't allow.
 */
const fixed = (...numbers: number[]) => numbers.map((number) => number.toFixed(2)).join(' ');

/** `width` and `height` are the box as seen on a page that is shown turned by `rotation` degrees. */
export async function buildSignatureAppearance(
  doc: PDFDocument,
  width: number,
  height: number,
  lines: readonly StampLine[],
  rotation = 0,
): Promise<PDFRef> {
  const [regular, semibold] = await Promise.all([embedAppFont(doc), embedAppFont(doc, 'semibold')]);
  const rows = lines.map(({ text: written, strong, muted }) => {
    const text = drawableText(written);
    const typeface = strong ? semibold : regular;
    // When `typeFor` gives nothing, the row keeps its plain typeface and `mixed` stays undefined,
    // which later decides how it is drawn.
    const { font, mixed } = typeFor(doc, typeface, text) ?? { font: typeface };
    const color = muted ? INK.muted : INK.ink;
    return { text, font, mixed, color, name: strong ? 'F2' : 'F1', factor: strong ? 1.25 : 1 };
  });
  const padding = Math.min(8, width * 0.06);
  const bar = Math.max(1.5, Math.min(3, width * 0.012));
  // Measured for a font size of 1, as `widest` is, so that dividing the free space by it gives a
  // size. Four rows with one strong make (3 + 1.25) * 1.3 = 5.525.
  const blockHeight = rows.reduce((sum, { factor }) => sum + factor * LEADING, 0);
  const widest = Math.max(...rows.map(({ font, text, factor }) => font.widthOfTextAtSize(text, factor)));
  // The tightest of three limits wins. In a box of 200 by 60 the padding is 8, so those four rows
  // may be (60 - 9.6) / 5.525 = 9.12 high, unless a long row needs less.
  const fitting = Math.min(10, (height - 1.2 * padding) / blockHeight, (width - bar - 2 * padding) / widest);
  // In a long flat box the padding alone may take all the height.
  const size = Math.max(fitting, 0.1);

  // Starts at the upper edge of the block, which is centred in the height; each row first moves
  // down by its own height.
  let y = (height + blockHeight * size) / 2;
  const { context } = doc;
  const BBox = [0, 0, width, height];
  const names: Record<string, PDFRef> = {};
  const text = rows.flatMap(({ text, color, font, mixed, name, factor }, index) => {
    y -= size * factor * LEADING;
    const baseline = y + size * factor * 0.3;
    const encoded = font.encodeText(text);
    if (mixed) {
      const drawn = mixed.draw([{ encoded, x: bar + padding, y: baseline }], size * factor, color);
      // A mixed row brings resources of its own, so it becomes a form of its own, named by its
      // index. `names` has to be filled before the stream's dictionary is built from it below.
      names[`T${index}`] = context.register(
        context.formXObject(drawn.operators, { BBox, Resources: context.obj(drawn.resources) }),
      );
      return [`/T${index} Do`];
    }
    return [
      'BT',
      `${color.join(' ')} rg`,
      `/${name} ${fixed(size * factor)} Tf`,
      `1 0 0 1 ${fixed(bar + padding, baseline)} Tm`,
      `${encoded} Tj`,
      'ET',
    ];
  });
  const content = ['q', `${BAR_COLOR} rg`, `0 0 ${fixed(bar, height)} re`, 'f', 'Q', ...text];
  const form = context.stream(content.join('\n'), {
    Type: 'XObject',
    Subtype: 'Form',
    BBox,
    Resources: { Font: { F1: regular.ref, F2: semibold.ref }, XObject: names },
  });
  // Turns the upright drawing against the page's rotation: 90 degrees give [0 1 -1 0 0 0].
  // Rounding removes the noise of sine and cosine and suits quarter turns alone. No shift is
  // needed, as viewers fit the turned box into the widget's rectangle.
  if (rotation !== 0) {
    const [cos, sin] = [Math.cos, Math.sin].map((part) => Math.round(part((rotation * Math.PI) / 180)));
    form.dict.set(PDFName.of('Matrix'), context.obj([cos, sin, -sin, cos, 0, 0]));
  }
  return context.register(form);
}
