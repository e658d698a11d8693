/*
 * Edits small PDF pages in memory and checks what their content then shows: words and places,
 * fonts and colours, tags, links and marks. A typical test builds a page with pageWith, names the
 * text to change by its wording and origin with line, edits it, and reads the page back through
 * wordsOf, drawnWords or contentOf. Most expected places rest on letters that are half as wide as
 * their size, so 6 points at size 12. Where it matters what other programs read, the saved file
 * goes through runJudge to pdftotext, pdfinfo or pdffonts, which must be available. Edits have to
 * be awaited before the page is read, as they change the document in place.
 */
import { readFileSync } from 'node:fs';
import { PDFDict, type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { replaceXmp } from '../../pdf/catalog-metadata.ts';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { writeToUnicode } from '../../pdf/fonts/to-unicode.ts';
import { readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { runsText } from '../rich-text/rich-runs.ts';
import { replaceLineText, replaceParagraphText } from './edit-engine.ts';
import {
  block,
  contentOf,
  drawnWords,
  line,
  linesOf,
  pageWith,
  shownRuns,
  typeOver,
  wordsOf,
} from './text-page-fixture.ts';

/** Takes the place of the page's font: letters drawn by the file, which it names by their codes alone. */
function drawnFont(document: PDFDocument, codes: readonly number[]): PDFDict {
  const { context } = document;
  // One filled box serves as the glyph of every code, so neither the shapes nor names such as a97
  // tell which letter is meant.
  const glyph = context.register(context.stream('600 0 0 0 500 700 d1 50 0 400 700 re f'));
  const resources = document.getPage(0).node.Resources()!.lookup(PDFName.of('Font'), PDFDict);
  // Codes must lie between 0 and 127, the range that Widths covers. The smallest code gets a width
  // of 280, the others 600, and codes outside the list 0, so a caller that wants equal letters has
  // to add a smaller code that the text doesn't use.
  const font = context.obj({
    Type: 'Font',
    Subtype: 'Type3',
    FontBBox: [0, 0, 500, 700],
    FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
    CharProcs: Object.fromEntries(codes.map((code) => [`a${code}`, glyph])),
    Encoding: { Differences: codes.flatMap((code) => [code, `a${code}`]) },
    FirstChar: 0,
    LastChar: 127,
    // Readers judge the font's size by the first of them.
    Widths: Array.from({ length: 128 }, (_, code) =>
      code === Math.min(...codes) ? 280 : codes.includes(code) ? 600 : 0,
    ),
  });
  // The page content selects its font as F1, so swapping the entry changes the font without
  // touching the content. It must happen before the edit, which reads the font from here.
  resources.set(PDFName.of('F1'), font);
  return font;
}

describe('one line', () => {
  test('is changed where it stands; what follows stays byte for byte', async () => {
    const document = await pageWith('BT /F1 12 Tf 72 700 Td (Hello) Tj 0 -14 Td (Next) Tj ET');
    await replaceLineText(document, 0, line('Hello', 72, 700), 'Hi');
    // The codes 48 and 69 are H and i. The next line is placed by a Td that counts from the start
    // of this line, not from its end, so it stands right without being rewritten.
    expect(contentOf(document).trim()).toBe('BT /F1 12 Tf 72 700 Td [<4869>] TJ 0 -14 Td (Next) Tj ET');
  });

  // The codes 1, 2 and 3 mean ễ, n and m, while ff has no entry in the map and is the mark of the
  // letter before it. Replacing n must keep 01 and ff together; replacing ễ must remove both; and
  // typing ễ in place of n can't reuse 01 without its mark, so nothing is expected in the page's
  // own font.
  test.each([
    ['n', 'm', ['01', 'ff', '03']],
    ['ễ', 'm', ['03', '02']],
    ['n', 'ễ', []],
  ])('a mark drawn by itself belongs to its letter: "%s" becomes "%s"', async (old, typed, codes) => {
    const document = await pageWith('BT /F1 12 Tf 72 700 Td [<01> 400 <ff> 100 <02>] TJ 0 -14 Td <03> Tj ET', {
      FontDescriptor: { Flags: 4 },
    });
    const fonts = document.getPage(0).node.Resources()!.lookup(PDFName.of('Font'), PDFDict);
    const letters = new Map(Array.from('ễnm', (letter, index) => [index + 1, letter]));
    fonts.lookup(PDFName.of('F1'), PDFDict).set(PDFName.of('ToUnicode'), writeToUnicode(document, letters, 2));
    await typeOver(document, [line('ễn', 72, 700)], old, typed);
    // The following line shows code 03 as well, which puts m among the letters that the page is
    // known to draw. It is cut off here so that its code isn't counted.
    const [changed] = contentOf(document).split('0 -14 Td');
    // Codes mean something else in another font, so the text is cut at the first switch to a font
    // other than F1.
    const inOwnFont = changed.split(/\/(?!F1 )[\w-]+ [\d.]+ Tf/)[0];
    expect([...inOwnFont.matchAll(/<(.*?)>/g)].flatMap(([, shown]) => shown.match(/../g))).toEqual(codes);
  });

  test('finds a letter from a substitute font, which is drawn behind the line, by its place', async () => {
    // Th ends at 72 + 12 = 84 and the gap of 500 adds 6, so the full stop stands at 90. The y at
    // 84 fills that gap but comes last in the content, so counting letters in drawing order would
    // pick the wrong one.
    const document = await pageWith('BT /F1 12 Tf 72 700 Td [(Th) -500 (.)] TJ ET BT /F2 12 Tf 84 700 Td (y) Tj ET');
    await typeOver(document, [line('Thy.', 72, 700)], '.', '!');
    expect(await wordsOf(document)).toEqual(['Th 72,700', '! 90,700', 'y 84,700']);
  });

  test('takes no letter of an encoding that its font was saved without', async () => {
    // Code 32 has no width here, which shows that the font was saved without a blank although its
    // encoding knows one.
    const Widths = Array.from({ length: 256 }, (_, code) => (code === 32 ? 0 : 500));
    const document = await pageWith('BT /F1 12 Tf 72 700 Td (Hello) Tj ET', { Widths });
    await replaceLineText(document, 0, line('Hello', 72, 700), 'He llo');
    // The code of a blank is 20 in hex. The gap between the two words has to come from moving the
    // text on instead.
    expect(contentOf(document)).not.toContain('20');
    expect(await wordsOf(document)).toHaveLength(2);
  });

  // The typed text holds u and a combining mark as two characters. In the expected string fc is
  // the single letter ü, between 4d for M and 6c for l.
  test.each(['Muller', 'Hello'])('an umlaut pasted as a letter and its dots becomes one, over "%s"', async (old) => {
    const document = await pageWith(`BT /F1 12 Tf 72 700 Td (${old}) Tj ET`);
    await replaceLineText(document, 0, line(old, 72, 700), 'Mu\u0308ller');
    expect(contentOf(document)).toContain('<4dfc6c6c6572>');
  });

  // Name is 24 points wide and the gap of 9000 adds 108, so Betrag starts at 132. It ends at 168,
  // and the same gap puts Datum at 276.
  const row = '[(Name) -9000 (Betrag) -9000 (Datum)] TJ';
  // Neu is narrower than the text it replaces, so whatever is drawn after it in the same operator
  // would slide to the left unless the gap is made up. The shadow case lies 0.6 points off, which
  // reads as 1,699 after rounding, and both copies have to change. In the last case the quote
  // operator also sets a word spacing of 6, which must outlive the edit: b stands at 6 + 6 + 6 =
  // 18.
  test.each([
    ['the first cell of a row drawn in one go', row, line('Name', 0, 700), 'Neu 0,700|Betrag 132,700|Datum 276,700'],
    ['a cell in its middle', row, line('Betrag', 132, 700), 'Name 0,700|Neu 132,700|Datum 276,700'],
    ['a cell parted by blanks', '(Name        Ort) Tj', line('Name', 0, 700), 'Neu 0,700|Ort 72,700'],
    [
      'text before more text',
      '(Name) Tj ( und) Tj 60 0 Td (so) Tj',
      line('Name', 0, 700),
      'Neu 0,700|und 30,700|so 60,700',
    ],
    ['text next to a close neighbour', '(Name) Tj 26 0 Td (Ort) Tj', line('Name', 0, 700), 'Neu 0,700|Ort 26,700'],
    ['text with a shadow', '(Name) Tj .6 -.6 Td (Name) Tj', line('Name', 0, 700), 'Neu 0,700|Neu 1,699'],
    ['an entry on underscores', '(_______) Tj 2 0 Td (A B C) Tj', line('A B C', 2, 700), '_______ 0,700|Neu 2,700'],
    ['a quote operator', "14 TL 0 14 Td (Name) ' (Ort) '", line('Name', 0, 700), 'Neu 0,700|Ort 0,686'],
    [
      'spacing set by a quote operator',
      '14 TL 0 14 Td 6 0 (Name) " (a b) \'',
      line('Name', 0, 700),
      'Neu 0,700|a 0,686|b 18,686',
    ],
  ])('%s leaves everything else in its place', async (_, shown, anchor, expected) => {
    const document = await pageWith(`BT /F1 12 Tf 0 700 Td ${shown} ET`);
    await replaceLineText(document, 0, anchor, 'Neu');
    expect(await wordsOf(document)).toEqual(expected.split('|'));
  });

  test('takes boxes and ticks, which no text font has, and gives them up again', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Ja) Tj ET');
    await replaceLineText(document, 0, line('Ja', 0, 700), '☒ Ja');
    // Only the box is checked here, at the origin of the old text.
    const [box] = await wordsOf(document);
    expect(box).toBe('☒ 0,700');
    // Saving and loading makes the second edit work with the font as the file holds it, not with
    // objects left over from the first one. The width of 25 is passed because a box isn't as wide
    // as the page's letters.
    const again = await loadPdf(await savePdf(document));
    await replaceLineText(again, 0, line('☒ Ja', 0, 700, 25), '☐ Ja');
    expect((await wordsOf(again)).map((word) => word.split(' ')[0])).toEqual(['☐', 'Ja']);
  });

  test('takes its footnote mark along', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Wie) Tj 4 Ts /F1 6 Tf (1) Tj 0 Ts /F1 12 Tf ( da) Tj ET');
    // The line's text leaves the footnote mark out, but its width counts it: 18 for Wie, 3 for the
    // small figure and 18 for the blank and da make 39.
    const anchor = line('Wie da', 0, 700, 39);
    expect(shownRuns(document, [anchor])).toEqual([
      { text: 'Wie' },
      { text: '1', size: 6, script: 'super' },
      { text: ' da' },
    ]);
    await replaceLineText(document, 0, anchor, 'Warum da');
    // Warum is 30 wide, so the mark moves from 18 to 30 and keeps its rise of 4. After its 3
    // points and a blank of 6, da starts at 39.
    expect(await wordsOf(document)).toEqual(['Warum 0,700', '1 30,704', 'da 39,700']);
  });

  const others = (text: string, x: number) => `1 0 0 1 ${x} 686 Tm (${text}) Tj`;
  // The new amount has eight characters and is 48 wide. An old end at 330 gives a start at 282, an
  // end at 336 shared with the text below gives 288, and a middle at 315 gives 291. Text beside
  // the number, or a longer text with the same left edge below it, keeps the start at 300.
  test.each([
    ['an amount', '12,50', '', '1.012,50 282,700'],
    ['a date above other right-aligned text', '1.5.26', others('Kundennummer', 264), '1.012,50 288,700'],
    ['a centred heading', 'Titel', others('Untertext', 288), '1.012,50 291,700'],
    ['a figure above others of its length', '12', others('34', 300), '1.012,50 264,700'],
    ['the number of a heading', '12', `1 0 0 1 347 700 Tm (Titel) Tj ${others('34', 300)}`, '1.012,50 300,700'],
    ['a number in a left-aligned column', '12,50', others('Kundennummer', 300), '1.012,50 300,700'],
  ])('%s grows away from where it is aligned', async (_, text, around, expected) => {
    const document = await pageWith(`BT /F1 12 Tf 300 700 Td (${text}) Tj ${around} ET`);
    await replaceLineText(document, 0, line(text, 300, 700), '1.012,50');
    expect((await wordsOf(document))[0]).toBe(expected);
  });

  const at = (x: number, y: number, text: string) => `1 0 0 1 ${x} ${y} Tm (${text}) Tj`;

  test('the number at the right of a foot grows towards the name at its left, also below narrower text', async () => {
    const others = [at(48, 40, 'Verein'), at(48, 700, 'Ein Text, der schmaler ist')];
    const document = await pageWith(`BT /F1 12 Tf ${at(510, 40, 'Seite 9')} ${others.join(' ')} ET`);
    await replaceLineText(document, 0, line('Seite 9', 510, 40), 'Seite 128');
    // The old text ends at 510 + 42 = 552. The new one is 54 wide and keeps that end, so it starts
    // at 498.
    expect((await wordsOf(document))[0]).toBe('Seite 498,40');
  });

  // The date spans 492 to 552, so its middle is 522, and so is that of Summe and 12,50, which
  // start at 507 and are 30 wide. Keeping the middle would be the wrong choice; with the right end
  // kept, 3. Mai starts at 552 - 36 = 516.
  test('the date at the right margin of a letter keeps its right end, also above a table whose cells share its middle', async () => {
    const others = [at(48, 660, 'Pos. Ware'), at(507, 660, 'Summe'), at(48, 640, '1    Holz'), at(507, 640, '12,50')];
    const document = await pageWith(`BT /F1 12 Tf ${at(492, 700, '3. Juni 26')} ${others.join(' ')} ET`);
    await replaceLineText(document, 0, line('3. Juni 26', 492, 700), '3. Mai');
    expect((await wordsOf(document))[0]).toBe('3. 516,700');
  });

  test('a price grows over the end of the dots that are drawn before it, instead of wrapping', async () => {
    const others = [at(48, 700, 'Energieausweis'), at(500, 680, '20,00 EUR'), at(488, 660, '390,00 EUR')];
    // The dots are a dashed stroke, not text, and end at 485. The longer price starts at 476 and
    // so covers their last 9 points, which must not count as a border that it can't cross.
    const dots = '[1 2] 0 d 140 701 m 485 701 l S';
    const document = await pageWith(`${dots} BT /F1 12 Tf ${at(488, 700, '149,00 EUR')} ${others.join(' ')} ET`);
    await replaceLineText(document, 0, line('149,00 EUR', 488, 700), '1.149,00 EUR');
    expect((await wordsOf(document)).slice(0, 2)).toEqual(['1.149,00 476,700', 'EUR 530,700']);
  });

  // Two cells side by side, from 100 to 200 and from 200 to 300. Menge at 135 is 30 wide and has
  // its middle at 150, just like the first cell.
  const cells = '100 690 100 20 re 200 690 100 20 re S';
  // One more letter adds 6 points, so text that keeps its middle starts 3 earlier and text that
  // keeps its left edge doesn't move. The middle alone is no proof: a left edge shared with a
  // neighbour outweighs it, and so a single figure centred under an indented line doesn't make
  // that line centred. The words und noch mehr do, as their middle at 117 + 39 = 156 is that of
  // the 192 points above them.
  test.each([
    ['the head of a column in its cell', 'Menge', 135, cells, [at(235, 700, 'Preis'), at(104, 680, 'Anzahl')], 132],
    ['a cell that is centred by chance', 'Menge', 135, cells, [at(204, 700, 'Preis'), at(135, 680, 'Zahl')], 135],
    ['an answer beside a label', 'Menge', 135, cells, [at(204, 700, 'Allergie')], 132],
    ['the longest text of a column', 'Menge', 135, '131 600 38 110 re S', [at(135, 650, 'Zahl'), at(9, 700, 'A')], 135],
    ['a label on its own ground', 'Menge', 135, '0.5 g 128 690 44 20 re f 0 g', [at(100, 700, 'Die')], 132],
    ['a heading above a column that ends there', 'Menge', 50, '', [at(56, 680, 'Zahl'), at(200, 680, 'Zahl')], 50],
    ['an indented line', 'Das ist der Text unter der Menge', 60, '', [at(153, 680, '1'), at(60, 500, 'Und')], 60],
    [
      'the first line of a centred text',
      'Das ist der Text unter der Menge',
      60,
      '',
      [at(117, 686, 'und noch mehr'), at(60, 500, 'Und')],
      57,
    ],
    [
      'a long line that nearly fills its box',
      'Das ist ein langer Satz mit einer ganzen Menge Text da',
      60,
      '30 690 362 20 re S',
      [at(50, 660, 'Termine'), at(352, 640, '19:30')],
      60,
    ],
    [
      'the text of a box to tick',
      'Das ist die Menge',
      60,
      '44 698 11 11 re S',
      [at(30, 686, 'Das ist noch ein Text.')],
      60,
    ],
  ])('%s keeps its middle or its left edge', async (_, text, x, shapes, others, expected) => {
    const document = await pageWith(`${shapes} BT /F1 12 Tf ${at(x, 700, text)} ${others.join(' ')} ET`);
    await replaceLineText(document, 0, line(text, x, 700), text.replace('Menge', 'Mengen'));
    expect((await drawnWords(document))[0].x).toBeCloseTo(expected);
  });

  test('a figure grows to the left though its unit stands close behind the border', async () => {
    // The figures end at 298 in each row, and the units start at 304, with the border at 301
    // between them. The gap is no wider than a blank, so figure and unit could be taken for one
    // text; 120 must still end at 298 and start at 280.
    const rows = [at(286, 714, '12'), at(304, 714, 'Stk'), at(304, 700, 'm'), at(292, 686, '1'), at(304, 686, 'Stk')];
    const borders = '200 680 m 200 730 l 301 680 m 301 730 l S';
    const document = await pageWith(`${borders} BT /F1 12 Tf ${at(286, 700, '85')} ${rows.join(' ')} ET`);
    await replaceLineText(document, 0, line('85', 286, 700), '120');
    expect((await wordsOf(document))[0]).toBe('120 280,700');
  });

  test('goes on up to the margin of its page before it wraps', async () => {
    const text = 'Bitte zahlen Sie den ganzen Betrag bis Ende Mai auf unser Konto bei der Bank.';
    const document = await pageWith(`BT /F1 10 Tf ${at(60, 700, text)} ${at(60, 600, 'Rest')} ET`);
    // The text grows from 77 to 90 characters of 5 points, so its end moves from 445 to 510.
    // Nothing stands to its right, and it has to stay on one line.
    await replaceLineText(document, 0, line(text, 60, 700, 5 * text.length, 10), `${text} Danke schön!`);
    expect(await linesOf(document)).toEqual([`${text} Danke schön!`, 'Rest']);
  });

  test('is set closer before it would cross a border', async () => {
    // Ortsteil would end at 100 + 48 = 148 at its normal width, 3 points beyond the border.
    const document = await pageWith('145 690 m 145 720 l S BT /F1 12 Tf 100 700 Td (Ort) Tj ET');
    await replaceLineText(document, 0, line('Ort', 100, 700), 'Ortsteil');
    expect((await drawnWords(document))[0].end).toBeLessThan(145);
  });

  test('keeps the page number behind its dots in place', async () => {
    const text = 'Anfang ............ 12';
    const document = await pageWith(`BT /F1 12 Tf 0 700 Td (${text}) Tj ET`);
    await replaceLineText(document, 0, line(text, 0, 700), text.replace('Anfang', 'Einleitung'));
    // Einleitung is four letters longer than Anfang, and four of the twelve dots give way for it.
    // The dots start at 66, and the number stays at 120.
    expect(await wordsOf(document)).toEqual(['Einleitung 0,700', '........ 66,700', '12 120,700']);
  });

  test.each(['148,00', '9,5'])('a price behind its dots ends where the old one did: %s', async (price) => {
    const old = `Schnitt${'.'.repeat(20)}48,00`;
    // The text has 32 characters and ends at 80 + 192 = 272. The dots make up for the length of
    // the price: 148,00 leaves room for 19 of them and 9,5 for 22.
    const document = await pageWith(`BT /F1 12 Tf 80 700 Td (${old}) Tj ET`);
    await replaceLineText(document, 0, line(old, 80, 700), old.replace('48,00', price));
    expect((await drawnWords(document)).at(-1)?.end).toBeCloseTo(80 + 6 * old.length);
    expect(await linesOf(document)).toEqual([expect.stringMatching(`^Schnitt ?\\.{19,22} ?${price}$`)]);
  });

  test('new letters take nothing of the space between the dots', async () => {
    const dots = '.'.repeat(12);
    // The dots are spaced by 3 points, so twelve of them take 108 and the line is 42 + 108 = 150
    // wide. Eingang ends at 7 × 6 = 42, which shows that none of that spacing got between its
    // letters.
    const document = await pageWith(`BT /F1 12 Tf 0 700 Td (Anfang ) Tj 3 Tc (${dots}) Tj ET`);
    await replaceLineText(document, 0, line(`Anfang ${dots}`, 0, 700, 150), `Eingang ${dots}`);
    expect((await drawnWords(document))[0]).toMatchObject({ text: 'Eingang', end: 42 });
  });

  test('the dots grow when the words before them are deleted', async () => {
    const text = 'Anfang und Ende ............ 12';
    const document = await pageWith(`BT /F1 12 Tf 0 700 Td (${text}) Tj ET`);
    await replaceLineText(document, 0, line(text, 0, 700), text.replace(' und Ende', ''));
    // Nine characters are deleted, so the twelve dots become 21. They reach from 42 to 168, and
    // after a blank the number still stands at 174.
    expect(await wordsOf(document)).toEqual(['Anfang 0,700', `${'.'.repeat(21)} 42,700`, '12 174,700']);
  });

  test('a raised letter that stands over its neighbour moves with the line', async () => {
    // L spans 24 to 30 and the small A starts at 27, above its right half. The text of the line
    // doesn't mention A, so it has to be found by its place; it moves by 18 like L and T, or it
    // would stand over the wrong letter.
    const document = await pageWith(
      'BT /F1 12 Tf 0 700 Td (Das L) Tj 27 3 Td /F1 8 Tf (A) Tj 3 -3 Td /F1 12 Tf (T) Tj ET',
    );
    await replaceLineText(document, 0, line('Das LT', 0, 700), 'Dieses LT');
    expect(await wordsOf(document)).toEqual(['Dieses 0,700', 'L 42,700', 'A 45,703', 'T 48,700']);
  });

  test('an accent that is drawn by itself makes one letter with the one below it', async () => {
    // The octal code 250 is the two dots in this encoding. They are drawn at 6, and the zero Td
    // sets u at the same place, so the width counts the pair once: eight places of 6 points make
    // 48.
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (f) Tj 6 0 Td (\\250) Tj 0 0 Td (ur dich) Tj ET', {
      Encoding: 'WinAnsiEncoding',
    });
    const anchor = line('f¨ur dich', 0, 700, 48);
    expect(runsText(shownRuns(document, [anchor]))).toBe('für dich');
    await typeOver(document, [anchor], 'dich', 'uns');
    expect(await wordsOf(document)).toEqual(['f¨ 0,700', 'ur 6,700', 'uns 24,700']);
    // The line may also be given and typed in the spelling of the page, with the dots as a
    // character of their own before u. The dots must then still be left where they are.
    await replaceLineText(document, 0, line('f¨ur uns', 0, 700, 42), 'f¨ur alle');
    expect(await wordsOf(document)).toEqual(['f¨ 0,700', 'ur 6,700', 'alle 24,700']);
  });

  test('a letter that is drawn in two parts isn’t taken for either, in a font that names no letters', async () => {
    // The dots have code 7f and stand half a point lower than the u that shares their place. With
    // letters of 7.2 points, open, the gap of 6 and f end at 42, where both are drawn.
    const shown = '[<6f70656e> -500 <66>] TJ 42 -0.5 Td <7f> Tj 0 0.5 Td [<7572> -500 <756e73>] TJ';
    const document = await pageWith(`BT /F1 12 Tf 50 700 Td ${shown} ET`);
    // Code 9 isn't shown on the page. It takes the narrow width that drawnFont gives to the
    // smallest code, so the letters of the text keep their 7.2 points.
    drawnFont(document, [9, ...Array.from('openfurs\x7f', (letter) => letter.charCodeAt(0))]);
    const anchor = line('open f¨ur uns', 50, 700, 84);
    expect(runsText(shownRuns(document, [anchor]))).toBe('open für uns');
    await typeOver(document, [anchor], 'uns', 'nur fünf');
    // The new word needs a ü again, and neither u nor the dots alone may pass for it. Another
    // program has to read the letter as one.
    const { stdout } = await runJudge('pdftotext', ['a.pdf', '-'], { 'a.pdf': await savePdf(document) });
    expect(stdout).toContain('ünf');
  });

  const old = line('Alt', 0, 700);
  // An anchor must match text that the page really draws at that place: a wrong height or a longer
  // wording is refused. So is a new text without enough room, such as Altbauwohnung with 78 points
  // where the neighbour starts after 40.
  test.each([
    ['the text layer of a scan', '3 Tr (Alt) Tj', old, 'x', /Textebene eines Scans/],
    ['text without opacity', '/Clear gs (Alt) Tj', old, 'x', /unsichtbare/],
    ['text that is not in the page itself', '(Alt) Tj', line('Alt', 0, 500), 'x', /eingebetteten Objekt/],
    ['text of which only a part is found', '(Alt) Tj', line('Altbau', 0, 700), 'x', /nicht sicher zuordnen/],
    ['Hebrew', '(Alt) Tj', line('שלם', 0, 700), 'x', /von rechts nach links/],
    ['a letter that no font has', '(Alt) Tj', old, '語', /„語“/],
    ['text that would run into its neighbour', '(Alt) Tj 40 0 Td (Ort) Tj', old, 'Altbauwohnung', /passt hier nicht/],
    ['text that would touch an amount half a line below', '(Alt) Tj 40 -8 Td (5,00) Tj', old, 'Altbauwohnung', /passt/],
    ['the program’s watermark', '/Artifact <</PARVELA /Watermark>> BDC (Alt) Tj EMC', old, 'x', /Wasserzeichen/],
  ])('refuses %s and writes nothing', async (_, shown, anchor, text, message) => {
    const document = await pageWith(`BT /F1 12 Tf 0 700 Td ${shown} ET`);
    // The words are read before the attempt, because a refusal that comes halfway through must not
    // leave a changed page behind.
    const before = await wordsOf(document);
    await expect(replaceLineText(document, 0, anchor, text)).rejects.toThrow(message);
    expect(await wordsOf(document)).toEqual(before);
  });
});

