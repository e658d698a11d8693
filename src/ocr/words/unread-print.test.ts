/*
 * Checks by made-up pieces of ink when print counts as unread, alone or in boxes, and when two
 * readings of a word are close enough to agree.
 */
import { expect, test } from 'vitest';
import { hasUnreadBoxes, unreadPrint } from './unread-print.ts';
import { nearlyAgree } from './unsure-print.ts';

/** Pieces of ink beside each other, of which every third is a small letter. */
const row = (count: number, width: number, unevenness = 0) =>
  Array.from({ length: count }, (_, index) => {
    // Unevenness moves the feet in steps of three: with 12 they stand at 200, 212 and 224, as in a
    // signature.
    const [x1, foot] = [100 + index * (width + 6), 200 + (index % 3) * unevenness];
    return { x1, x2: x1 + width, y1: foot - (index % 3 ? 28 : 20), y2: foot, count: 90 };
  });
/**
 * Covers the ten letters of a row, which reach from 100 to 314 and from 172 to 200. Moved up to
 * end at 165, it misses them.
 */
const word = { x0: 90, x1: 700, y0: 165, y1: 205 };

test.each([
  ['two short words that were left out', row(10, 16), [], true],
  ['the same when they were read', row(10, 16), [word], false],
  ['the same below a line that was read', row(10, 16), [{ ...word, y0: 120, y1: 165 }], true],
  ['a signature', row(10, 16, 12), [], false],
  ['a barcode', row(30, 4), [], false],
  ['a page number', row(3, 16), [], false],
])('%s', (_, letters, words, expected) => expect(unreadPrint(letters, words).length > 0).toBe(expected));

test.each([
  ['letters in boxes, some of them unread', 'R.CH.U.G.', true],
  ['the same when all are read', 'RECHNUNGS', false],
  ['single digits of a table with a speck', '20.10', false],
])('%s', (_, row, expected) => {
  const letters = [...row].map((_, index) => {
    return { x1: 100 + index * 60, x2: 118 + index * 60, y1: 172, y2: 200, count: 90 };
  });
  // A dot leaves its ink without a word: "R.CH.U.G." has nine pieces and five words.
  const words = letters.flatMap(({ x1, y1, x2, y2 }, index) =>
    row[index] === '.' ? [] : { text: row[index], confidence: 90, bbox: { x0: x1, y0: y1, x1: x2, y1: y2 } },
  );
  expect(hasUnreadBoxes(letters, [{ baseline: word, bbox: word, words }])).toBe(expected);
});

// One missing letter is tolerated, but equal length isn't enough, and an empty reading agrees with
// no word.
test.each([
  ['yusuf.yildiim@stadtw', 'yusuf.yildirim@stadtw', true],
  ['Rechnung', 'Rechnung', true],
  ['uadunuiaqyse', 'wapunuwiogsx', false],
  ['Zahlung', '', false],
])('two readings of a word that was barely made out: %s, %s', (one, other, expected) =>
  expect(nearlyAgree(one, other)).toBe(expected),
);
