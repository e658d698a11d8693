/*
 * Checks where lines that were reported as one text are cut, at borders, clips, column gaps and
 * list markers. The glyphs come from small content streams, while the joined line is written by
 * hand; the two must agree. `splitLine` matches glyphs to the line's characters by position and
 * count, and leaves the line whole if the counts don't fit. A character is 6 points wide at size
 * 12, from which the expected places and widths follow.
 */
import { expect, test } from 'vitest';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { splitAtBorders, splitAtClips, splitAtColumns, splitAtMarkers } from './cell-texts.ts';
import { line, pageWith } from './text-page-fixture.ts';

// '-123.45' covers 80 to 122 and 'Summe' 152 to 182. A border at 147 lies in the gap; at 164 it
// meets letters with no room between them, and `splitLine` wants 0.1 text sizes; 300 is beyond the
// line, which returns before the glyphs are read.
test.each([
  ['between two cells', 147, ['-123.45 80 42', 'Summe 152 30']],
  ['through a word', 164, ['-123.45 Summe 80 102']],
  ['between two lines of text', 300, ['-123.45 Summe 80 102']],
])('a border %s', async (_, at, expected) => {
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (-123.45) Tj 72 0 Td (Summe) Tj ET');
  const glyphs = pageGlyphs(readPageRuns(document, document.getPage(0)));
  const whole: TextLine = { ...line('-123.45 Summe', 80, 700, 102), items: [0], fontName: 'F1' };
  const lines = splitAtBorders([whole], { horizontal: [], vertical: [{ at, from: 600, to: 750 }] }, () => glyphs);
  expect(lines.map(({ text, origin, width }) => `${text} ${origin[0]} ${width}`)).toEqual(expected);
});

// The clip ends at 115, and 'Rabatt' would reach 116, where '750 g' begins. `Q` lifts the clip for
// the second text, which makes the cut; without it both texts share the clip and stay together.
test.each([
  ['the next cell begins', 'Q BT /F1 12 Tf 116 700 Td', ['Rabatt 80 36', '750 g 116 30']],
  ['nothing else begins', 'BT /F1 12 Tf 116 700 Td', ['Rabatt750 g 80 66']],
])('text that a clip cuts off ends there when %s', async (_, between, expected) => {
  const document = await pageWith(
    `q 70 600 45 200 re W n BT /F1 12 Tf 80 700 Td (Rabatt) Tj ET ${between} (750 g) Tj ET`,
  );
  const runs = readPageRuns(document, document.getPage(0));
  // Keyed by the number of the operation, as `run.index` is. Operations without a clip are left
  // out and count as unlimited.
  const clips = new Map([...readPageScene(runs.ops).settings].flatMap(([at, { clip }]) => (clip ? [[at, clip]] : [])));
  const whole: TextLine = { ...line('Rabatt750 g', 80, 700, 66), items: [0], fontName: 'F1' };
  const lines = splitAtClips([whole], clips, () => pageGlyphs(runs));
  expect(lines.map(({ text, origin, width }) => `${text} ${origin[0]} ${width}`)).toEqual(expected);
});

test('a word stays whole where a program has clipped its first letter to its own shape', async () => {
  // The clip ends at 85.8, before 'ie' at 86, so by its end alone it would cut the word. It is 9
  // points high, less than 1.35 text sizes (16.2), and fits the letter closely, so it is passed
  // over.
  const document = await pageWith(
    'q 80 699 5.8 9 re W n BT /F1 12 Tf 80 700 Td (d) Tj ET Q BT /F1 12 Tf 86 700 Td (ie) Tj ET',
  );
  const runs = readPageRuns(document, document.getPage(0));
  const clips = new Map([...readPageScene(runs.ops).settings].flatMap(([at, { clip }]) => (clip ? [[at, clip]] : [])));
  const whole: TextLine = { ...line('die', 80, 700, 18), items: [0], fontName: 'F1' };
  expect(splitAtClips([whole], clips, () => pageGlyphs(runs))).toEqual([whole]);
});

test('a ligature counts as its letters', async () => {
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (Raba\\001) Tj 72 0 Td (750) Tj ET');
  // Code 1 gets its two letters by hand. Eight glyphs then stand for nine characters, and '7' is
  // found at index 7 of the text, not in the middle of 'Rabatt'.
  const glyphs = pageGlyphs(readPageRuns(document, document.getPage(0))).map((glyph) =>
    glyph.code === 1 ? { ...glyph, text: 'tt' } : glyph,
  );
  const whole: TextLine = { ...line('Rabatt 750', 80, 700, 90), items: [0], fontName: 'F1' };
  const lines = splitAtBorders([whole], { horizontal: [], vertical: [{ at: 130, from: 600, to: 750 }] }, () => glyphs);
  expect(lines.map(({ text }) => text)).toEqual(['Rabatt', '750']);
});

test('columns without borders are cut where several rows have a gap, blanks between words are not', async () => {
  const rows = [
    ['845,00', 'monatlich'],
    ['95,50', 'jährlich'],
    ['140,00', 'einmalig'],
  ];
  // The sums end at 140 and the next column begins at 149: a gap of 9 points, or 0.75 text sizes,
  // where 0.62 are needed. Three rows are the fewest that work, since a column must show in two
  // others.
  const places = rows.flatMap(([sum, when], row) => [
    { text: sum, x: 140 - 6 * sum.length, y: 700 - 20 * row },
    { text: when, x: 149, y: 700 - 20 * row },
  ]);
  // The stream has 'a' for 'ä'. That does no harm, because the cut texts are taken from the line
  // and the glyphs only give places.
  const shown = places.map(({ text, x, y }) => `1 0 0 1 ${x} ${y} Tm (${text.replace('ä', 'a')}) Tj`);
  const document = await pageWith(`BT /F1 12 Tf ${shown.join(' ')} ET`);
  const items = places.map(({ text, x, y }) => ({
    str: text,
    transform: [12, 0, 0, 12, x, y],
    width: 6 * text.length,
    height: 12,
    fontName: 'F1',
  })) as PageTextItem[];
  const lines = rows.map(([sum, when], row): TextLine => {
    const { x, y } = places[2 * row];
    const whole = line(`${sum} ${when}`, x, y, 149 + 6 * when.length - x);
    return { ...whole, items: [2 * row, 2 * row + 1], fontName: 'F1' };
  });
  const read = () => pageGlyphs(readPageRuns(document, document.getPage(0)));
  expect(splitAtColumns(lines, items, read).map(({ text }) => text)).toEqual(rows.flat());
  // Sums that are 4 points wider leave a gap of 5, or 0.42 text sizes, which passes for a blank.
  const close = items.map((item, index) => (index % 2 ? item : { ...item, width: item.width + 4 }));
  expect(splitAtColumns(lines, close, read)).toEqual(lines);
});

test.each([
  ['where the next line begins below its text', 98, ['2.', 'Er gilt', 'weiter.']],
  ['not where it begins at the margin', 80, ['2. Er gilt', 'weiter.']],
])('the number of an item stands apart %s', async (_, left, expected) => {
  const document = await pageWith(`BT /F1 12 Tf 80 700 Td (2. Er gilt) Tj 1 0 0 1 ${left} 686 Tm (weiter.) Tj ET`);
  const lines = [line('2. Er gilt', 80, 700, 60), line('weiter.', left, 686, 42)].map(
    (anchor): TextLine => ({ ...anchor, items: [0], fontName: 'F1' }),
  );
  const read = () => pageGlyphs(readPageRuns(document, document.getPage(0)));
  expect(splitAtMarkers(lines, read).map(({ text }) => text)).toEqual(expected);
});
