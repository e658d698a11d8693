/*
 * Checks how fonts, inks and placed text items become paragraphs, and how these become the XML of
 * a Word page. Most tests build items with `item` or `linesOf`, pass them through
 * `buildLayoutParagraphs`, and compare text, alignment, tabs or room to grow; others hand the
 * paragraphs on to `pageBodyXml` and search its output for boxes, frames, tables and pictures. The
 * expected numbers depend on one convention: 10-point letters are 5 points wide, both in the items
 * and in `measure`. The page is 600 by 800 points with y growing upwards, so later lines have
 * smaller values.
 */
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { pageBodyXml } from '../word/page-xml.ts';
import { layoutFontOf, parseFontName } from './fonts/export-fonts.ts';
import { pageFonts } from './fonts/page-fonts.ts';
import { type InkedItem, inkItems } from './inked-items.ts';
import { buildLayoutParagraphs } from './paragraphs/layout-paragraphs.ts';
import { removeTextOperators } from './strip-text.ts';

// The prefix before "+" and endings such as "MT" are no part of the family. "Semibold" counts as
// bold but "DemiLight" does not, and a TeX name such as CMBXTI10 stays as it is while its letters
// still tell bold and italic.
test.each([
  ['ABCDEF+ArialMT', 'Arial', false, false],
  ['TimesNewRomanPS-BoldItalicMT', 'Times New Roman', true, true],
  ['MyriadPro-Semibold', 'Myriad Pro', true, false],
  ['NotoSans-DemiLight', 'Noto Sans', false, false],
  ['PTSerifBoldItalic', 'PT Serif', true, true],
  ['CMBXTI10', 'CMBXTI10', true, true],
  ['SFTT1200', 'SFTT1200', false, false],
])('%s is %s', (name, family, bold, italic) => {
  expect(parseFontName(name)).toEqual({ family, bold, italic });
});

// What the name tells goes before the fallback: LMSans10 becomes Arial although its fallback is
// "serif", and CMR10 becomes Times New Roman although its fallback is "sans-serif". Without a font
// object the result is Arial.
test.each([
  [undefined, 'Arial'],
  [{ name: 'Verdana' }, 'Verdana'],
  [{ name: 'Eigen', fallbackName: 'monospace' }, 'Courier New'],
  [{ name: 'ABCDEF+CMR10', fallbackName: 'sans-serif' }, 'Times New Roman'],
  [{ name: 'SFTT1200' }, 'Courier New'],
  [{ name: 'CMSSBX10' }, 'Arial'],
  [{ name: 'LMSans10-Regular', fallbackName: 'serif' }, 'Arial'],
  [{ name: 'DejaVuSansMono' }, 'Courier New'],
  [{ name: 'NimbusRomNo9L-Regu', fallbackName: 'sans-serif' }, 'Times New Roman'],
])('the font %j is written as %s', (object, family) => {
  // Verdana is the one family said to be on the device, so the other cases have to end at a
  // substitute.
  expect(layoutFontOf(object, (name) => name === 'Verdana').font).toBe(family);
});

// Text in mode 7 adds to the clipping path, so removing it would change what is drawn. In the
// second case Q restores the earlier mode, and the text behind it can go. In the third, "(a)" has
// to stay because "(b)" begins where it ends; mode 3 makes it invisible, and mode 0 is set again
// behind it.
test.each([
  ["BT (a) Tj [(b)] TJ (c) ' ET", 'BT ET'],
  ['q 7 Tr BT (a) Tj ET Q BT (b) Tj ET', 'q 7 Tr BT (a) Tj ET Q BT ET'],
  ['BT (a) Tj 7 Tr (b) Tj ET', 'BT 3 Tr (a) Tj 0 Tr 7 Tr (b) Tj ET'],
])('without its text, %s is %s', (content, expected) => {
  // Latin-1 maps one byte to one character, so operators can be compared as text. Blanks left
  // behind by removed operators are merged first.
  expect(decodeLatin1(removeTextOperators(encodeLatin1(content))).replace(/ +/g, ' ')).toBe(expected);
});

/**
 * In points. Tests that expect room up to the margin calculate with 50 points on the right, as
 * much as most items have on the left.
 */
const PAGE = { width: 600, height: 800 };
const COURIER = { font: 'Courier New', bold: false, italic: false };
const ARIAL = { font: 'Arial', bold: false, italic: false };
/** Every letter is half as wide as it is high. */
const measure = (text: string, _: unknown, size: number) => (text.length * size) / 2;

/**
 * A 10-point item whose baseline begins at x and y. Its default width agrees with `measure`, so
 * text is neither stretched nor squeezed unless a test passes another width.
 */
function item(str: string, x: number, y: number, width = 5 * str.length): InkedItem {
  return {
    str,
    transform: [10, 0, 0, 10, x, y],
    width,
    height: 10,
    fontName: 'f',
    font: ARIAL,
    color: '000000',
    pale: false,
  };
}

/**
 * Without borders and without a target, so the default target applies.
 */
const paragraphsOf = (...items: InkedItem[]) => buildLayoutParagraphs(items, PAGE, undefined, measure);
/**
 * Lines from the same left edge, 12 points apart, which is normal spacing for 10-point text.
 */
const linesOf = (...texts: string[]) => texts.map((text, line) => item(text, 50, 700 - 12 * line));
/**
 * The first line takes 125 points. The second takes 100, and "Platz" with its blank would need 30
 * more, which is just 5 too many.
 */
const NEARLY_FULL = ['Ein langer Satz, der hier', 'endet und wartet auf', 'Platz'];
/**
 * These lines take 135, 130 and 135 points, so none has room for the next word, just as in
 * `NARROW`. Width alone can't tell the two apart, yet the verse has to keep its breaks and the
 * narrow column has to flow.
 */