test('a text that fills its cell is set smaller before it is refused', async () => {
  // The neighbour leaves 50 points for a word that needs 78 at full size. With only 40 points the
  // same word is refused above, so there is a limit to how far text is made smaller.
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (Alt) Tj 50 0 Td (Ort) Tj -50 -16 Td (Neubau) Tj ET');
  await replaceLineText(document, 0, line('Alt', 80, 700), 'Altbauwohnung');
  const words = await drawnWords(document);
  const typed = words.find(({ text }) => text === 'Altbauwohnung');
  // The word has to be found as a single piece, start at the old place and end before Ort, so
  // wrapping it would fail too.
  expect([typed?.x, typed && typed.end < 130]).toEqual([80, true]);
  expect(await wordsOf(document)).toContain('Ort 130,700');
});

describe('the other words keep their look', () => {
  test('font and colour stay with each word, and a typed word takes those of the one it replaces', async () => {
    const document = await pageWith(
      'BT /F1 12 Tf 0 700 Td (Ein ) Tj 1 0 0 rg /F2 12 Tf (roter) Tj 0 g /F1 12 Tf ( Hut da) Tj ET',
    );
    const anchor = line('Ein roter Hut da', 0, 700);
    await typeOver(document, [anchor], 'roter', 'grüner');
    // The fill is compared as the operator that set it. Hut follows the red word and must be black
    // again, although the colour is switched back in the part of the content that the edit
    // touches.
    const looks = (await drawnWords(document)).map(({ text, font, fill }) => `${text} ${font} ${fill}`);
    expect(looks).toEqual(['Ein Some 0 g', 'grüner Some-Bold 1 0 0 rg', 'Hut Some 0 g', 'da Some 0 g']);
  });

  test('a subset without a map gives the letters that the page shows; only a word with others leaves it', async () => {
    // The six capitals and the plus sign mark a subset, and no ToUnicode map is given. The letters
    // that are sure to be in it are those on the page: e, i, n, u, K, a, r and t. That is enough
    // for Kante, but Größe lacks G, ö and ß and changes its font as a whole.
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (eine neue Karte) Tj ET', { BaseFont: 'ABCDEF+Some' });
    await replaceLineText(document, 0, line('eine neue Karte', 0, 700), 'Kante neue Größe');
    const fonts = (await drawnWords(document)).map(({ font }) => font?.replace(/-.*/, ''));
    expect(fonts).toEqual(['ABCDEF+Some', 'ABCDEF+Some', 'LiberationMono']);
  });

  test('what is typed behind a word in another font, which had to be taken, is in the text’s own font and size again', async () => {
    const descriptor = { FontDescriptor: { Type: 'FontDescriptor', FontName: 'ABCDEF+Some', Flags: 32, XHeight: 380 } };
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (eine neue Karte) Tj ET', {
      BaseFont: 'ABCDEF+Some',
      ...descriptor,
    });
    await replaceLineText(document, 0, line('eine neue Karte', 0, 700), 'eine neue Größe');
    // The word from the other font isn't 6 points a letter, so the end of the changed line is read
    // from the page instead of being worked out.
    const [{ end }] = (await drawnWords(document)).slice(-1);
    const changed = line('eine neue Größe', 0, 700, end);
    // A single run without a size or a style means that the replaced font isn't mistaken for
    // formatting. Otherwise the next edit would carry it on to what is typed behind it.
    expect(shownRuns(document, [changed])).toEqual([{ text: 'eine neue Größe' }]);
    await replaceLineText(document, 0, changed, 'eine neue Größe neun');
    const words = await drawnWords(document);
    expect(words.map(({ font }) => font?.replace(/-.*/, ''))).toEqual([
      'ABCDEF+Some',
      'ABCDEF+Some',
      'LiberationMono',
      'ABCDEF+Some',
    ]);
    // Four letters of 6 points show that neun is back at size 12, even if the word before it was
    // set in an adjusted size.
    expect(words[3].end - words[3].x).toBeCloseTo(24);
  });

  test.each([
    ['with a map of characters', true, 'Beträge:1.879'],
    ['whose names are codes', false, 'Betrag:1.879'],
  ])('new figures belong to the words of a font whose glyphs the file draws, %s', async (_, isMapped, typed) => {
    const letters = [...new Set('Betrag:1.234')];
    // With a map the codes count up from 1 in the order in which the letters first appear. Without
    // one, a code is the character's own number, which is the only hint at its meaning.
    const codeOf = (letter: string) => (isMapped ? letters.indexOf(letter) + 1 : letter.charCodeAt(0));
    const codes = letters.map(codeOf);
    const hex = Array.from('Betrag:1.234', (letter) => codeOf(letter).toString(16).padStart(2, '0')).join('');
    const document = await pageWith(`BT /F1 12 Tf 50 700 Td <${hex}> Tj ET`);
    // The map goes into the dictionary that drawnFont put on the page, so it has to be written
    // after that call and before the edit.
    const drawn = drawnFont(document, codes);
    const texts = new Map(letters.map((letter) => [codeOf(letter), letter]));
    if (isMapped) drawn.set(PDFName.of('ToUnicode'), writeToUnicode(document, texts, 2));
    await replaceLineText(document, 0, line('Betrag:1.234', 50, 700, 12 * 7.2), typed);
    const read = await runJudge('pdftotext', ['a.pdf', '-'], { 'a.pdf': await savePdf(document) });
    // The figures 8, 7 and 9 aren't in the font and come from another. A gap at the change of font
    // would make pdftotext put a blank into the word.
    expect(read.stdout.trim()).toBe(typed);
  });

  test('beside glyphs that the file draws larger than their size, new letters are as large', async () => {
    // A width of 110 at a scale of 0.01 is 1.1 times the size, so a letter takes 6.6 points at
    // size 6 and the 15 characters take 99. The named size alone says too little about how large
    // this text looks.
    const font = { Subtype: 'Type3', FontMatrix: [0.01, 0, 0, 0.01, 0, 0], CharProcs: {}, Encoding: 'WinAnsiEncoding' };
    const document = await pageWith('BT /F1 6 Tf 0 700 Td (eine neue Karte) Tj ET', {
      ...font,
      Widths: Array(256).fill(110),
    });
    await replaceLineText(document, 0, line('eine neue Karte', 0, 700, 99, 6), 'eine neue Größe');
    const { x, end } = (await drawnWords(document)).find(({ text }) => text === 'Größe')!;
    // Letters set at a plain size 6 in a face with widths of 0.6 would advance by 3.6 points. An
    // average above 5 shows that the new ones follow the real size of their neighbours.
    expect((end - x) / 5).toBeGreaterThan(5);
  });

  test.each([
    ['the program’s own', 'Manrope-SemiBold', 'Manrope-SemiBold'],
    ['one of an office program', 'Calibri-Bold', 'Carlito-Bold'],
    ['one of an office program with serifs', 'Cambria', 'Caladea-Regular'],
  ])('letters that a subset lacks come from the same typeface or its free twin: %s', async (_, name, expected) => {
    // Burg shares no letter with Die Miete, so the whole word has to come from another font, while
    // Die stays in the subset. A number at the end of a font name is cut off before comparing.
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Die Miete) Tj ET', { BaseFont: `ABCDEF+${name}` });
    await replaceLineText(document, 0, line('Die Miete', 0, 700), 'Die Burg');
    const fonts = (await drawnWords(document)).map(({ text, font }) => `${text} ${font?.replace(/-\d+$/, '')}`);
    expect(fonts).toEqual([`Die ABCDEF+${name}`, `Burg ${expected}`]);
  });

  test('letters that a heading of the program lacks are as dark as the others, whatever else the page shows', async () => {
    const made = await createPdf();
    const page = made.addPage();
    page.drawText('Leistung', { x: 0, y: 700, size: 12, font: await embedAppFont(made, 'semibold') });
    // This line holds all the letters of the new heading, but in the regular weight. It tempts the
    // edit to borrow them from the page, which would make the heading lighter.
    page.drawText('Arbeit', { x: 0, y: 600, size: 12, font: await embedAppFont(made) });
    const document = await loadPdf(await savePdf(made));
    await replaceLineText(document, 0, line('Leistung', 0, 700, 51), 'Arbeit');
    // Newly embedded fonts are written into the document by flush, and their names can be read
    // from the page's runs after that.
    await document.flush();
    const heading = pageGlyphs(readPageRuns(document, document.getPage(0))).filter(({ matrix }) => matrix[5] === 700);
    const weights = heading.map(({ text, run }) => `${text} ${run.info?.baseFont.split('-')[1]}`);
    expect(weights).toEqual(Array.from('Arbeit', (letter) => `${letter} SemiBold`));
  });

  test('a word keeps the letters that its font has when a few are missing, and its figures stay in their columns', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Miete 120) Tj ET', { BaseFont: 'ABCDEF+Cambria' });
    await replaceLineText(document, 0, line('Miete 120', 0, 700), 'Mieten 129');
    await document.flush();
    const glyphs = pageGlyphs(readPageRuns(document, document.getPage(0)));
    const foreign = glyphs.filter(({ run }) => !run.info?.baseFont.startsWith('ABCDEF')).map(({ text }) => text);
    // A word that lacks a letter or two keeps the rest of its own: n and 9 are borrowed, while
    // Miete and 12 remain in the subset.
    expect(foreign).toEqual(['n', '9']);
    // The borrowed 9 may be narrower or wider than the page's figures, so the middles are
    // compared, not the left edges. Equal distances mean that it sits in the middle of its column.
    const [one, two, nine] = glyphs.slice(-3).map(({ matrix, width }) => matrix[4] + width / 2);
    expect(nine - two).toBeCloseTo(two - one);
  });

  test.each([
    ['usual', 90, ['k']],
    ['light', 40, ['B', 'a', 'l', 'k']],
  ])('letters of the program stand among those of a %s font only where they are as dark', async (_, stem, expected) => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Ein Ball) Tj ET');
    const { context } = document;
    // The letter l is a plain upright bar whose thickness is the stem under test, 90 or 40
    // thousandths of the size. As the one glyph with a drawing, it is what the darkness of the
    // font can be judged by.
    const l = context.register(context.stream(`600 0 0 0 600 700 d1 250 0 ${stem} 700 re f`));
    const font = document
      .getPage(0)
      .node.Resources()!
      .lookup(PDFName.of('Font'), PDFDict)
      .lookup(PDFName.of('F1'), PDFDict);
    // Odd codes are wider than even ones, so the font doesn't count as one with a fixed width.
    const drawn = {
      Subtype: 'Type3',
      FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
      CharProcs: { l },
      Widths: Array.from({ length: 256 }, (_, code) => (code % 2 ? 600 : 560)),
    };
    for (const [key, value] of context.obj({ ...drawn, Encoding: 'WinAnsiEncoding', FirstChar: 0 }).entries())
      font.set(key, value);
    await replaceLineText(document, 0, line('Ein Ball', 0, 700, 57.6), 'Ein Balk');
    await document.flush();
    const glyphs = pageGlyphs(readPageRuns(document, document.getPage(0)));
    // The font lacks k. Beside a stem of 90 the borrowed k stands alone among the page's letters;
    // beside 40 it would stick out, so the whole word is set in the other font.
    expect(glyphs.filter(({ run }) => !run.info?.drawnByFile).map(({ text }) => text)).toEqual(expected);
  });

  // A shared name such as Some says that two subsets come from one typeface, so P, r and s may be
  // borrowed from the other page. A name such as F1 can belong to different fonts in different
  // files and proves nothing, so the program's own fonts are used.
  test.each([
    ['come from other pages in the same typeface', 'Some', ['Preis GHIJKL+Some', 'Miete Some-Bold']],
    ['come from no page whose fonts only have numbers', 'F1', ['Preis LiberationMono', 'Miete LiberationMono-Bold']],
  ])('letters and styles that the page lacks %s', async (_, name, expected) => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Die Miete) Tj ET', { BaseFont: `ABCDEF+${name}` });
    const content = 'BT /F1 12 Tf 0 700 Td (Der Preis) Tj /F2 12 Tf 0 -99 Td (Miete) Tj ET';
    const other = await pageWith(content, { BaseFont: `GHIJKL+${name}` });
    // The second page has to be part of the document before the edit, which looks for letters in
    // the fonts it finds there.
    document.addPage((await document.copyPages(other, [0]))[0]);
    await replaceParagraphText(document, 0, [line('Die Miete', 0, 700)], 'Preis Miete', {}, {}, [
      { text: 'Preis ' },
      { text: 'Miete', bold: true },
    ]);
    const fonts = (await drawnWords(document)).map(({ text, font }) => `${text} ${font?.replace(/-\d+$/, '')}`);
    expect(fonts).toEqual(expected);
  });

  // The numbers in these names are design sizes, so 10, 12 and 17 are the same face drawn for
  // other sizes. CMCSC10 is a face of small capitals, whose lower-case letters would look wrong in
  // running text, so nothing may come from it.
  test.each([
    ['LMRoman10-Regular', 'LMRoman12-Regular', ['GHIJKL+LMRoman12-Regular']],
    ['CMR10', 'CMR17', ['GHIJKL+CMR17']],
    ['CMR10', 'CMCSC10', []],
  ])(
    'TeX draws a font for each size, and %s may take missing letters from others: %s',
    async (own, other, expected) => {
      const document = await pageWith('BT /F1 12 Tf 0 700 Td (Die Miete) Tj ET', { BaseFont: `ABCDEF+${own}` });
      const sister = await pageWith('BT /F1 12 Tf 0 700 Td (Der Preis) Tj ET', { BaseFont: `GHIJKL+${other}` });
      document.addPage((await document.copyPages(sister, [0]))[0]);
      // Die is there already, but Preise needs P, r and s, which are shown on the second page.
      await replaceLineText(document, 0, line('Die Miete', 0, 700), 'Die Preise');
      const fonts = new Set((await drawnWords(document)).map(({ font }) => font));
      expect([...fonts].filter((font) => font?.startsWith('GHIJKL'))).toEqual(expected);
    },
  );

  // The subset has a but no ä. Drawing the dots onto its own a keeps the word in one font, and the
  // second edit must recognise that pair as one letter, or n would be added to a word that no
  // longer matches its line.
  test('an accent that the subset lacks goes onto its own letter, and later letters stay in the font', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (eine neue Ware) Tj ET', { BaseFont: 'ABCDEF+Some' });
    await replaceLineText(document, 0, line('eine neue Ware', 0, 700), 'eine neue Wäre');
    await replaceLineText(document, 0, line('eine neue Wäre', 0, 700), 'eine neue Wären');
    expect(await wordsOf(document)).toEqual(['eine 0,700', 'neue 30,700', 'Wären 60,700']);
    const used = (await drawnWords(document)).map(({ font }) => font);
    expect(new Set(used)).toEqual(new Set(['ABCDEF+Some']));
    // The separate dots must not be read as a character of their own or as another line.
    const { stdout } = await runJudge('pdftotext', ['a.pdf', '-'], { 'a.pdf': await savePdf(document) });
    expect(stdout.trim()).toBe('eine neue Wären');
  });

  test.each(['Öfen', '☑ Ofen'])(
    'other programs read "%s" as a part of its line, however wide its letters are',
    async (text) => {
      // Letters of 0.8 times the size take 9.6 points, so the eight characters of the old line
      // make 76.8, given as 77. A borrowed letter is likely to be narrower, and the room left
      // beside it could look like a gap between columns.
      const fonts = { BaseFont: 'ABCDEF+Some', Widths: Array(256).fill(800) };
      const document = await pageWith('BT /F1 12 Tf 0 700 Td (mit Ofen) Tj 0 -14 Td (und Bad) Tj ET', fonts);
      await replaceLineText(document, 0, line('mit Ofen', 0, 700, 77), `mit ${text}`);
      const { stdout } = await runJudge('pdftotext', ['a.pdf', '-'], { 'a.pdf': await savePdf(document) });
      expect(stdout.trim()).toBe(`mit ${text}\nund Bad`);
    },
  );

  // Some-Bold is on the page as the second font. It belongs to the text whose font is named Some,
  // but not to Other or Calibri, which must not take it merely because it is bold and at hand.
  test.each([
    ['the page’s bold font', 'Some', 'Some-Bold'],
    ['the program’s where the page has none', 'Other', 'Helvetica-Bold'],
    ['the free twin of an office program’s', 'Calibri', 'Carlito-Bold'],
  ])('a word made bold takes %s', async (_, BaseFont, expected) => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (so ok) Tj /F2 12 Tf 0 -99 Td (K) Tj ET', { BaseFont });
    await replaceParagraphText(document, 0, [line('so ok', 0, 700)], 'so ok', {}, {}, [
      { text: 'so ' },
      { text: 'ok', bold: true },
    ]);
    // The K in the second font is a third word on the page and is left out.
    const fonts = (await drawnWords(document)).slice(0, 2).map(({ font }) => font?.replace(/-\d+$/, ''));
    expect(fonts).toEqual([BaseFont, expected]);
  });

  test('a word made bold in a typewriter face with serifs keeps them', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (so ok) Tj ET', { BaseFont: 'Type' });
    const { context } = document;
    // The path counts from the working directory, so the test has to run from the root of the
    // project. The font file gives the text visible serifs, while Flags 1 marks a fixed width; the
    // two together have to lead to Courier rather than to a face without serifs.
    const file = context.stream(readFileSync('node_modules/pdfjs-dist/standard_fonts/FoxitSerif.pfb'));
    const descriptor = context.obj({ Flags: 1, FontFile3: context.register(file) });
    const fonts = document.getPage(0).node.Resources()!.lookup(PDFName.of('Font'), PDFDict);
    fonts.lookup(PDFName.of('F1'), PDFDict).set(PDFName.of('FontDescriptor'), descriptor);
    await replaceParagraphText(document, 0, [line('so ok', 0, 700)], 'so ok', {}, {}, [
      { text: 'so ' },
      { text: 'ok', bold: true },
    ]);
    expect((await drawnWords(document)).map(({ font }) => font)).toEqual(['Type', 'Courier-Bold']);
  });

  test('a size that the editor only rounded is no change', async () => {
    const document = await pageWith('BT /F1 10.8 Tf 80 700 Td (Text) Tj ET');
    await replaceParagraphText(document, 0, [line('Text', 80, 700, 21.6, 10.8)], 'Textil', {}, {}, [
      { text: 'Textil', size: 11 },
    ]);
    // At 10.8 a letter is 5.4 points wide and the word ends at 112.4. Had the rounded 11 been
    // taken as a wish, it would end at 113.
    expect((await drawnWords(document))[0].end).toBeCloseTo(80 + 6 * 5.4);
  });

  test('an underline and a link go where their word goes', async () => {
    // Link spans 24 to 48, and so do the blue bar below it and the link's area. Five more
    // characters before it move all three by 30 points, to 54 and 78.
    const document = await pageWith('0 0 1 rg 24 698 24 .5 re f BT /F1 12 Tf 0 700 Td (Zum Link hin) Tj ET');
    const link = document.context.obj({ Subtype: 'Link', Rect: [24, 697, 48, 710] });
    document.getPage(0).node.addAnnot(document.context.register(link));
    await typeOver(document, [line('Zum Link hin', 0, 700)], 'Zum', 'Hier zum');
    expect(contentOf(document)).toContain('0 0 1 rg 54 698 m 78 698 l 78 698.5 l 54 698.5 l h f');
    expect(String(link.get(PDFName.of('Rect')))).toBe('[ 54 697 78 710 ]');
  });

  test('a line that TeX draws under the deepest letter goes with its words', async () => {
    // The bar lies 4.7 points below the baseline, further down than in the test before, and still
    // has to be recognised as an underline.
    const document = await pageWith('24 695.3 24 .4 re f BT /F1 12 Tf 0 700 Td (Zum Berg hin) Tj ET');
    await typeOver(document, [line('Zum Berg hin', 0, 700)], 'Zum', 'Hier zum');
    expect(contentOf(document)).toContain('54 695.3 m 78 695.3 l');
    // An empty text deletes the line, and a bar without words above it would be left over.
    await replaceLineText(document, 0, line('Hier zum Berg hin', 0, 700), '');
    expect(contentOf(document)).not.toContain('695.3');
  });

  test('a link that shows its own address leads to the changed one, and goes with it', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (An a@alt.de schreiben) Tj ET');
    // The address on the page starts at 18 and ends at 66, like the area of the link, and the
    // target is the same address behind mailto. That match is the reason to change the target
    // along with the text.
    const A = { S: 'URI', URI: PDFString.of('mailto:a@alt.de') };
    const link = document.context.obj({ Subtype: 'Link', Rect: [18, 697, 66, 710], A });
    document.getPage(0).node.addAnnot(document.context.register(link));
    await typeOver(document, [line('An a@alt.de schreiben', 0, 700)], 'a@alt.de', 'bo@neu.de');
    expect(String(link.get(PDFName.of('A')))).toContain('(mailto:bo@neu.de)');
    // With its words gone the link has nothing to cover, so it is taken off the page instead of
    // keeping an empty area that still reacts.
    await typeOver(document, [line('An bo@neu.de schreiben', 0, 700)], 'bo@neu.de ', '');
    expect(document.getPage(0).node.Annots()?.size()).toBe(0);
  });

  // Gives eight numbers for a marked stretch, the upper two corners first and then the lower two,
  // each pair from left to right. The area reaches from 3 points below the baseline to 10 above
  // it.
  const marked = (...quads: [x1: number, x2: number, y: number][]) =>
    quads.flatMap(([x1, x2, y]) => [x1, y + 10, x2, y + 10, x1, y - 3, x2, y - 3]);
  test('a highlight over two lines stays whole when its words come together on one', async () => {
    const { content, lines } = block(['aaaa aaaa aaaa bb', 'cc dddd'], 200);
    const document = await pageWith(content);
    // The mark covers bb, which starts at 80 + 15 × 6 = 170, and cc at the start of the second
    // line at 80.
    const QuadPoints = marked([170, 182, 700], [80, 92, 686]);
    const mark = document.context.obj({ Subtype: 'Highlight', Rect: [80, 683, 182, 710], QuadPoints });
    document.getPage(0).node.addAnnot(document.context.register(mark));
    await typeOver(document, lines, 'aaaa ', '');
    expect(await linesOf(document)).toEqual(['aaaa aaaa bb cc dddd']);
    // Eight numbers are one area: the two parts have become neighbours on one line and are joined,
    // together with the blank between them.
    expect(readNumberArray(mark.get(PDFName.of('QuadPoints')))).toHaveLength(8);
  });

  // The mark reaches from 30 to 72, over Abel, B and the blank behind it. Text typed before it
  // moves it, by 14 × 6 = 84 in the first case; a longer word in it stretches it to 96; and in Dr.
  // Abel the typed title stays outside, so the mark starts at 54. The second area at 600 has no
  // text under it and must keep its numbers.
  test.each([
    ['Highlight', 'Herr', 'Sehr geehrter Herr', marked([114, 156, 700], [0, 30, 600])],
    ['StrikeOut', 'Abel', 'Abelmann', marked([30, 96, 700], [0, 30, 600])],
    ['Redact', 'Abel', 'Kain', marked([30, 72, 700], [0, 30, 600])],
    ['Redact', 'Abel', 'Dr. Abel', marked([54, 96, 700], [0, 30, 600])],
    ['Underline', ' da', ' ist da', marked([30, 72, 700], [0, 30, 600])],
  ])('a %s stays on its words when "%s" becomes "%s"', async (Subtype, old, typed, expected) => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Herr Abel B da) Tj ET');
    const QuadPoints = marked([30, 72, 700], [0, 30, 600]);
    const mark = document.context.obj({ Subtype, Rect: [0, 597, 72, 710], QuadPoints });
    document.getPage(0).node.addAnnot(document.context.register(mark));
    await typeOver(document, [line('Herr Abel B da', 0, 700)], old, typed);
    expect(readNumberArray(mark.get(PDFName.of('QuadPoints')))).toEqual(expected);
  });
});

