/*
 * Prints lines into a scanned PDF, lays recognised words over them with a chosen shift or size,
 * saves and reopens it, and searches it for fixed terms. The tests compare the areas of the hits
 * with where the words are printed, which may differ from where the hidden text lies. marksOn
 * builds a new document for each case, so the cases share nothing but the tables of words.
 */
import { expect, test } from 'vitest';
import { SCAN, scannedPdf } from '../../ocr/scan-fixture.ts';
import { addOcrTextLayers } from '../../ocr/text-layer.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { quadRect } from '../../pdf/geometry/quad.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { searchSensitiveText } from './finding/search-sensitive-text.ts';

const LINES = ['Herr Mustermann', 'wohnt Hauptweg'];
/** In points: where the name is printed, between the words beside and below it. */
const NAME = [82, 135, 183, 153];
/**
 * Text, left edge, right edge and baseline, before marksOn adds the shift.
 */
const WORDS = [
  ['Herr', 40, 78, 140],
  ['Mustermann', 83, 182, 140],
  ['wohnt', 40, 86, 113],
  ['Hauptweg', 92, 170, 113],
] as const;
/** The text of the day lies a little to the right, as recognition takes letters for equally wide. */
const DAY = [
  ['am', 40, 65, 140],
  ['1.', 77, 89, 140],
  ['Mai', 90, 119, 140],
  ['1938', 124, 164, 140],
] as const;

/** Some programs store each word narrower than it is printed, by as much as a blank that belongs to it. */
const NARROW = [
  ['Die', 40, 60, 140],
  ['neue', 72, 104, 140],
  ['Wohnung', 117, 184, 140],
  ['liegt', 199, 226, 140],
  ['im', 237, 249, 140],
  ['1.', 261, 271, 140],
  ['OG', 281, 299, 140],
] as const;

/** On a sheet that lay askew every word is stored by itself; the stroke lies a little beside the one that is printed. */
const NUMBER = [
  ['Nr.', 40, 66, 140],
  ['22', 72, 86, 139.4],
  ['/', 92, 95, 138.8],
  ['47', 107, 127, 138.2],
] as const;

/**
 * `aside` and `up` move the hidden words while the printed `lines` stay. `larger` changes the size
 * given for the letters, but not their rects.
 */
async function marksOn(
  aside: number,
  up: number,
  larger = 1,
  lines = LINES,
  printed: readonly (readonly [string, number, number, number])[] = WORDS,
) {
  const doc = await loadPdf(await scannedPdf([{ lines }]));
  const size = larger * SCAN.size;
  const words = printed.map(([text, from, to, line]) => {
    const [x0, x1, baseline] = [from + aside, to + aside, line + up];
    return { text, confidence: 90, x0, x1, baseline, size, rect: [x0, baseline, x1, baseline + 13] as Rect };
  });
  await addOcrTextLayers(doc, [{ page: 1, turn: 0, words, confidence: 90, isIllegible: false }]);
  const proxy = await openRenderDocument(await savePdf(doc));
  // The same three terms for every case, so those that a case doesn't print turn up in
  // missingTerms.
  const { hits, misplacedPages, missingTerms } = await searchSensitiveText(
    { proxy, doc },
    [],
    ['Mustermann', '1.', '22 / 47'],
  );
  // Has to be read before the document is destroyed, as it asks the open page what it still holds.
  const pictures = [...(await proxy.getPage(1)).objs];
  await proxy.loadingTask.destroy();
  return { areas: hits.flatMap(({ quads }) => quads.map(quadRect)), misplacedPages, missingTerms, pictures };
}

test.each([
  ['where it is printed', 0, 0, 1],
  ['lower', 0, -7, 1],
  ['higher', 0, 7, 1],
  ['further right', 12, 0, 1],
  ['there with letters as high as two lines', 0, 0, 1.9],
])('a mark covers the print of a scan whose text lies %s', async (_, aside, up, larger) => {
  const { areas, misplacedPages } = await marksOn(aside, up, larger);
  expect(misplacedPages).toEqual([]);
  expect(areas).toHaveLength(1);
  // The mark may start as far right as 84 and as high as the baseline at 140, but has to reach 181
  // and the top at 153. The words below end at 113 + 13 = 126, with 3 to spare.
  const [[x1, y1, x2, y2]] = areas;
  const [left, bottom, right, top] = NAME;
  expect([x1 <= left + 2, y1 <= bottom + 5, x2 >= right - 2, y2 >= top]).toEqual([true, true, true, true]);
  // Not the words beside and below it.
  expect([x1 > 70, y1 > 126 - 3]).toEqual([true, true]);
});

test('the day of a date is covered up to the top of its digit', async () => {
  const { areas } = await marksOn(0, 0, 1, ['am 1. Mai 1938'], DAY);
  expect(areas.map(([, , , top]) => top >= 140 + 13)).toEqual([true]);
});

test('a short word is covered where hidden words are stored narrower than the print, and beside it', async () => {
  const { areas } = await marksOn(12, 0, 1, ['Die neue Wohnung liegt im 1. OG'], NARROW);
  // „1.“ is stored from 261 + 12 = 273 on, so a mark that just took over the stored place would
  // start too far right.
  expect(areas.map(([left]) => left <= 263 && left > 254)).toEqual([true]);
});

test('a mark keeps to its word where the words before it are stored by themselves, as on a sheet that lay askew', async () => {
  const { areas } = await marksOn(35, 0, 1, ['bei Hans Mustermann'], [WORDS[1]]);
  // The one stored word runs from 83 + 35 = 118 to 217, and the mark has to start close to that.
  expect(areas).toHaveLength(1);
  const [from, to] = [areas[0][0], areas[0][2]];
  expect([from > 112, from <= 121, to >= 216]).toEqual([true, true, true]);
});

test('a name that is found as misread is not among those without a hit', async () => {
  const { areas, missingTerms } = await marksOn(0, 0, 1, LINES, [['Musterrnann', 83, 182, 140]]);
  // The name is stored with „rn“ for its „m“. The other two terms aren't printed, so they remain,
  // in the order in which they were given.
  expect([areas.length, missingTerms]).toEqual([1, ['1.', '22 / 47']]);
});

test('the stroke between two numbers is covered with them', async () => {
  const { areas, misplacedPages } = await marksOn(0, 0, 1, ['Nr. 22 / 47'], NUMBER);
  expect([areas.length, misplacedPages]).toEqual([1, []]);
  // „22“ starts at 72 and „47“ ends at 127, so the one area has to span three words that are
  // stored apart.
  expect([areas[0][0] <= 74, areas[0][0] > 60, areas[0][2] >= 125]).toEqual([true, true, true]);
});

test.each([
  ['away from all print', 0, -60],
  ['so far along its line that nobody can tell the words', 60, 0],
])('text that lies %s is told', async (_, aside, up) => {
  // Moved down by 60, the name's baseline is at 80, below both printed lines. Moved right by 60,
  // it starts at 143, in the middle of its own print.
  expect((await marksOn(aside, up)).misplacedPages).toEqual([1]);
});

test('the unpacked picture of a searched page is let go', async () => {
  expect((await marksOn(0, 0)).pictures).toEqual([]);
});