const VERSE = ['Der Tag legt seine Mütze ab', 'und hängt sie an den Baum,', 'die Enten ziehen leise fort'];
const NARROW = ['Die Bücherei bleibt zu, weil', 'Handwerker die Regale neu', 'streichen.'];

test('a slide has whole words where its paragraph keeps its lines, or else their hyphens', () => {
  const textOf = (...texts: string[]) =>
    buildLayoutParagraphs(linesOf(...texts), PAGE, undefined, measure, 'slides')[0]
      .runs.map(({ text }) => text)
      .join('');
  // This line has 29 letters. The whole word "vierzehnten" moves down: with "ten in die Halle" the
  // second line then has 24 letters and still fits. With the longer text it would have 37 and need
  // a third line, so there the hyphen stays.
  const start = 'bitte kommt alle am vierzehn-';
  expect(textOf(start, 'ten in die Halle')).toBe('bitte kommt alle am vierzehnten in die Halle');
  expect(textOf(start, 'ten Oktober in unsere Hallen!')).toContain('am vierzehn-ten Oktober');
});

// The words are 5 points apart, one blank each. The blank before the struck word becomes a run of
// its own without a line through it, and the one behind it goes with "da".
test('struck words are struck in Word too, without the blank before them', () => {
  const struck = { ...item('nicht', 85, 700), struck: true };
  const [{ runs }] = paragraphsOf(item('Er ist', 50, 700), struck, item('da', 115, 700));
  expect(runs.map(({ text, struck: isStruck }) => [text, isStruck])).toEqual([
    ['Er ist', undefined],
    [' ', undefined],
    ['nicht', true],
    [' da', undefined],
  ]);
});

test('a line is widened a little before a word that nearly fits', () => {
  // There is one run per line, and a missing spacing counts as 0. The second line alone is
  // widened, as "Platz" lacks just 5 points there and could otherwise slip into it in a program
  // that measures a little differently.
  expect(paragraphsOf(...linesOf(...NEARLY_FULL))[0].runs.map(({ spacing = 0 }) => spacing > 0)).toEqual([
    false,
    true,
    false,
  ]);
});

// Each case gives the left edge of the text and a way to build a clause. "1.1 " takes four letters
// or 20 points, so text behind a blank begins at 70, while text beside its number is put at 71.
test.each([
  ['beside it', 71, (number: string, text: string, y: number) => [item(number, 50, y), item(text, 71, y)]],
  ['behind a blank', 70, (number: string, text: string, y: number) => [item(`${number} ${text}`, 50, y)]],
])('clauses are a paragraph each, whose text stands %s', (_, left, clause) => {
  const [long, last] = ['Ein Satz, der hier nicht aufhört und', 'erst auf der zweiten Zeile wirklich endet.'];
  // All five lines are 12 points apart, so their distance doesn't show where a clause begins.
  const page = [
    ...[...clause('1.1', long, 700), item(last, left, 688)],
    ...[...clause('1.2', long, 676), item(last, left, 664)],
    ...clause('1.3', 'Ein kurzer Satz.', 652),
  ];
  // What parts a number from its text may be a tab or a blank; both are made a plain blank here,
  // as the test is about which lines belong together.
  const texts = paragraphsOf(...page).map(({ runs }) => runs.map(({ text }) => text.replace(/\s/g, ' ')).join(''));
  expect(texts).toEqual([`1.1 ${long} ${last}`, `1.2 ${long} ${last}`, '1.3 Ein kurzer Satz.']);
});

// The last line follows at the normal distance of 12 points, but begins at 50 again, left of the
// item's text at 68 or the clause's at 70. It must not be taken for a continuation of either.
test.each([
  ['a list', [item('•', 50, 700), item('Ein Punkt, der hier endet.', 68, 700)]],
  ['a clause', [item('1.2 Eine Klausel, die hier nicht endet, sondern', 50, 712), item('erst darunter.', 70, 700)]],
])('text below %s is a paragraph of its own', (_, above) => {
  // A long line that makes the page's text wide, so the lines below it are clearly short.
  const start = item('Der Vertrag beginnt mit einer Zeile, die ganz bis an den Rand reicht.', 50, 740);
  const last = paragraphsOf(start, ...above, item('Ulm, am 4. März', 50, 688)).at(-1);
  expect(last?.runs.map(({ text }) => text).join('')).toBe('Ulm, am 4. März');
});

