/*
 * Builds small pages of text items from plain coordinates and checks how they are grouped into
 * lines and how lines are grouped into paragraphs. Items go through `groupTextLines` first; its
 * result is then handed to `findParagraphLines` together with one of its own lines, and for some
 * cases with the borders of the page. Heights are baselines that grow upwards, so a following line
 * has a smaller `y`. Most cases stand just on one side of a limit, so a small change of a
 * coordinate can turn a result around.
 */
import { describe, expect, it } from 'vitest';
import type { PageTextItem } from './page-text-items.ts';
import { findParagraphLines, LIST_MARKER_PATTERN } from './paragraphs.ts';
import { groupTextLines } from './text-lines.ts';

/**
 * What a case may change about an item. Whatever is left out falls back to the defaults in `item`.
 */
interface Place {
  width?: number;
  size?: number;
  turned?: boolean;
  fontName?: string;
}

/**
 * Without a `width`, each character takes half the text size: "Hel" at size 10 is 15 wide and, set
 * at 100, ends at 115. Cases that need an exact right edge give the width themselves.
 */
function item(
  str: string,
  x: number,
  y: number,
  { width, size = 10, turned, fontName = 'g_f1' }: Place = {},
): PageTextItem {
  // The first two numbers are the reading direction times the size, so a turned item runs up the
  // page and its `x` is the place of its baseline.
  const transform = turned ? [0, size, -size, 0, x, y] : [size, 0, 0, size, x, y];
  return { str, transform, width: width ?? str.length * size * 0.5, height: size, fontName };
}

/**
 * Keeps the order of the lines, so the expected lists also fix which line comes first.
 */
const texts = (items: PageTextItem[]) => groupTextLines(items).map((line) => line.text);

