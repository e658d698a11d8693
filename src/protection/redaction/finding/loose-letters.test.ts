import { expect, test } from 'vitest';
import { createPdf } from '../../../pdf/document.ts';
import { pdfName } from '../../../pdf/objects/dict-entries.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { hasTextInFills, holdsLooseLetters } from './loose-letters.ts';

/** Letters around a circle, in the order in which they are stored. */
const ring = (text: string, order: (letters: PageTextItem[]) => PageTextItem[]) =>
  order(
    Array.from(text, (str, index): PageTextItem => {
      const angle = Math.PI / 2 - index / 9;
      const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
      const transform = [10 * sin, -10 * cos, 10 * cos, 10 * sin, 60 * cos, 60 * sin];
      return { str, width: 6, transform, hasEOL: false } as PageTextItem;
    }),
  );

test('letters along a curve are told where they are stored in another order than they are read', () => {
  const evenFirst = (letters: PageTextItem[]) => [0, 1].flatMap((odd) => letters.filter((_, at) => at % 2 === odd));
  const orders = [(letters: PageTextItem[]) => letters, (letters: PageTextItem[]) => letters.toReversed()];
  expect(orders.map((order) => holdsLooseLetters(ring('RenateKowalczyk', order)))).toEqual([false, true]);
  expect(holdsLooseLetters(ring('RenateKowalczyk', (letters) => evenFirst(letters).toReversed()))).toBe(true);
});

test('text that fills an area is told, a pattern of lines is not', async () => {
  const doc = await createPdf();
  const fills = [{ Font: {} }, {}].map((Resources) => {
    const page = doc.addPage();
    const pattern = doc.context.register(doc.context.stream('', { PatternType: 1, Resources }));
    page.node.set(pdfName('Resources'), doc.context.obj({ Pattern: { P0: pattern } }));
    return hasTextInFills(page);
  });
  expect(fills).toEqual([true, false]);
});