// A divided word gets a soft hyphen, which shows only if a line breaks there. A hyphen stays where
// it belongs to the word or stands for a part left out. Other breaks depend on the room: "Ein
// langer Satz" takes 75 points, and "und/" with a blank would end at 100, within the 115 of the
// widest line. As a program could have broken behind the slash but did not, the break is kept.
test.each([
  ['a divided word', linesOf('die lange Liefe-', 'rung'), 'die lange Liefe\u00adrung'],
  ['a word left out', linesOf('alle Ein-', 'und Ausgänge'), 'alle Ein- und Ausgänge'],
  ['a word that has a hyphen', linesOf('any cereal-', 'based food'), 'any cereal-based food'],
  ['a word that a browser divided', linesOf('die lange Liefe\u2010', 'rung'), 'die lange Liefe\u00adrung'],
  [
    'a word whose hyphen is drawn by itself',
    [item('die lange Liefe', 50, 700), { ...item('\u2010', 125, 700), font: COURIER }, item('rung kommt', 50, 688)],
    'die lange Liefe\u00adrung kommt',
  ],
  ['a hyphen of its own', linesOf('bitte per E-', 'Mail'), 'bitte per E-Mail'],
  ['a hyphen behind a number', linesOf('mit einer 10-', 'jährigen Garantie'), 'mit einer 10-jährigen Garantie'],
  ['an address', linesOf('Anna Alt', 'Am langen Weg 12', 'Ulm'), 'Anna Alt\nAm langen Weg 12\nUlm'],
  [
    'a full address',
    linesOf('Petra Müßig', 'Gartenstraße 12', '88045 Ulm-Ost'),
    'Petra Müßig\nGartenstraße 12\n88045 Ulm-Ost',
  ],
  ['a narrow title', linesOf('Bericht über die', 'Prüfung'), 'Bericht über die Prüfung'],
  ['a list mark', [item('1.', 50, 700), item('Punkt', 67, 700)], '1.\tPunkt'],
  [
    'a bullet far before its text',
    [item('•', 50, 700), item(NEARLY_FULL[0], 68, 700), item('endet', 68, 688)],
    '•\tEin langer Satz, der hier endet',
  ],
  [
    'a clause whose text stands beside its number',
    [item('1.2', 50, 700), item(NEARLY_FULL[0], 71, 700), item('endet', 71, 688)],
    '1.2\tEin langer Satz, der hier endet',
  ],
  [
    'lines that part an abbreviation',
    linesOf('Wir beliefern Händler in Ulm und in der ganzen Region, z.', 'B. Bäcker und Metzger.'),
    'Wir beliefern Händler in Ulm und in der ganzen Region, z. B. Bäcker und Metzger.',
  ],
  ['lines to write on', linesOf('Name ____________ Ort ..........'), 'Name \t Ort \t'],
  ['full lines to write on', linesOf('Ort ______________', 'Am'), 'Ort \t\nAm'],
  [
    'gaps to fill in',
    linesOf('Das Wasser fließt in die', '________ und später ins ________.'),
    'Das Wasser fließt in die ________ und später ins ________.',
  ],
  [
    'a program',
    linesOf('let a = b;', 'let c = d;').map((line) => ({ ...line, font: COURIER })),
    'let a = b;\nlet c = d;',
  ],
  ['a line that the next word nearly fits', linesOf(...NEARLY_FULL), NEARLY_FULL.join(' ')],
  ['a verse', linesOf(...VERSE), VERSE.join('\n')],
  [
    'terms',
    linesOf('Zahlung: 14 Tage netto', 'Beginn: nach Absprache'),
    'Zahlung: 14 Tage netto\nBeginn: nach Absprache',
  ],
  ['a narrow column', linesOf(...NARROW), NARROW.join(' ')],
  [
    'a line that the next word fits up to its slash',
    linesOf('Ein langer Satz', 'und/wahrscheinlich mehr'),
    'Ein langer Satz\nund/wahrscheinlich mehr',
  ],
])('the text of %s', (_, items, expected) => {
  // Comparing with a list of one text also demands that the items form a single paragraph.
  expect(paragraphsOf(...items).map(({ runs }) => runs.map(({ text }) => text).join(''))).toEqual([expected]);
});

// "Verschleißanzei" and "Verschleißteile" both have 15 letters and end at 125, as close to the
// border at 130 as the text begins behind the one at 45. The room is the same, so the words
// themselves have to tell whether a blank belongs between the lines.
test('a word that a narrow cell broke without a hyphen is whole again, and others keep their blank', () => {
  const vertical = [45, 130].map((at) => ({ at, from: 600, to: 800 }));
  const textOf = (...texts: string[]) =>
    buildLayoutParagraphs(linesOf(...texts), PAGE, { horizontal: [], vertical }, measure)
      .map(({ runs }) => runs.map(({ text }) => text).join(''))
      .join();
  expect(textOf('Beläge inkl.', 'Verschleißanzei', 'ger')).toBe('Beläge inkl. Verschleißanzeiger');
  expect(textOf('Beläge inkl.', 'Verschleißteile', 'und mehr')).toBe('Beläge inkl. Verschleißteile und mehr');
});

test('a paragraph breaks halfway between its widest line and the next word', () => {
  // The next word, "weiter", is 30 points wide. With 0 digits the result may differ from 16.25 by
  // less than half a point.
  expect(paragraphsOf(...linesOf('Ein Satz von hier', 'weiter ohne Platz'))[0].slack).toBeCloseTo((30 + 2.5) / 2, 0);
});

test('a line has room for a longer name, up to the text beside it', () => {
  const [name, beside] = paragraphsOf(item('Eva Li', 50, 700), item('Ulm', 300, 700));
  // The name ends at 80 and stops 10 points before the text at 300, which leaves 210. "Ulm" ends
  // at 315 and may grow to the right margin at 550, which leaves 235.
  expect([name.slack, beside.slack]).toEqual([300 - 10 - 80, 600 - 50 - 315]);
});

test('lines to write on end at tab stops', () => {
  // "Name " takes 25 points from 50 and twelve underscores 60 more, so the first stop is at 135. "
  // Ort " and ten dots add 25 and 50, which gives 210.
  expect(paragraphsOf(...linesOf('Name ____________ Ort ..........'))[0].tabs).toEqual([
    { at: 135, leader: 'underscore' },
    { at: 210, leader: 'dot' },
  ]);
});

// The ten letters measure 50 points at size 10, and the fit makes up for the difference to the
// width in the page. For 49 points, each letter gives up 0.1. For 58 on a slide, size 11 gives 55
// and 0.3 per letter the other 3. Word scales letters instead of changing their size. The fit has
// limits: with a scale of 116 and a spacing of 2, text reaches 78 of 200 points.
test.each([
  ['word', 50, {}],
  ['word', 49, { spacing: -0.1 }],
  ['word', 40, { scale: 80 }],
  ['word', 55, { scale: 110 }],
  ['word', 200, { scale: 116, spacing: 2 }],
  ['slides', 53, { spacing: 0.3 }],
  ['slides', 58, { size: 11, spacing: 0.3 }],
  ['slides', 100, { spacing: 2.01 }],
  ['slides', 40, { size: 8.5, spacing: -0.24 }],
] as const)('for %s, text of 50 points that took %d is fitted by %j', (target, width, fit) => {
  const [{ runs }] = buildLayoutParagraphs([item('zehn Zeich', 50, 700, width)], PAGE, undefined, measure, target);
  // `fit` comes last, so its size replaces the 10 where a case has one.
  expect(runs).toEqual([{ text: 'zehn Zeich', size: 10, color: '000000', ...ARIAL, ...fit }]);
});