describe('groupTextLines', () => {
  // "Hel" ends at 115, so the second piece starts 0, 2 or 9 behind it: joined, parted by a blank,
  // or on a line of its own. At size 10 a rise of 3 still belongs to the line and 4 doesn't; size
  // 13 does and 14 doesn't.
  it.each([
    ['touching pieces are one word', item('lo', 115, 0), ['Hello']],
    ['a gap is a blank', item('lo', 117, 0), ['Hel lo']],
    ['a wide gap ends the line', item('lo', 124, 0), ['Hel', 'lo']],
    ['slightly raised text stays in the line', item('lo', 115, 3), ['Hello']],
    ['text of the next line does not', item('lo', 115, 4), ['Hel', 'lo']],
    ['a little larger is the same line', item('lo', 115, 0, { size: 13 }), ['Hello']],
    ['much larger is another', item('lo', 115, 0, { size: 14 }), ['Hel', 'lo']],
    ['turned text is another', item('lo', 115, 0, { turned: true }), ['Hel', 'lo']],
  ])('%s', (_, second, expected) => {
    // The blank between them reaches from 115 to 120, under the start of "lo". The result is still
    // "Hello", so a blank item alone must not add a blank to the text.
    expect(texts([item('Hel', 100, 0), item(' ', 115, 0), second])).toEqual(expected);
  });

  it('reads recognised words as one line that each take the blank behind them into their width', () => {
    // `end` includes the blank behind the word. `letter` is the share of the size that a character
    // is wide, and it sets only the horizontal scale.
    const words = (places: [str: string, x: number, end: number][], letter = 0.5) =>
      places.map(([str, x, end]): PageTextItem => {
        // The blank counts as one more character: "Der" from 0 to 20 gets 20 * 3 / 4 = 15, which
        // leaves a gap of 10 before "Rat" at 25.
        const width = ((end - x) * str.length) / (str.length + 1);
        // Stretched so that the letters fill the width: for "Der" 15 / 3 / 0.5 = 10, while "Rat"
        // gets 10.5. The scale therefore differs from word to word, though the height stays 10.
        return { str, transform: [width / str.length / letter, 0, 0, 10, x, 0], width, height: 10, fontName: 'g_f1' };
      });
    const row: Parameters<typeof words>[0] = [
      ['Der', 0, 20],
      ['Rat', 25, 46],
      ['214', 52, 71],
    ];
    expect(texts(words(row))).toEqual(['Der Rat 214']);
    // The places and widths are the same as before, but "Der" now has a horizontal scale of about
    // 8.3 against a height of 10. A gap as wide as the text size then parts the words again.
    expect(texts(words(row, 0.6))).toEqual(['Der', 'Rat', '214']);
  });

  it('keeps a figure whole whose corrected digits come from another font, fitted to the first', () => {
    // The digits are stretched to 11 along the line, so they are 3 * 5.5 = 16.5 wide and end
    // exactly where the comma begins. Neither the other font nor the other scale may put a blank
    // there.
    const digits = { ...item('895', 100, 0), transform: [11, 0, 0, 10, 100, 0], width: 16.5, fontName: 'g_f2' };
    expect(texts([digits, item(',00 Euro', 116.5, 0)])).toEqual(['895,00 Euro']);
  });

  it('keeps text on both sides of a border apart, unless the border ends above it', () => {
    const items = [item('Ort', 65, 100, { size: 30 }), item('Tag', 130, 100, { size: 30 })];
    // "Ort" ends at 110 and "Tag" begins at 130, so the border at 120 lies in the gap. Starting at
    // 90 it crosses the baseline at 100; starting at 130 it stands wholly above it.
    const border = (from: number) => ({ horizontal: [], vertical: [{ at: 120, from, to: 200 }] });
    expect(groupTextLines(items, border(90)).map((line) => line.text)).toEqual(['Ort', 'Tag']);
    expect(groupTextLines(items, border(130)).map((line) => line.text)).toEqual(['Ort Tag']);
  });

  it('keeps a line apart from that of the next column, which is written later and hardly further away than a word', () => {
    const [first, second] = [item('Text, der', 10, 100), item('Spalten', 10, 88)];
    // `first` ends at 55, so this begins 8 behind it, which is near enough to join when nothing is
    // written between them. Once `second` comes in between, the same gap parts them.
    const beside = item('weiter', 10 + first.width! + 0.8 * 10, 100);
    expect(texts([first, beside])).toHaveLength(1);
    expect(texts([first, second, beside])).toEqual([first.str, second.str, beside.str]);
  });

  it('describes turned lines along their own direction', () => {
    const [line] = groupTextLines([item('Breite', 50, 10, { turned: true }), item('Höhe', 50, 43, { turned: true })]);
    // "Breite" runs from 10 to 40 and "Höhe" from 43 to 63, both measured up the page, hence a
    // width of 53. `items` holds indices into the list that was passed in.
    expect(line).toMatchObject({ text: 'Breite Höhe', origin: [50, 10], dir: [0, 1], width: 53, items: [0, 1] });
  });

  it('gives every item to the first line that takes it, wherever it stands', () => {
    // A fixed seed gives the same page on each run, so a failure can be repeated. The products
    // stay far below the largest exact integer.
    let seed = 7;
    const random = (limit: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % limit;
    };
    // Far above the other items, whose baselines lie between -40 and 59, so it can't share a line
    // with them. Put between two items, it keeps them from following each other directly.
    const elsewhere = item('x', 0, 900);
    const placed = Array.from({ length: 400 }, () =>
      item('ab', random(200) - 60, random(12) * 9 - 40, {
        size: [6, 7, 9, 11, 40][random(5)],
        turned: random(4) === 0,
      }),
    );
    // The expected lines come from a plain search: each item goes to the first line whose last
    // member would take it. Order matters here, as a later line might take it too.
    const expected: number[][] = [];
    placed.forEach((next, index) => {
      // Two lines from three items mean that `next` joined the last member and `elsewhere` stayed
      // apart; three mean that it was refused. Halving turns an index of the full list back into
      // one of `placed`.
      const line = expected.find(
        (members) => groupTextLines([placed[members.at(-1)! / 2], elsewhere, next]).length === 2,
      );
      if (line) line.push(2 * index);
      else expected.push([2 * index]);
    });
    const lines = groupTextLines(placed.flatMap((one) => [one, elsewhere])).map((line) => line.items);
    // In the full list the placed items have even indices and the fillers odd ones, so this drops
    // the lines of the fillers.
    expect(lines.filter(([first]) => first % 2 === 0)).toEqual(expected);
  });
});

