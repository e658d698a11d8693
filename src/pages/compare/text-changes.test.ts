/*
 * Checks the comparison of two versions stage by stage, from cutting text into words, through the
 * word diff, page pairs, changes of style and the colored picture, to the finished report. Most
 * tests pass in small texts made by hand and compare the result with literal values. The word diff
 * is also held against a slower, independent calculation on generated input. The last test goes
 * the whole way to a PDF and reads it back through the qpdf and Poppler helpers. The tests pass no
 * results to each other, so their order doesn't matter for what they expect.
 */
import { expect, test } from 'vitest';
import { expectQpdfAccepts, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { writeCompareReport } from './compare-report.ts';
import { tokenize } from './compare-words.ts';
import { describeMissingText, findMissingText, ownTexts } from './missing-text.ts';
import { pairPages } from './page-pairs.ts';
import { diffGrayImages } from './picture-diff.ts';
import { compareTexts, findFormatChanges, pagesNotCompared, STRUCK } from './text-changes.ts';
import { diffWords } from './word-diff.ts';

/**
 * numbered(3) gives "w0 w1 w2". Another prefix makes a text that shares no word with the first.
 */
const numbered = (count: number, prefix = 'w') => Array.from({ length: count }, (_, index) => prefix + index).join(' ');

test('words are cut and joined as German is written', () => {
  const wordsOf = (text: string) => tokenize([[{ text, page: 1 }]])[0];
  const cut = wordsOf("don't E-Mail\n3,5 Vor- ἀρχή");
  // The keys only supply the number of words here; each is then read back alone. A hyphen inside
  // "E-Mail" stays in the word, but the one at the end of "Vor-" becomes a word of its own.
  expect(Array.from(cut.keys, (_, index) => cut.textOf(index, index + 1)).join('|')).toBe(
    "don't|E-Mail|3,5|Vor|-|ἀρχή",
  );
  // Spaces come from the rules of writing, not from the source: the colon moves to the word before
  // it, the opening quote and bracket to the word after. In the next case a line break turns into
  // a space, and amount and address stay whole.
  expect(wordsOf('Er sagte : „ Ja “ ( heute ) .').textOf(0, 11)).toBe('Er sagte: „Ja“ (heute).');
  expect(wordsOf('Nr. 1, 2\nund 1.250,00 € an a@b.de').textOf(0, 15)).toBe('Nr. 1, 2 und 1.250,00 € an a@b.de');
});

// Each row holds a name, the pages of both versions, the options and the expected changes. Form
// feeds enclose the footnotes of a page. In the row with "Brü-" and "cke", the headers and the
// footer "Groß" are taken out first, then the half word from page 3 is joined to page 2. So it
// equals "Brücke" in the other version, and "neu" remains as the only change.
test.each([
  ['moved to another page', ['a b', 'c'], ['a', 'b c'], {}, []],
  ['nothing at all', [], [''], {}, []],
  [
    'pages that end elsewhere, between headers and numbers',
    ['Roman 1\na b c d\nGroß', '2 Roman\ne Brü-\nGroß', 'Roman 3\ncke g h 12\nGroß', '4 Roman\n15\nGroß'],
    ['Roman 1\na neu b c\nGroß', '2 Roman\nd e\nGroß', 'Roman 3\nBrücke g h\nGroß', '4 Roman\n12 15\nGroß'],
    {},
    [['added', '', 'neu', undefined, 1, 'a']],
  ],
  [
    'a footnote that follows its sentence to the next page',
    ['a b¹ c\n\f¹Siehe Band 3.\n\f7', 'd\n8'],
    ['neu a\n7', 'b¹ c d\n\f¹Siehe Band 4.\n\f8'],
    {},
    [
      ['added', '', 'neu', undefined, 1, ''],
      ['changed', '3', '4', 1, 2, '¹ c d ¹Siehe Band'],
    ],
  ],
  [
    'a footnote more, which gives the next ones other numbers, and another unit',
    ['ab.¹ bc² 10² km²\n\f1Siehe Band.\n2 Ebenda.\n\f'],
    ['ab.¹ bc² neu.³ 10³ km³\n\f¹ Siehe Band.\n² Neu.\n³ Ebenda.\n\f'],
    {},
    [
      ['added', '', 'neu.³', undefined, 1, 'ab.¹ bc²'],
      ['changed', '²', '³', 1, 1, '10'],
      ['changed', '²', '³', 1, 1, 'km'],
      ['added', '', '. ² Neu', undefined, 1, '¹ Siehe Band'],
    ],
  ],
  [
    'a header, and a page more',
    ['Band 1\na b', 'Band 1\nc'],
    ['Band 2\na', 'Band 2\nb', 'Band 2\nc'],
    {},
    [['changed', '1', '2', 1, 1, 'a b c Band']],
  ],
  [
    'a page more, counted on each page',
    ['a\nSeite 1 von 2', 'b\nSeite 2 von 2'],
    ['a\nSeite 1 von 3', 'b\nSeite 2 von 3', 'c\nSeite 3 von 3'],
    {},
    [['added', '', 'c', undefined, 3, 'a b']],
  ],
  [
    'a sentence that a text often repeats, also at the end of two pages',
    ['a\nEs gilt.\nb\nEs gilt.', 'c\nEs gilt.\nd\nEs gilt.', 'Es gilt.\ne\nEs gilt.\nf'],
    ['a\nEs gilt.\nb', 'Es gilt.\nc\nEs gilt.\nd', 'Es gilt.\nEs gilt.\ne\nEs gilt.\nf'],
    {},
    [],
  ],
  [
    'shelf marks at the end of two pages, which only look like page numbers',
    ['a\n7/1', 'b\n1/2', 'c\n5/8', 'd\n1/4', 'e\n3/9'],
    ['a\n7/1\nb', '1/2\nc', '5/8\nd', '1/4\ne', '3/9'],
    {},
    [],
  ],
  [
    'a sum at the foot of two pages, gone on one of them',
    ['a\nSumme 100', 'b\nSumme 100', 'c'],
    ['a\nSumme 100', 'b', 'c'],
    {},
    [['removed', 'Summe 100', '', 2, undefined, 'a b c Summe 100']],
  ],
  [
    'replaced',
    ['a b c d e f g', 'alt z'],
    ['a b c d e f g neu z'],
    {},
    [['changed', 'alt', 'neu', 2, 1, 'b c d e f g']],
  ],
  ['added at the start', ['b'], ['a b'], {}, [['added', '', 'a', undefined, 1, '']]],
  [
    'other line ends',
    ['Der Ver-\ntrag per E-\nMail für Nord-\nund Süd'],
    ['Der Vertrag per E-Mail für Nord- und Süd'],
    {},
    [],
  ],
  [
    'an amount',
    ['Preis 52.900,00 €.'],
    ['Preis 48.500,00 €.'],
    {},
    [['changed', '52.900,00', '48.500,00', 1, 1, 'Preis']],
  ],
  ['a comma removed', ['a, b'], ['a b'], {}, [['removed', ',', '', 1, undefined, 'a']]],
  ['a comma ignored', ['a, b'], ['a b'], { ignorePunctuation: true }, []],
  ['case ignored', ['Äpfel rot'], ['äpfel Grün'], { ignoreCase: true }, [['changed', 'rot', 'Grün', 1, 1, 'äpfel']]],
])('changes: %s', (_, before, after, options, expected) => {
  // Object.values compares by position: kind, old text, new text, old page, new page, then the
  // words before it. Reordering the properties of a change therefore breaks every row that expects
  // one. A page is undefined where that version has nothing to show.
  expect(compareTexts(before, after, options).changes.map(Object.values)).toEqual(expected);
});

/**
 * Length of the longest common subsequence, keeping one row of the table at a time. `next` starts
 * with a 0, so next[at] is the cell to the left and row[at] the one diagonally above. For 1 2 3
 * against 2 3 1 the rows end as 0 0 0 1, then 0 1 1 1, then 0 1 2 2, which gives 2.
 */
function longestCommon(a: Int32Array, b: Int32Array): number {
  let row = new Array<number>(b.length + 1).fill(0);
  for (const word of a) {
    const next = [0];
    for (const [at, other] of b.entries()) next.push(word === other ? row[at] + 1 : Math.max(row[at + 1], next[at]));
    row = next;
  }
  return row[b.length];
}

test('the diff holds both texts and is a shortest one, also over many hundred steps', () => {
  // A fixed seed gives the same texts in every run, so a failure can be repeated. The products
  // stay far below 2^53 and are therefore exact.
  let seed = 1;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  // Round 0 draws lengths of 0 or 1, so empty texts can occur; round 79 goes up to 633. With only
  // six different words there are many equally short ways through.
  for (let round = 0; round < 80; round++) {
    const text = () => Int32Array.from({ length: random(round * 8 + 2) }, () => random(6));
    const [a, b] = [text(), text()];
    const ops = diffWords(a, b);
    // Reads the words back from the positions in the operations, so a wrong offset shows up as
    // well as a wrong type.
    const wordsIn = (side: 'a' | 'b', ...types: string[]) =>
      ops
        .filter(({ type }) => types.includes(type))
        .flatMap((op) => [...{ a, b }[side].subarray(op[side], op[side] + op.count)]);
    expect([wordsIn('a', 'same', 'del'), wordsIn('b', 'same', 'ins')]).toEqual([[...a], [...b]]);
    expect(wordsIn('a', 'same')).toEqual(wordsIn('b', 'same'));
    // The number of edits is both lengths less twice the shared words, so a diff that shares as
    // many as possible is a shortest one.
    expect(wordsIn('a', 'same')).toHaveLength(longestCommon(a, b));
    // Neighbours of the same type must have been merged. Behind the last operation there is
    // undefined, which equals no type.
    expect(ops.some((op, index) => op.type === ops[index + 1]?.type)).toBe(false);
  }
});

test('beyond the limit the middle counts as replaced', () => {
  // Only 0, 5 and 9 are shared, so the shortest way takes two deletions and two insertions. A
  // limit of 3 is one too few: all between 0 and 9 is replaced, even the common 5. With 4 the 5 is
  // found, which gives seven operations.
  const [a, b] = [Int32Array.of(0, 1, 5, 2, 9), Int32Array.of(0, 3, 5, 4, 9)];
  expect(diffWords(a, b, 3).map(({ type }) => type)).toEqual(['same', 'del', 'ins', 'same']);
  expect(diffWords(a, b, 4)).toHaveLength(7);
});

test('two wholly different texts of 10,000 words need little memory', () => {
  // maxRSS is the peak of the whole process in kilobytes and never falls, so the difference is
  // what the comparison adds to it. The bound is 200 MB; a full table of 10,000 by 10,000 cells of
  // four bytes would take about 400.
  const before = process.resourceUsage().maxRSS;
  expect(compareTexts([numbered(10_000, 'a')], [numbered(10_000, 'b')]).changes).toHaveLength(1);
  expect(process.resourceUsage().maxRSS - before).toBeLessThan(200 * 1024);
});

test('pages are compared with those they were, also behind one that was inserted or is gone', () => {
  const old = ['Titel 1', 'a 2', 'b 3', '', 'c 5'];
  // Digits don't count, so "a 2" finds "a 3". "neu 2" has no partner and stands alone, while "b 3"
  // and "anders 4" share the same gap between equal pages and are paired as a changed page.
  expect(pairPages([old, ['Titel 1', 'neu 2', 'a 3', 'anders 4', '', 'c 6']])).toEqual([
    [1, 1],
    [undefined, 2],
    [2, 3],
    [3, 4],
    [4, 5],
    [5, 6],
  ]);
  expect(pairPages([old, ['Titel 1', 'b 2', '']])).toEqual([
    [1, 1],
    [2, undefined],
    [3, 2],
    [4, 3],
    [5, undefined],
  ]);
});

// Both texts are the same, so there is a single passage. Of 61 words the first 25 and the last 25
// stay, and w25 to w35 give way to the ellipsis.
test('of more than sixty equal words only both ends are shown', () => {
  const shown = (count: number) => compareTexts([numbered(count)], [numbered(count)]).passages[0].text;
  expect(shown(60)).toBe(numbered(60));
  expect(shown(61)).toMatch(/^w0 .* w24 … w36 .* w60$/);
});

test('neighbours with the same change of style are one change, and struck words come first', () => {
  const styled = (...pieces: string[][]) => pieces.map(([text, style]) => ({ text, style, page: 1 }));
  // "a b" is one change because both words go from "mager" to "fett". The unchanged d gives none.
  // e and f change alike too, but the replaced word between them keeps them apart.
  const changes = findFormatChanges(
    styled(['a b c d e alt f', 'mager']),
    styled(['a b', 'fett'], ['c', 'kursiv'], ['d', 'mager'], ['e neu f', 'fett']),
  );
  expect(changes.map(({ context, after }) => `${context}: ${after}`)).toEqual([
    'a b: fett',
    'c: kursiv',
    'e: fett',
    'f: fett',
  ]);
  expect(findFormatChanges(styled(['a b', '']), styled(['a b', 'fett']))).toEqual([]);
  // Everything goes from A to B, but "nicht" is also struck out. It comes first in the result
  // although it is last in the text, and brings the words before it as its lead.
  const struck = findFormatChanges(
    styled(['er haftet nicht', 'A']),
    styled(['er haftet', 'B'], ['nicht', `B${STRUCK}`]),
  );
  expect(struck.map(({ lead, context }) => [lead, context])).toEqual([
    ['er haftet', 'nicht'],
    [undefined, 'er haftet'],
  ]);
});

// Five pages, each with a phrase in the typeface and an amount in "kursiv". Only the amount on
// page 3 takes `look`.
test('a typeface that was replaced throughout is one change, and the bold amount keeps its own', () => {
  const version = (typeface: string, look: string) =>
    ['a', 'b', 'c', 'd', 'e'].flatMap((text, at) => [
      { text: `${text} und`, style: typeface, page: at + 1 },
      { text: '100', style: at === 2 ? look : 'kursiv', page: at + 1 },
    ]);
  // The typeface changes in five places: the first is reported and the other four are counted in
  // morePlaces. The amount on page 3 changes in a way found nowhere else, so it isn't folded in
  // and has no count.
  const changes = findFormatChanges(version('Arial', 'mager'), version('Times', 'fett'));
  expect(changes.map(({ context, after, morePlaces }) => [context, after, morePlaces])).toEqual([
    ['a und', 'Times', 4],
    ['100', 'fett', undefined],
  ]);
});

test('pages of different sizes: lost ink is red, new ink green, the rest faded', () => {
  const row = (...values: number[]) => ({ data: Uint8Array.from(values), width: values.length, height: 1 });
  // Ink is what is darker than 200. So 199 against white is lost ink, whereas 200 is none and
  // leaves white. Where both have ink the new gray is faded: 255 - (255 - 55) * 0.3 = 195. The
  // fourth pixel lies beyond the old page, which counts as white there. Two of four pixels differ,
  // hence 0.5.
  const { data, changed } = diffGrayImages(row(199, 0, 200), row(255, 55, 255, 0));
  expect([...data]).toEqual([214, 40, 57, 255, 195, 195, 195, 255, 255, 255, 255, 255, 6, 140, 80, 255]);
  expect(changed).toBe(0.5);
});

test('scanned and unreadable pages are named, as their text is the same only because there is none', () => {
  // Page 4 is bare in both versions, so "Blatt 4" doesn't count as its text. The new version has
  // only two pages, and its page 4 must not be named. Page 2 of the old one is also incomplete,
  // but is listed once, under the stronger statement.
  const pages = (texts: string[], ...incomplete: number[]) => ({ texts, incomplete, bare: [4] });
  expect(pagesNotCompared(pages(['a', ' ', '', 'Blatt 4'], 1, 2), pages(['a', '\n']))).toBe(
    'Ohne lesbaren Text, also nicht verglichen: Seiten 2, 3, 4 alt, Seite 2 neu. ' +
      'Nur zum Teil lesbar, also nicht ganz verglichen: Seite 1 alt.',
  );
  expect(pagesNotCompared(pages(['a']), pages(['b']))).toBe('');
});

test('a version without any text is named in place of what would all count as removed', () => {
  expect(findMissingText([['a', ''], ['b']])).toBeUndefined();
  // Hides the helper of the same name within this test. Both pages are bare, so their page numbers
  // are dropped and the version counts as having no text.
  const numbered = ownTexts({ texts: ['Blatt 1', 'Blatt 2'], bare: [1, 2] });
  expect(findMissingText([['a', 'b'], numbered])).toEqual([false, true]);
  expect(findMissingText([[''], ['']], [true, false])).toEqual([false, true]);
  const missing = findMissingText([
    ['a', 'b'],
    ['', ' \n'],
  ]);
  expect(describeMissingText(missing!)).toMatch(/^Die geänderte Fassung hat keinen lesbaren Text/);
  expect(describeMissingText(findMissingText([[''], ['']])!)).toMatch(/^Beide Fassungen/);
});

test('the report lists every change, over as many pages as it takes', async () => {
  const { changes } = compareTexts(['Die Frist ist kurz. Ende'], [`Die Frist ist lang. Ende ${numbered(1500)}`]);
  // Plain texts carry no style, so a change of format is added by hand. With "kurz" to "lang" and
  // the 1500 added words that makes the three changes counted below.
  changes.push({
    kind: 'formatted',
    before: 'Arial, 11 pt',
    after: 'Arial, 9 pt',
    context: 'Frist',
    pageA: 1,
    pageB: 1,
  });
  const report = await writeCompareReport({ before: 'a.pdf', after: 'b.pdf', changes, pagesBefore: 2, pagesAfter: 3 });
  await expectQpdfAccepts(report);
  // Lines wrap wherever the page is full, so all white space is made equal before searching for
  // whole sentences.
  const text = (await popplerText(report)).replace(/\s+/g, ' ');
  // "w1499" right before the third entry shows that the long addition is printed to its last word,
  // and the footer with page 2 that the report really went on to another page.
  for (const part of [
    'Geänderte Fassung: b.pdf (3 Seiten)',
    'Striche von Hand und Bilder sind nicht verglichen.',
    '3 Änderungen: 1 geändert, 1 hinzugefügt, 0 entfernt, 1 formatiert.',
    '1. Geändert, Seite 1 alt, Seite 1 neu … Die Frist ist Vorher: kurz Nachher: lang 2. Hinzugefügt, Seite 1 neu',
    'w1499 3. Formatiert, Seite 1 alt, Seite 1 neu „Frist“ Vorher: Arial, 11 pt',
    'Änderungsbericht · Seite 2 von',
  ]) {
    expect(text).toContain(part);
  }
});