test('a full line in Word keeps its end before a word as short as "a"', () => {
  // Two lines of 100 letters fill the page from 50 to 550. The word "a" with its blank needs just
  // 10 points more, so a slightly narrower measure would pull it up.
  const texts = ['Anfang'.padEnd(100, ' Wort'), 'a'.padEnd(100, ' Wort'), 'Ende.'];
  const [{ align, runs }] = paragraphsOf(...linesOf(...texts));
  // Two parts mean a single break: the line before "Ende." flows on, as that word needs 30 points.
  expect([
    align,
    runs
      .map(({ text }) => text)
      .join('')
      .split('\n').length,
  ]).toEqual(['both', 2]);
});

/**
 * One row of three cells, from 670 to 712, which holds two lines of text at 700 and 688.
 */
const GRID = {
  horizontal: [670, 712].map((at) => ({ at, from: 45, to: 400 })),
  vertical: [45, 95, 195, 400].map((at) => ({ at, from: 670, to: 712 })),
};

// The third column has the same two texts in both cases. Beside "aus Eiche und" and "Esche" they
// are one text that wraps, which gives three paragraphs. Beside two amounts they are two rows,
// which gives 1 + 2 + 2.
test.each([
  ['a text that wraps beside another is one paragraph', ['aus Eiche und', 'Esche'], ['gestrichener', 'Zaun'], 3],
  ['rows without borders stay apart', ['4,50', '6,00'], ['gestrichener', 'Zaun'], 5],
])('in a cell with borders, %s', (_, second, third, count) => {
  const columns = [['1'], second, third];
  const cells = columns.flatMap((texts, column) =>
    texts.map((text, row) => item(text, [50, 100, 200][column], 700 - 12 * row)),
  );
  expect(buildLayoutParagraphs(cells, PAGE, GRID, measure)).toHaveLength(count);
});

// The name ends at 80 and the picture begins at 400, with 5 points kept free between them. The
// first amount ends at 85 and the next begins at 120; of these 35 points it gets 30, so the
// amounts stay apart by the width of a digit. The last one may grow to the margin at 550.
test('a name grows up to the picture beside it, and an amount keeps room for a digit more', () => {
  const pictures = [{ x1: 400, x2: 500, y1: 650, y2: 750 }];
  const items = [item('Eva Li', 50, 700), item('12,50 €', 50, 600), item('8,00 €', 120, 600)];
  const found = buildLayoutParagraphs(items, { ...PAGE, pictures }, undefined, measure);
  expect(found.map(({ slack }) => slack)).toEqual([400 - 5 - 80, 30, 600 - 50 - 150]);
});

test('what stands on a coloured area is read as a whole, also where its texts stand between those beside it', () => {
  // These stand inside the area from 40 to 180, 16 points below the text of the same row. Sorted
  // by height alone, the two columns would alternate.
  const aside = ['Kontakt', 'Ringstraße 8', 'Erfurt', 'Sprachen', 'Polnisch', 'Hobbys'];
  const text = ['Lena Hartwig', 'Erzieherin', 'Gruppenleitung', '2020 – heute', 'Hort', '2016 – 2020'];
  const items = [0, 1, 2, 3, 4, 5].flatMap((row) => [
    item(text[row], 300, 706 - 40 * row),
    item(aside[row], 50, 690 - 40 * row),
  ]);
  const strokes = [{ x1: 40, y1: 450, x2: 180, y2: 720 }];
  const found = buildLayoutParagraphs(items, { ...PAGE, strokes }, undefined, measure);
  // The area is read from top to bottom first, then the text to its right.
  expect(found.map(({ runs: [run] }) => run.text)).toEqual([...aside, ...text]);
});

// The picture is 200 points wide in both cases. Reaching from 0 to 715 it is a column and limits
// the name to 5 points before its edge; from 690 to 715 it is a stripe 25 points high, and the
// name may grow to the page's margin.
test('a name on a coloured side column grows up to its edge, and one on a coloured stripe beyond that', () => {
  const slackOn = (y1: number) =>
    buildLayoutParagraphs(
      [item('Eva Li', 50, 700)],
      { ...PAGE, pictures: [{ x1: 0, x2: 200, y1, y2: 715 }] },
      undefined,
      measure,
    )[0].slack;
  expect([0, 690].map(slackOn)).toEqual([200 - 5 - 80, 600 - 50 - 80]);
});

test('a footnote mark stays in its line, raised', () => {
  // Six points in size, with a baseline 4 above that of the line, which is the expected rise. It
  // touches "Miete" at 75, so no blank comes between them.
  const mark = { ...item('12', 75, 704, 6), transform: [6, 0, 0, 6, 75, 704] };
  const [{ runs }, ...others] = paragraphsOf(item('Miete', 50, 700), mark, item('und', 86, 700));
  expect([runs, others]).toMatchObject([[{ text: 'Miete' }, { text: '12', size: 6, rise: 4 }, { text: ' und' }], []]);
});

// Two lines of the same width are not enough for justified text, but three are, and so are two
// whose last one is shorter.
test.each([
  [['aa bb', 'cc dd'], 'left'],
  [['aa bb', 'cc d'], 'both'],
  [['aa bb', 'cc dd', 'ee ff'], 'both'],
])('the lines %j are aligned %s', (texts, align) => {
  expect(paragraphsOf(...linesOf(...texts))[0].align).toBe(align);
});