describe('findParagraphLines', () => {
  it('keeps a paragraph whole after a letter was fitted into one of its words', () => {
    // Larger than its neighbours and from another font, but it fills the space from 15 to 20
    // exactly, between "Gro" and the blank that follows.
    const fitted = item('ß', 15, 88, { size: 11.25, width: 5, fontName: 'g_f2' });
    const items = [item('Wir danken Frau', 0, 100), item('Gro', 0, 88), fitted, item(' herzlich und', 20, 88)];
    const lines = groupTextLines([...items, item('grüßen Sie', 0, 76)]);
    for (const line of lines) expect(findParagraphLines(lines, line)).toHaveLength(3);
  });

  const wide = { width: 300 };
  // `index` counts the grouped lines, not the items; the two differ as soon as several items share
  // a line.
  const paragraphOf = (items: PageTextItem[], index: number) => {
    const lines = groupTextLines(items);
    return findParagraphLines(lines, lines[index]).map((line) => line.text);
  };

  it('gives the whole paragraph from any of its lines, with an indented first line', () => {
    const items = [
      item('eins', 120, 100, { width: 280 }),
      item('zwei', 100, 88, wide),
      item('drei', 101, 76, wide),
      item('vier', 100, 64, wide),
      item('weiter weg', 100, 49, wide),
    ];
    // The first line is indented by 20 but ends at 400 like the others, and "drei" is off by 1;
    // neither splits the paragraph. The last item stands 15 below "vier" instead of 12, and that
    // does.
    for (const index of [0, 1, 2, 3]) expect(paragraphOf(items, index)).toEqual(['eins', 'zwei', 'drei', 'vier']);
    expect(paragraphOf(items, 4)).toEqual(['weiter weg']);
  });

  it('begins with an indent, also below a single line that has the same', () => {
    const letter = [
      item('Sehr geehrte Frau Alt,', 118, 100, { width: 120 }),
      item('vielen Dank für Ihren', 118, 88, { width: 282 }),
      item('Brief aus dem Urlaub', 100, 76, wide),
      item('an der See.', 100, 64, { width: 60 }),
    ];
    const texts = letter.map(({ str }) => str);
    // The salutation has the indent of the line below but ends at 238, far short of 400, so it
    // stays alone.
    expect(paragraphOf(letter, 0)).toEqual(texts.slice(0, 1));
    for (const index of [1, 2, 3]) expect(paragraphOf(letter, index)).toEqual(texts.slice(1));
  });

  // The number is the count of lines found from the first one, so 2 means that the third line is
  // left out. In the last case the fonts differ only in the prefix before the plus sign.
  it.each([
    ['a short last line', item('Ende hier.', 100, 88, { width: 150 }), item('Neu', 100, 76, wide), 2],
    ['a list marker', item('mehr Text', 100, 88, wide), item('• Punkt', 100, 76, wide), 2],
    ['another font', item('mehr Text', 100, 88, wide), item('Neu', 100, 76, { ...wide, fontName: 'g_f2' }), 2],
    [
      'nothing when only the subset differs',
      item('mehr Text', 100, 88, { ...wide, fontName: 'ABCDEF+g_f1' }),
      item('Neu', 100, 76, { ...wide, fontName: 'GHIJKL+g_f1' }),
      3,
    ],
  ])('is closed by %s', (_, second, third, length) => {
    expect(paragraphOf([item('Text', 100, 100, wide), second, third], 0)).toHaveLength(length);
  });

  it('ends with a sentence where the next one stands a little further down', () => {
    const full = ['Eins ist hier', 'zu Ende.', 'Zwei ist hier', 'nun zu Ende.', 'Drei ist hier', 'auch zu Ende.'];
    const at = (heights: number[]) => full.map((text, index) => item(text, 100, heights[index], wide));
    // The steps are 12, 12.5, 11, 12.5 and 12, so each sentence end is followed by a slightly
    // wider step.
    const crowded = at([100, 88, 75.5, 64.5, 52, 40]);
    for (const index of [0, 2, 4]) {
      for (const line of [index, index + 1]) expect(paragraphOf(crowded, line)).toEqual(full.slice(index, index + 2));
    }
    // The first sentence still ends before a step of 12.5, but the second is followed by the usual
    // 12, and all six lines stay together.
    expect(paragraphOf(at([100, 88, 75.5, 63.5, 51.5, 39.5]), 0)).toHaveLength(6);
  });

  it('goes on where a line begins with a word in another font', () => {
    const other = { width: 20, fontName: 'g_f2' };
    const lines = [100, 88, 76].map((y) => item(`weiter ${y}`, 120, y, { width: 280 }));
    const starts = [
      item('Ein', 100, 100, { width: 20 }),
      item('wort', 100, 88, other),
      item('ist', 100, 76, { width: 20 }),
    ];
    // Each start ends at 120, where its line goes on, so every pair is one line. The second begins
    // in `g_f2`, so its first item alone can't decide about the font.
    expect(
      paragraphOf(
        starts.flatMap((start, index) => [start, lines[index]]),
        0,
      ),
    ).toHaveLength(3);
  });

  it('is closed by each entry of a table of contents', () => {
    const items = [100, 88].map((y) => item('1.2 Anfang . . . . . . . . 13', 100, y, wide));
    expect(paragraphOf(items, 0)).toHaveLength(1);
  });

  it('goes on in a line that is all in the italics in which a full line above it ends, but not below a short heading', () => {
    const italics = { ...wide, fontName: 'g_f2' };
    const mixed = (width: number) => [
      item('wir laden ein zur', 100, 100, { width: width - 100 }),
      item('ordentlichen', 100 + width - 97, 100, { width: 97, fontName: 'g_f2' }),
      item('Versammlung im Mai', 100, 88, italics),
    ];
    expect(paragraphOf(mixed(300), 0)).toHaveLength(2);
    expect(paragraphOf(mixed(200), 0)).toHaveLength(1);
  });

  it('is closed by a border, but not by an underlined word', () => {
    const lines = groupTextLines([item('eins und', 100, 100, wide), item('zwei und', 100, 88, wide)]);
    const lengthWith = (at: number, from: number, to: number) =>
      findParagraphLines(lines, lines[0], { horizontal: [{ at, from, to }], vertical: [] }).length;
    // The baselines are 100 and 88. A border across the whole text parts them even at 98.5, close
    // below the first, while one of 60 at the same height counts as an underline.
    expect([lengthWith(96, 90, 410), lengthWith(98.5, 90, 410), lengthWith(98.5, 120, 180)]).toEqual([1, 1, 2]);
    // Under a footnote mark of the second line.
    expect(lengthWith(90.5, 120, 130)).toBe(2);
  });

  it.each([
    ['in the middle', [94]],
    ['at the first line', [100]],
    ['at the second line', [88]],
  ])('holds the wrapped text of a cell, with the amounts of its row %s', (_, [y]) => {
    // Columns begin at 100, 300 and 500. An empty text only keeps the place of its column and is
    // filtered out below.
    const row = (y: number, ...texts: string[]) => texts.map((text, index) => item(text, 100 + 200 * index, y));
    const items = [
      ...row(120, 'Kuchen am Samstag', '12,00 €', '24,00 €'),
      ...row(y, '', '80,00 €', '80,00 €'),
      item('Zelt mit Aufbau und', 100, 100, { width: 120 }),
      item('Abholung', 100, 88, { width: 50 }),
      ...row(68, 'Strom am Sonntag', '5,00 €', '5,00 €'),
    ].filter(({ str }) => str);
    const lines = groupTextLines(items);
    const border = (at: number) => ({ at, from: 90, to: 600 });
    const found = (text: string, ...borders: number[]) => {
      const line = lines.find((line) => line.text === text)!;
      return findParagraphLines(lines, line, { horizontal: borders.map(border), vertical: [] }).length;
    };
    // Borders at 112 and 80 enclose the baselines 100 and 88, so both lines of the cell are found
    // from either one, whichever height the amounts have.
    expect(found('Zelt mit Aufbau und', 112, 80, 60)).toBe(2);
    expect(found('Abholung', 112, 80, 60)).toBe(2);
    expect(found('Kuchen am Samstag', 130, 112, 80)).toBe(1);
  });

  it('keeps rows apart that stand between the same two borders', () => {
    const items = [100, 88, 76].flatMap((y) => [item(`Getränke und ${y}`, 100, y, wide), item('5,00 €', 500, y)]);
    const lines = groupTextLines(items);
    const horizontal = [110, 70].map((at) => ({ at, from: 90, to: 600 }));
    // Unlike in the wrapped cell above, each of the three lines has its own amount, so the shared
    // borders must not join them.
    expect(findParagraphLines(lines, lines[0], { horizontal, vertical: [] })).toHaveLength(1);
  });

  it('keeps its short last line where two tables beside each other follow', () => {
    // The rows start at 52, 12 below "fest.", which is also the step within the text. Distance
    // alone therefore doesn't show where the text ends.
    const table = (x: number) =>
      ['Brot', 'Käse', 'Milch', 'Eier'].flatMap((name, row) => [
        item(name, x, 52 - 12 * row, { width: 40 }),
        item(`${row + 2},50`, x + 80, 52 - 12 * row, { width: 20 }),
      ]);
    const text = [
      item('Die Preise gelten von Montag an', 100, 88, wide),
      item('und stehen für die Woche', 100, 76, wide),
      item('fest.', 100, 64, { width: 30 }),
    ];
    expect(paragraphOf([...text, ...table(100), ...table(300)], 0)).toHaveLength(3);
  });

  it('goes on with a number that ends a sentence, but not with that of an item', () => {
    const sentence = [item('Bitte rufen Sie an: 030 555', 100, 100, wide), item('010.', 100, 88)];
    expect(paragraphOf(sentence, 0)).toHaveLength(2);
    // "010." ends at 120 and "Punkt" begins at 135, too far away for the same line, so the number
    // now reads as the mark of an item.
    expect(paragraphOf([...sentence, item('Punkt', 135, 88)], 0)).toHaveLength(1);
  });

  it('is closed by dots that lead to a page number or an amount', () => {
    for (const end of ['17', '7,20 €', '€ 1.250,–'])
      expect(paragraphOf([item(`Wein ........ ${end}`, 100, 100, wide), item('Bier', 100, 88, wide)], 0)).toHaveLength(
        1,
      );
  });

  it('stays in its column', () => {
    const items = [100, 88, 76].flatMap((y) => [
      item(`links steht Text ${y}`, 50, y, { width: 200 }),
      item(`rechts steht mehr ${y}`, 300, y, { width: 200 }),
    ]);
    expect(paragraphOf(items, 0)).toEqual(['links steht Text 100', 'links steht Text 88', 'links steht Text 76']);
    // Lines of the two columns alternate, so index 3 is the middle one on the right, and the
    // search has to go both up and down from it.
    expect(paragraphOf(items, 3)).toHaveLength(3);
  });

  it('knows the start of a list item', () => {
    // Filtering instead of testing one by one makes a failure name the texts that were judged
    // wrongly. A blank before the mark is allowed, as in the last one.
    const starts = ['• a', '3. Maier', '– a', '12. a', '(3) a', 'B) a', 'iv. Teil', ' □ a'];
    // Near misses: a date, a Roman number without its dot, four digits, a dash without a blank
    // behind it, and two letters before the dot.
    const others = ['31. März 2027', 'iv Teil', '1234. a', '-a', 'Ab. a'];
    expect(starts.filter((text) => !LIST_MARKER_PATTERN.test(text))).toEqual([]);
    expect(others.filter((text) => LIST_MARKER_PATTERN.test(text))).toEqual([]);
  });
});