describe('the text stays what it is to other programs', () => {
  // Builds a page with one tagged paragraph. ActualText repeats the word for other programs, so it
  // would go on saying Alt if an edit changed nothing but the letters. The given operators run
  // inside q and Q, before the text.
  async function tagged(before: string) {
    const document = await pageWith(
      `q ${before} /P <</MCID 0 /ActualText (Alt)>> BDC BT /F1 12 Tf 9 700 Td (Alt) Tj ET EMC Q`,
    );
    const { context, catalog } = document;
    const page = document.getPage(0);
    // The root and its element point at each other, so the number of the root is reserved first
    // and its content assigned once the element exists.
    const root = context.nextRef();
    const element = context.register(context.obj({ Type: 'StructElem', S: 'P', P: root, Pg: page.ref, K: 0 }));
    // The page's StructParents of 0 leads to this entry, and the place in its list is the MCID of
    // the text. A new MCID on the page needs another place in that list.
    context.assign(root, context.obj({ Type: 'StructTreeRoot', K: element, ParentTree: { Nums: [0, [element]] } }));
    catalog.set(PDFName.of('StructTreeRoot'), root);
    catalog.set(PDFName.of('MarkInfo'), context.obj({ Marked: true }));
    page.node.set(PDFName.of('StructParents'), context.obj(0));
    return document;
  }

  // The clip ends at 30. Neubau runs from 9 to 45 and would lose its end there, so it has to be
  // drawn behind the closing Q, where the clip no longer holds. It then needs a tag of its own,
  // with MCID 1.
  test.each([
    ['in its place', '', false],
    ['on top, where its clip would cut it off', '0 690 30 30 re W n', true],
  ])('it keeps its tag %s', async (_, clip, isOnTop) => {
    const document = await tagged(clip);
    await replaceLineText(document, 0, line('Alt', 9, 700), 'Neubau');
    expect(/EMC Q\s+\/P <<\/MCID 1>> BDC/.test(contentOf(document))).toBe(isOnTop);
    const { stdout } = await runJudge('pdfinfo', ['-struct-text', 'a.pdf'], { 'a.pdf': await savePdf(document) });
    // pdfinfo prints the text that it reaches through the tags, so this fails if the new text lost
    // its tag or if the old ActualText is still there.
    expect(stdout).toContain('Neubau');
    expect(stdout).not.toContain('Alt');
  });

  // PDF/A demands that fonts are embedded, even for letters that a standard font could show. Ł and
  // ź are missing from the usual encoding of the standard fonts, so that text needs an embedded
  // font in an ordinary file as well.
  test.each([
    ['a file that claims PDF/A', '<x pdfaid:part="2"/>', 'Größe'],
    ['letters that no standard font has', '', 'Łódź'],
  ])('the font is embedded, in the style of the text, for %s', async (_, xmp, text) => {
    // CMBX10 is a bold face with serifs, which is why a bold serif font is expected in its place.
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Alt) Tj ET', { BaseFont: 'ABCDEF+CMBX10' });
    replaceXmp(document, xmp);
    await replaceLineText(document, 0, line('Alt', 0, 700), text);
    const { stdout } = await runJudge('pdffonts', ['a.pdf'], { 'a.pdf': await savePdf(document) });
    expect(stdout).toMatch(/LiberationSerif-Bold.* yes /);
    expect(stdout).not.toContain('Times');
  });
});