// The second baseline lies 12 points minus the overlap below the first. An overlap of 0.4 is
// tolerated; with 0.6 both texts become boxes, since in the flow the second would be pushed down.
// List items at the same left edge stay in the flow even with 2 points.
test.each([
  [0.4, 'Rechts', 300, 0],
  [0.6, 'Rechts', 300, 2],
  // An item of a list that grows moves the next one down.
  [2, '2. Punkt', 50, 0],
])(
  'paragraphs that overlap by %d points, the second with "%s" at %d, make %d text boxes',
  (overlap, text, x, boxes) => {
    const paras = paragraphsOf(item('Links', 50, 700), item(text, x, 688 + overlap));
    // Splitting at the opening tag gives one piece more than there are boxes.
    const xml = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2);
    expect(xml.split('<wps:txbx>')).toHaveLength(boxes + 1);
  },
);

// The number ends at 55 and its words begin at 75, a gap of four blanks, which must not make them
// two boxes.
test('a heading stays one line of the text, however far its number stands from its words', () => {
  const bold = (text: string, x: number) => ({ ...item(text, x, 600), font: { ...ARIAL, bold: true } });
  const text = item('Die Klägerin begehrt Zahlung.', 50, 580);
  const paras = paragraphsOf(bold('1', 50), bold('Tatbestand', 75), text);
  const xml = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2);
  expect(xml).not.toContain('<wps:txbx>');
  // A tab may part number and words, so it is made a blank before the other tags are removed.
  expect(xml.replace(/<w:tab\/>/g, ' ').replace(/<[^>]+>/g, '')).toContain('1 Tatbestand');
});

// A frame keeps its place on the page while the text in the flow moves. Just the line at 40 may
// get one; the greeting at 400 stays in the flow.
test('the foot of a page stays there when the text above it grows', () => {
  const paras = paragraphsOf(item('Mit freundlichen Grüßen', 50, 400), item('Sparkasse Ulm', 50, 40));
  const xml = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2);
  expect(xml.match(/<w:framePr.*?<\/w:p>/g)).toEqual([expect.stringContaining('Sparkasse')]);
});

// "Seite" and "eins" are 6 points apart in height and overlap at 10 points in size, so frames of
// their own would push each other away. "Telefon und" and "Fax" belong together although the
// second is indented by 20.
test('the lines of a column in the foot share a frame, and those that would overlap another are boxes', () => {
  const column = (name: string, x: number) => [50, 39, 28].map((y) => item(`${name} ${y}`, x, y));
  const foot = [
    ...column('Bank', 50),
    ...column('Ulm', 200),
    item('Seite', 500, 50),
    item('eins', 503, 44),
    item('Telefon und', 350, 50),
    item('Fax', 370, 39),
  ];
  const paras = paragraphsOf(item('Mit freundlichen Grüßen', 50, 400), ...foot);
  const xml = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2);
  // Word joins neighbouring paragraphs with the same frame settings into one frame, so the
  // different tags are counted: two columns and the telephone lines.
  expect(new Set(xml.match(/<w:framePr.*?>/g)).size).toBe(3);
  expect(xml.match(/<wps:txbx>.*?<\/wps:txbx>/g)?.map((box) => box.match(/(?<=preserve">).*?(?=<)/g))).toEqual([
    ['Seite'],
    ['eins'],
  ]);
});

// The row at 600 lies 200 points below the top, inside the band from 185 to 210. The picture of
// this band, "Miete" and the amount are placed relative to a paragraph in height, so they move
// when the text above them grows. The first band lies above all text and stays fixed to the page.
test('texts beside each other and their lines stand where they are read, and move with the text above them', () => {
  const row = [item('Miete', 50, 600), item('890,00 Euro', 300, 600)];
  const paras = paragraphsOf(item('Sehr geehrte Frau Ott,', 50, 700), ...row, item('Mit freundlichen Grüßen', 50, 500));
  const bands: [number, number][] = [
    [10, 40],
    [185, 210],
  ];
  const page = { width: 600, height: 800, paras, background: new Uint8Array(1), bands };
  const xml = pageBodyXml(page, 1, true, () => 2);
  // The pattern takes horizontal and vertical anchors, pictures and words in the order of the XML,
  // so this also checks that each picture comes before the text it belongs to.
  expect(xml.match(/(?<=relativeFrom=")p[a-z]+(?="> ?<wp:posOffset>)|srcRect|Sehr|Miete|Euro|Mit/g)).toEqual([
    ...['page', 'page', 'srcRect', 'Sehr'],
    ...['page', 'paragraph', 'srcRect', 'page', 'paragraph', 'Miete', 'page', 'paragraph', 'Euro', 'Mit'],
  ]);
});

/**
 * Columns begin at 50, 150 and 250, and rows are 20 points apart. An empty string makes no item,
 * so nothing stands in the first column of the last row.
 */
const TABLE = [
  ['Pos.', 'Ware', 'Preis'],
  ['1', 'Korpus aus Eiche', '2.480,00'],
  ['', 'Summe', '2.480,00'],
].flatMap((texts, row) => texts.flatMap((text, column) => (text ? item(text, 50 + 100 * column, 700 - 20 * row) : [])));

test('rows with common columns are a table, whose next rows make room for a text that grows', () => {
  const xml = pageBodyXml({ width: 600, height: 800, paras: paragraphsOf(...TABLE) }, 1, true, () => 2);
  const rows = xml.match(/<w:tr>.*?<\/w:tr>/g)!.map((row) => row.match(/<w:tc>.*?<\/w:tc>/g)!);
  // A cell without text gives undefined, which shows that the row of the sum still has its empty
  // first cell.
  expect(rows.map((cells) => cells.map((cell) => cell.match(/(?<=preserve">).*?(?=<)/)?.[0]))).toEqual([
    ['Pos.', 'Ware', 'Preis'],
    ['1', 'Korpus aus Eiche', '2.480,00'],
    [undefined, 'Summe', '2.480,00'],
  ]);
  expect(xml).not.toContain('<wps:txbx>');
});

/**
 * Lists the cells row by row, with the pieces of text in a cell joined by a slash. An empty cell
 * gives an empty string.
 */
const cellTexts = (xml: string) =>
  xml
    .match(/<w:tr>.*?<\/w:tr>/g)!
    .map((row) =>
      row.match(/<w:tc>.*?<\/w:tc>/g)!.map((cell) => (cell.match(/(?<=preserve">).*?(?=<)/g) ?? []).join('/')),
    );

test('small print below a name stays in its row, also at the end of the table', () => {
  // Eight points in size, so a letter is 4 points wide.
  const small = (str: string, y: number) => ({ ...item(str, 50, y, 4 * str.length), transform: [8, 0, 0, 8, 50, y] });
  const rows = [
    ['Schneiden', '45 min', '39 €'],
    ['Föhnen', '20 min', '15 €'],
    ['Dauerwelle', '90 min', '89 €'],
  ].flatMap((texts, row) => texts.map((text, column) => item(text, 50 + 100 * column, 700 - 32 * row)));
  // Both lie 11 points below their names, while rows are 32 apart. The second stands below the
  // last row, where no further row shows that the table goes on.
  const paras = paragraphsOf(...rows, small('kurzes Haar', 689), small('mit Schnitt', 625));
  const xml = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2);
  expect(cellTexts(xml)).toEqual([
    ['Schneiden/kurzes Haar', '45 min', '39 €'],
    ['Föhnen', '20 min', '15 €'],
    ['Dauerwelle/mit Schnitt', '90 min', '89 €'],
  ]);
});

// The four lines make three rows, the middle one from 695 to 663 with texts at 680 and 668.
// Columns have to be found from the texts alone. The slash between "3 bis 5" and "Werktage" means
// two pieces within one cell, not two rows.
test('between the lines of a table without upright ones, each text that wraps is one cell', () => {
  const rows = [
    [item('Ware', 50, 700), item('Lieferung', 200, 700), item('Preis', 300, 700)],
    [item('Fahrrad für Kinder mit', 50, 680), item('3 bis 5', 200, 680), item('189 €', 300, 680)],
    [item('Stützrädern, rot', 50, 668), item('Werktage', 200, 668)],
    [item('Flickzeug', 50, 648), item('sofort', 200, 648), item('4 €', 300, 648)],
  ];
  const horizontal = [715, 695, 663, 643].map((at) => ({ at, from: 45, to: 400 }));
  const paras = buildLayoutParagraphs(rows.flat(), PAGE, { horizontal, vertical: [] }, measure);
  expect(cellTexts(pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2))).toEqual([
    ['Ware', 'Lieferung', 'Preis'],
    ['Fahrrad für Kinder mit Stützrädern, rot', '3 bis 5/Werktage', '189 €'],
    ['Flickzeug', 'sofort', '4 €'],
  ]);
});

test('the borders around a table are cut, so that each row moves with its own', () => {
  // A single band from 85 to 150 covers all three rows, whose baselines lie 100, 120 and 140
  // points below the top.
  const bands: [number, number][] = [[85, 150]];
  const page = { width: 600, height: 800, paras: paragraphsOf(...TABLE), background: new Uint8Array(1), bands };
  const xml = pageBodyXml(page, 1, true, () => 2);
  // The one band has to come out as three pictures, one in front of each row's text.
  expect(xml.match(/srcRect|Pos\.|Korpus|Summe/g)).toEqual([
    'srcRect',
    'Pos.',
    'srcRect',
    'Korpus',
    'srcRect',
    'Summe',
  ]);
});

test('a line between texts that touch stays in the picture of the page, as it would push the text down', () => {
  // The first two baselines are 11.7 points apart, so the line between them at 106 to 107 has no
  // room of its own in the flow.
  const paras = paragraphsOf(...[700, 688.3, 600].map((y, index) => item(`${index + 1}. Punkt`, 50, y)));
  const bands: [number, number][] = [[106, 107]];
  const page = { width: 600, height: 800, paras, background: new Uint8Array(1), bands };
  expect(pageBodyXml(page, 1, true, () => 2)).not.toContain('srcRect');
});

// Lines are 24 points apart, so each is a paragraph. If each had its own box, a text that grows
// would run into the next one.
test('the paragraphs of a column share a box, so that each moves when the one above it grows', () => {
  const column = (name: string, x: number) =>
    [1, 2, 3, 4].map((line) => item(`${name} steht in Zeile ${line} dieser Spalte.`, x, 700 - 24 * line, 180));
  const paras = paragraphsOf(...column('Links', 50), ...column('Rechts', 300));
  const boxes = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2).match(/<wps:txbx>.*?<\/wps:txbx>/g)!;
  // Two boxes with four matches each: no paragraph is missing, and none is in the box of the other
  // column.
  expect(boxes.map((box) => box.match(/Links|Rechts/g))).toEqual(
    ['Links', 'Rechts'].map((name) => Array(4).fill(name)),
  );
});

// The right column has a gap between 676 and 604, and its row at 640 lies between the left lines
// at 652 and 628. It must neither split the column nor become a box of its own.
test('a column has one box, also where nothing stands beside its texts; those of one row are parted by a tab', () => {
  const column = (x: number, heights: number[]) =>
    heights.map((y) => item(`Hier steht eine Zeile auf der Höhe ${y}.`, x, y, 180));
  const row = [item('2008', 300, 640, 20), item('Abitur am Gymnasium in Olpe mit Note 1,7', 350, 640, 190)];
  const paras = paragraphsOf(
    ...column(50, [700, 676, 652, 628, 604, 580]),
    ...column(300, [700, 676, 604, 580]),
    ...row,
  );
  const boxes = pageBodyXml({ width: 600, height: 800, paras }, 1, true, () => 2).match(/<wps:txbx>.*?<\/wps:txbx>/g)!;
  expect(boxes).toHaveLength(2);
  // The closing paragraph tag parts the box into paragraphs, so the year, the tab and the text
  // have to be in the same one.
  const [inRow] = boxes[1].split('</w:p>').filter((paragraph) => paragraph.includes('2008'));
  expect(inRow.match(/2008|<w:tab\/>|Abitur/g)).toEqual(['2008', '<w:tab/>', 'Abitur']);
});

// Both texts cover the same area, but one has 10 pixels of ink and the other 13, which makes its
// font bold. Gray 0x2f is the darkest limit's own value and still turns black; 0x70 differs from
// it by 65, far more than measured colours that are merged, and stays.
test('a dense font is bold, and nearly black is black', () => {
  const sampled = (str: string, fontName: string, dark: number, gray: number) => ({
    ...item(str, 0, 0),
    fontName,
    ink: { color: [gray, gray, gray], pale: false, dark, area: 100 },
  });
  const items = inkItems([sampled('Viel Text', 'a', 10, 0x2f), sampled('Fett', 'b', 13, 0x70)], {
    fontsOf: (seen) => pageFonts(seen, () => ARIAL, measure),
    blacken: true,
  });
  expect(items.map(({ font, color }) => `${font.bold} ${color}`)).toEqual(['false 000000', 'true 707070']);
});

// Whether the family may be replaced depends on `standsIn`: a family that is a guess gives way to
// what the widths show, and one that is known stays.
test.each([
  [true, 'Courier New'],
  [false, 'Arial'],
])('letters of one width, with a family that is a guess (%s), are written in %s', (standsIn, family) => {
  const ink = { pale: false, dark: 10, area: 100 };
  // Six points per letter, whatever the letter: "Willi" takes 30 and "Mama" 24.
  const items = ['Willi', 'Mama', 'ist', 'wem'].map((word) => ({ ...item(word, 0, 0, 6 * word.length), ink }));
  // Stands in for a real measure. Courier New counts all letters alike, so "Willi" to "Mama" is 5
  // to 4, as in the items; in another family i and l count nothing, which gives 1 to 4.
  const widthOf = (text: string, { font }: typeof ARIAL) =>
    (font === 'Courier New' ? text : text.replace(/[il]/g, '')).length;
  expect(pageFonts(items, () => ({ ...ARIAL, standsIn }), widthOf).get('f')?.font).toBe(family);
});

// The widths again agree with equal letters throughout, mostly because of the long rows of dots.
// These must not count, so the guess stays Arial.
test('dots that lead to a price say nothing about the family of their text', () => {
  const ink = { pale: false, dark: 10, area: 100 };
  const dishes = [
    'Willi (a, g) . . . . . . . . . .',
    'Mama (c) . . . . . . . .',
    'ist . . . . . . . .',
    'wem . . . . . .',
  ];
  const items = dishes.map((dish) => ({ ...item(dish, 0, 0, 6 * dish.length), ink }));
  const widthOf = (text: string, { font }: typeof ARIAL) =>
    (font === 'Courier New' ? text : text.replace(/[il]/g, '')).length;
  expect(pageFonts(items, () => ({ ...ARIAL, standsIn: true }), widthOf).get('f')?.font).toBe('Arial');
});

test('a slide keeps a break where the next word nearly has room, since programs measure text differently', () => {
  // Gives 100 letters that end in "s", or 500 points, the width of the whole column.
  const full = (start: string) => start.padEnd(99, ' Wort').concat('s');
  const items = [full('Anfang'), full('Buchstaben'), full('wir'), 'Ende.'].map((str, index) =>
    item(str, 50, 700 - 12 * index, index < 3 ? 500 : 25),
  );
  const textOf = (target: 'word' | 'slides') => {
    const [{ align, runs }, ...others] = buildLayoutParagraphs(items, PAGE, undefined, measure, target);
    expect([align, others.length]).toEqual(['both', 0]);
    return runs.map(({ text }) => text).join('');
  };
  // "wir" with its blank needs 20 points, "Ende." 30 and "Buchstaben" 55. Just the shortest is
  // near enough to slip into the line before, so the slide has one break, in front of it. Word
  // gets none.
  expect(textOf('slides').split('\n')).toEqual([expect.stringContaining('Buchstaben'), expect.stringMatching(/^wir /)]);
  expect(textOf('word')).not.toContain('\n');
});

const SUBJECT = ['Gebührenbescheid für die Sondernutzung der Gartenstraße', 'Aktenzeichen 63-2/2026'];

// The first subject line takes 275 points, and "Aktenzeichen" with a blank would bring it to 340.
// The first text below is 415 wide, so the word had room and the break was meant. The second is
// 305 wide, so the line simply wrapped.
test.each([
  [
    'two lines of a subject',
    'Die Gebühr ist innerhalb eines Monats nach Bekanntgabe dieses Bescheides zu zahlen.',
    '\n',
  ],
  ['a heading that wraps', 'Die Gebühr ist innerhalb eines Monats nach der Abgabe fällig.', ' '],
])('running text below tells %s', (_, text, between) => {
  const [subject] = paragraphsOf(...linesOf(...SUBJECT), item(text, 50, 640));
  expect(subject.runs.map((run) => run.text).join('')).toBe(SUBJECT.join(between));
});

test('a justified paragraph in a narrow column stays whole, however wide its blanks are', () => {
  // The words of the second line are 18 points apart, more than three blanks, and could be taken
  // for columns. But the line ends at 210 like those above and below it.
  const lines = [
    [item('Damit kommt die Verwaltung dem', 50, 700, 160)],
    [item('Wunsch', 50, 688, 30), item('berufstätiger', 98, 688, 64), item('Bürger', 180, 688, 30)],
    [item('und der Vereine in allen Orten', 50, 676, 160)],
    [item('gern entgegen.', 50, 664, 70)],
  ];
  const text =
    'Damit kommt die Verwaltung dem Wunsch berufstätiger Bürger und der Vereine in allen Orten gern entgegen.';
  const found = paragraphsOf(...lines.flat());
  expect(found.map(({ runs }) => runs.map((run) => run.text).join(''))).toEqual([text]);
});

test('a paragraph is whole also with one and a half or double spacing, and ends above the foot of the page', () => {
  const first = ['Die Bücherei bleibt am Montag zu, weil dann', 'alle Handwerker die neuen Regale streichen.'];
  const second = ['Wer Bücher zurückgeben will, wirft sie in den', 'Kasten vor dem Haus.'];
  // The second paragraph begins 8 points lower than the line pitch asks for, which parts it from
  // the first. "Seite 1" follows at exactly one pitch, so the distance alone would make it a third
  // line of that paragraph.
  for (const pitch of [18.5, 24]) {
    const lines = [...first, ...second].map((text, line) =>
      item(text, 50, 700 - pitch * line - (line > 1 ? 8 : 0), line < 3 ? 225 : 100),
    );
    const found = paragraphsOf(...lines, item('Seite 1', 50, 700 - 4 * pitch - 8, 35));
    expect(found.map(({ runs }) => runs.map((run) => run.text).join(''))).toEqual([
      first.join(' '),
      second.join(' '),
      'Seite 1',
    ]);
  }
});

// The date takes 80 points and ends at 550, the right margin. The amounts begin at different
// places but both end at 300. The expected list follows the reading order: date, then label and
// amount of each row.
test('numbers below each other, and a date at the right margin, keep their right edge when they grow', () => {
  const paragraphs = paragraphsOf(
    item('Ulm, 3. Mai 2026', 470, 750),
    ...['Grundpreis', 'Verbrauch'].map((text, line) => item(text, 50, 700 - 20 * line)),
    ...['118,80', '1.768,00'].map((text, line) => item(text, 300 - 5 * text.length, 700 - 20 * line)),
  );
  expect(paragraphs.map(({ align }) => align)).toEqual(['right', 'left', 'right', 'left', 'right']);
});

test('a line with a tab is not set right, though it ends where another one does', () => {
  // "Tage" and "1.340,00" both end at 338. Setting the first line right would move its tab stop at
  // 318 away from the text.
  const [paragraph] = paragraphsOf(item('12', 300, 700), item('Tage', 318, 700), item('1.340,00', 298, 680));
  expect(paragraph).toMatchObject({ align: 'left', tabs: [{ at: 318 }] });
});

test.each([
  ['bullets', 4, 2],
  ['boxes to tick', 9, -1],
])('items behind drawn %s are paragraphs of their own, and an item keeps the lines below its text', (_, size, rise) => {
  const text = 'Die Frist beträgt einen Monat zum Ende der Laufzeit';
  const items = [item(`2. ${text}`, 50, 700), item('des Vertrags.', 65, 688)];
  const bulleted = [item(`${text},`, 65, 600), item('danach auch jederzeit ohne eine Frist', 65, 588)];
  // A shape for each of the two lines, ending 7 points before the text at 65. As each line has its
  // own mark, the second is not a continuation of the first.
  const shapes = [600, 588].map((y) => ({ x1: 58 - size, x2: 58, y1: y + rise, y2: y + rise + size }));
  const found = buildLayoutParagraphs([...items, ...bulleted], { ...PAGE, shapes }, undefined, measure);
  // The numbered item has two lines and begins 15 points left of them, the width of "2. ". The
  // marks behind the others are drawn, so their text has no indent.
  expect(found.map(({ lines, first }) => [lines, first])).toEqual([
    [2, -15],
    [1, 0],
    [1, 0],
  ]);
});

test('a list item of one line hangs from its text, for when it gets a second', () => {
  const [{ first, x }] = paragraphsOf(item('3.', 50, 700), item('Punkt', 67, 700));
  // The paragraph's edge is that of its text, and the first line begins 50 − 67 = −17 points from
  // it, so a second line would start below "Punkt".
  expect([first, x]).toEqual([-17, 67]);
});

// The amount stands beside the first line of the cell, and the texts beside the address lie
// halfway between its lines. Neither may tear the paragraphs apart. The cell flows as one text,
// while address and details keep their breaks.
test('the lines of a cell or an address are one paragraph, also with texts beside them', () => {
  const cells = [
    item('Korpus aus Birke, geölt und', 50, 700),
    item('2.150 €', 300, 700),
    item('mit acht Böden', 50, 688),
  ];
  const address = [item('Anna Alt', 50, 600), item('Am Weg 12', 50, 588), item('89073 Ulm', 50, 576)];
  const beside = [item('Zeichen: AB', 300, 594), item('Datum: 3. Mai', 300, 582)];
  const found = paragraphsOf(...cells, ...address, ...beside).map(({ runs }) => runs.map((run) => run.text).join(''));
  // Sorted, as the test is about what belongs together and not about the reading order.
  expect(found.sort()).toEqual([
    '2.150 €',
    'Anna Alt\nAm Weg 12\n89073 Ulm',
    'Korpus aus Birke, geölt und mit acht Böden',
    'Zeichen: AB\nDatum: 3. Mai',
  ]);
});

test('a footnote and its number are one paragraph', () => {
  // Six lines of full size show what the page's text looks like, so that the smaller lines at its
  // foot differ from it.
  const text = [700, 688, 676, 664, 652, 640].map((y) => item('Ein Satz, der bis zum Rand geht', 50, y));
  const small = (str: string, x: number, y: number) => ({
    ...item(str, x, y),
    transform: [8, 0, 0, 8, x, y],
    height: 8,
  });
  // The notes are 10 points apart, close enough for lines of one paragraph, yet each number has to
  // begin a new one.
  const notes = [100, 90].flatMap((y, index) => [small(`${index + 1}`, 50, y), small('Siehe dort.', 66, y)]);
  const found = paragraphsOf(...text, ...notes).map(({ runs }) => runs.map((run) => run.text).join(''));
  expect(found.slice(-2)).toEqual(['1\tSiehe dort.', '2\tSiehe dort.']);
});
