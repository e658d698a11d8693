/*
 * Checks how text typed over lines that already stand on a PDF page is set again: where it wraps,
 * which breaks and edges survive, what moves out of its way and when the edit is refused. Most
 * tests build a page from a raw content stream together with records of its lines, edit it through
 * typeOver or one of the replace functions, and then read the page back as lines, words with
 * positions or plain content. The expected numbers follow from letters of size 12 that are 6 wide
 * unless a test gives its own Widths, from baselines mostly 14 apart, and from y growing upwards.
 * A refusal shows as a rejected promise whose German message says that the text does not fit here.
 */
import type { PDFDocument } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { runsText } from '../rich-text/rich-runs.ts';
import { replaceLineText, replaceParagraphText } from './edit-engine.ts';
import { jointOfWords } from './reading/line-joints.ts';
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

// A "division" loses its hyphen when the parts meet, "tight" joins them with nothing lost or
// added, and "blank" puts a space between them. The last argument below is text to compare with:
// "type-stable" occurs in it with its hyphen, so that one stays, while "typewriter" occurs as one
// word, so the hyphen of "type-" and "writer" goes. That "re-enter" and "Haupt-Eingang" occur must
// not keep the hyphens of "require" and "Hauptstadt".
test.each([
  ['ada@muster-', 'verwaltung.de', 'tight'],
  ['com-', 'pile', 'division'],
  ['mathemat\u00ad', 'ics', 'division'],
  ['VERTRAGS-', 'BEDINGUNGEN', 'division'],
  ['Nord-', 'Süd', 'tight'],
  ['EU-', 'weit', 'tight'],
  ['type-', 'stable', 'tight'],
  ['Type-', 'specialized', 'tight'],
  ['type-', 'writer', 'division'],
  ['re-', 'quire', 'division'],
  ['Haupt-', 'stadt', 'division'],
  ['Ein-', 'und', 'blank'],
  ['https://example.org/', 'seite', 'tight'],
  ['https://www.example.', 'org/seite', 'tight'],
  ['www.example.org', 'finden', 'blank'],
  ['電磁', '振動', 'tight'],
  ['-', 'und', 'blank'],
])('“%s” and “%s” on the next line meet as %s', (before, after, joint) => {
  expect(jointOfWords(before, after, 're-enter a type-stable loop, typewriter, Haupt-Eingang')).toBe(joint);
});

// Each row gives the lines on the page, the piece replaced with its successor, and the lines
// expected afterwards. In the second row the widest line has 18 letters; "wir haben nun die" takes
// 17, so "Ver-" moves down and becomes "Verträge", and "und" no longer fits behind "gelesen"
// because that line would need 20. The later rows are the opposite case: addresses, program lines,
// amounts and numbered lines keep their breaks, even where the changed line becomes much longer
// than its neighbours.
test.each([
  [
    'a division stays while it is at the end',
    ['wir haben die Ver-', 'träge gelesen und', 'gut'],
    ['haben', 'sahen'],
    ['wir sahen die Ver-', 'träge gelesen und', 'gut'],
  ],
  [
    'a division joins when it moves into the line',
    ['wir haben die Ver-', 'träge gelesen und', 'gut'],
    ['haben', 'haben nun'],
    ['wir haben nun die', 'Verträge gelesen', 'und gut'],
  ],
  [
    'so does one with a soft hyphen',
    ['wir haben die Ver\u00ad', 'träge gelesen und', 'gut'],
    ['haben', 'haben nun'],
    ['wir haben nun die', 'Verträge gelesen', 'und gut'],
  ],
  [
    'an amount stays with its unit',
    ['es kostet 64 % im Jahr', 'und nicht mehr'],
    ['kostet', 'kostet jetzt wohl'],
    ['es kostet jetzt wohl', '64 % im Jahr und nicht', 'mehr'],
  ],
  [
    'hyphens that belong to their words stay',
    ['an der Achse Nord-', 'Süd liegt der Ein-', 'und Ausgang'],
    ['an der', 'genau an der'],
    ['genau an der Achse', 'Nord-Süd liegt der', 'Ein- und Ausgang'],
  ],
  [
    'a short ragged line grows a little before it breaks',
    ['Kennwort zum Test', 'der Datei: asdfghjkl'],
    ['Test', 'Tester'],
    ['Kennwort zum Tester', 'der Datei: asdfghjkl'],
  ],
  [
    'a word is not cut where there is room beside it',
    ['abc', 'def'],
    ['abc', 'Zuständigkeit'],
    ['Zuständigkeit', 'def'],
  ],
  [
    'an address keeps its lines when one gets shorter',
    ['Erika Mustermann', 'Heidestraße 17', '51147 Köln'],
    ['Heidestraße', 'Weg'],
    ['Erika Mustermann', 'Weg 17', '51147 Köln'],
  ],
  [
    'and when one gets longer',
    ['Erika Mustermann', 'Ringweg 17', '51147 Köln'],
    ['Ringweg', 'Konrad-Adenauer-Ufer'],
    ['Erika Mustermann', 'Konrad-Adenauer-Ufer 17', '51147 Köln'],
  ],
  [
    'the lines of a program stay apart',
    ['# Write', 'set out [open a.png w]', 'gd write $image $out', 'close $out', 'gd destroy $image'],
    ['out', 'out now'],
    ['# Write', 'set out now [open a.png w]', 'gd write $image $out', 'close $out', 'gd destroy $image'],
  ],
  [
    'so do lines that all begin alike',
    ['set size = 4K', 'set size = 8K', 'set size = 9K'],
    ['4K', '4096K'],
    ['set size = 4096K', 'set size = 8K', 'set size = 9K'],
  ],
  [
    'and lines with their amounts',
    ['Rechnung vom 4. Mai 2027', 'Tor gebaut: 640,00', 'zuzüglich Steuer: 121,60'],
    ['4. Mai', '27. September'],
    ['Rechnung vom 27. September 2027', 'Tor gebaut: 640,00', 'zuzüglich Steuer: 121,60'],
  ],
  [
    'and numbered ones',
    ['9 let all be one', '10 let it be two', '11 let it be six'],
    ['one', 'one or none'],
    ['9 let all be one or none', '10 let it be two', '11 let it be six'],
  ],
])('%s', async (_, texts, [old, typed], expected) => {
  const { content, lines } = block(texts);
  const document = await pageWith(content);
  await typeOver(document, lines, old, typed);
  expect(await linesOf(document)).toEqual(expected);
});

/**
 * Lines of 19, 17, 19 and 4 letters, which stand at 700, 686, 672 and 658, so one line more would
 * come to 644. Several tests below put obstacles near that height. The short last line matters
 * too: it is the one that justified text leaves unstretched.
 */
const PROSE = ['eins zwei drei vier', 'fünf sechs und so', 'sieben acht an neun', 'zehn'];

// The typed break falls where the line ended anyway. Taken as an addition to the old line end, it
// would push "fünf" down to 672; the expected 686 is the place it had before.
test('a break typed where a full line ends makes no empty line', async () => {
  const { content, lines } = block(PROSE);
  const document = await pageWith(content);
  await typeOver(document, lines, 'vier fünf', 'vier \nfünf');
  const words = await drawnWords(document);
  expect(words.find(({ text }) => text === 'fünf')?.y).toBe(686);
});

// Line ends that come from wrapping are shown as blanks, so whoever edits the text sees one run of
// words and no breaks to keep by hand.
test('the editor shows flowing text without its line ends', async () => {
  const { content, lines } = block(PROSE);
  expect(runsText(shownRuns(await pageWith(content), lines))).toBe(PROSE.join(' '));
});

// Without a neighbour in a table the distance is copied from the other lines: "eins" and "zwei"
// are 700 - 684 = 16 apart, so the new line goes to 600 - 16 = 584. With cells beside it in the
// same row, it goes to 585, which is 15 below or 1.25 times the size.
test.each([
  ['as far from it as others of its size are apart', '', 584],
  ['at the usual distance in a table', '1 0 0 1 300 600 Tm (ja) Tj 1 0 0 1 400 600 Tm (nein) Tj', 585],
])('a line added to a single one is %s', async (_, beside, expected) => {
  const list = '1 0 0 1 80 700 Tm (eins) Tj 1 0 0 1 80 684 Tm (zwei) Tj 1 0 0 1 80 600 Tm (Klasse B) Tj';
  const document = await pageWith(`BT /F1 12 Tf ${list} ${beside} ET`);
  await typeOver(document, [line('Klasse B', 80, 600)], 'B', 'B\nBild');
  expect(await wordsOf(document)).toContain(`Bild 80,${expected}`);
});

// Three kinds of sign stand to the left of the entries: a bullet letter, the digit 1 and drawn
// dots. The digit has to stay because it may count the rows of a table.
test('a deleted entry of a list takes its bullet along, but no number of a table', async () => {
  // Draws a filled, curved shape about 4 wide and 3 high. By the limits in withBullets, the one at
  // 603 belongs to the line at 600: its right edge 66 lies within three sizes left of 80, and it
  // reaches from 603 to 606, above the baseline and below 600 + 0.7 * 12 = 608.4. The one at 583
  // lies under that baseline and belongs to none of the three lines.
  const dot = (y: number) => `64 ${y} m 66 ${y} 66 ${y + 3} 64 ${y + 3} c 62 ${y + 3} 62 ${y} 64 ${y} c f`;
  const texts =
    '1 0 0 1 60 700 Tm (\\225) Tj 1 0 0 1 80 700 Tm (Pass) Tj 1 0 0 1 60 650 Tm (1) Tj 1 0 0 1 80 650 Tm (Hut) Tj';
  // In WinAnsiEncoding the octal code 225 is the bullet, so this encoding is what lets the first
  // sign be recognised by its letter.
  const document = await pageWith(`${dot(603)} ${dot(583)} BT /F1 12 Tf ${texts} 1 0 0 1 80 600 Tm (Rad) Tj ET`, {
    Encoding: 'WinAnsiEncoding',
  });
  for (const [text, y] of [
    ['Pass', 700],
    ['Hut', 650],
    ['Rad', 600],
  ] as const)
    await replaceLineText(document, 0, line(text, 80, y), '');
  // What is left is the digit; the letter bullet went with its text. The two checks of the content
  // after it tell the dots apart by the start of their paths, since drawn shapes don't appear
  // among the words.
  expect(await wordsOf(document)).toEqual(['1 60,650']);
  expect(contentOf(document)).not.toContain('64 603 m');
  expect(contentOf(document)).toContain('64 583 m');
});

// The last line ends at 80 + 4 * 6 = 104 and must not be stretched to 200.
test('justified lines stay justified, and lines that nothing touched stay byte for byte', async () => {
  const { content, lines } = block(PROSE, 200);
  const document = await pageWith(content);
  await typeOver(document, lines, 'sechs', 'elf');
  // Later entries with the same key replace earlier ones, so for each baseline the end of its last
  // word remains.
  const ends = new Map((await drawnWords(document)).map(({ y, end }) => [Math.round(y), Math.round(end)]));
  expect([...ends.values()]).toEqual([200, 200, 200, 104]);
  // An untouched line must still be one string in one Tj. Writing it again, even with the same
  // look, could split it or change its spacing and would fail here.
  for (const index of [0, 2, 3]) expect(contentOf(document)).toContain(`(${PROSE[index]}) Tj`);
});

// The first line has 33 letters and would end at 80 + 198 = 278. To end at 267, its 6 blanks are
// each about 1.8 narrower than usual. Measured with normal blanks the line would seem too long for
// its column, and "Euro" would wrap although the new number is as wide as the old one.
test('a justified line with narrow blanks keeps its words when a number changes', async () => {
  const texts = ['Die Miete beträgt ab Mai 890 Euro', 'und ist am dritten Werktag fällig', 'auf dem Konto.'];
  const { content, lines } = block(texts, 267);
  const document = await pageWith(content);
  await typeOver(document, lines, '890', '910');
  expect(await linesOf(document)).toEqual([texts[0].replace('890', '910'), ...texts.slice(1)]);
  expect((await drawnWords(document)).find(({ text }) => text === 'Euro')?.end).toBeCloseTo(267);
});

// With a single full line there is no second one whose right edge could confirm the first. The
// hint is the margins: the text begins at 78 and ends at 522, which leaves equal room on both
// sides of a page 600 wide.
test('the one full line of a short paragraph stays as wide as the text between even margins', async () => {
  const texts = [
    'Im Haus sind Katzen immer gern gesehen, und Hunde dann, wenn sie im Garten',
    'Zwischenmahlzeiten finden.',
  ];
  // Letters of one width would be those of a typewriter.
  const Widths = Array.from({ length: 256 }, (_, code) => ({ i: 250, m: 750 })[String.fromCharCode(code)] ?? 500);
  const shown = texts.map((text, index) => `1 0 0 1 78 ${700 - 14 * index} Tm (${text}) Tj`);
  const document = await pageWith(`BT /F1 12 Tf ${shown.join(' ')} ET`, { Widths });
  const lines = texts.map((text, index) => line(text, 78, 700 - 14 * index));
  // The piece taken out is 39 wide: 3 for the "i", 18 for the two "m" and 18 for the other three.
  // The line shrinks from 444 to 405, and its 12 remaining blanks have to take about 3.25 more
  // each to end at 522 again. The long word below does not fit into the freed 39, so it cannot
  // fill the gap.
  await typeOver(document, lines, 'immer ', '');
  expect((await drawnWords(document)).find(({ text }) => text === 'Garten')?.end).toBeCloseTo(522);
});

// The last line is full as well, because the paragraph doesn't end there, so it must not be
// treated as a short closing line. The first begins at 92 instead of 80 and yet shares the right
// edge 212.
test('an indented paragraph that goes on in the next column stays justified', async () => {
  const texts = ['eins zwei drei vier', 'fünf sechs und so', 'sieben acht an neun'];
  const lines = texts.map((text, index) => {
    const x = index === 0 ? 92 : 80;
    return line(text, x, 700 - 14 * index, 212 - x);
  });
  // Each line has three blanks, so the room its letters leave is divided by 3. The first is 120
  // wide with 114 of letters and gets a word spacing of 2; the second gets (132 - 102) / 3 = 10.
  const shown = lines.map(({ text, origin, width }) => {
    return `1 0 0 1 ${origin.join(' ')} Tm ${(width - 6 * text.length) / 3} Tw (${text}) Tj`;
  });
  const document = await pageWith(`BT /F1 12 Tf ${shown.join(' ')} ET`);
  await typeOver(document, lines, 'sechs', 'sieht');
  const words = await drawnWords(document);
  const ends = [700, 686, 672].map((y) => words.filter((word) => Math.round(word.y) === y));
  expect(ends.map((row) => [row[0].x, row.at(-1)!.end].map(Math.round))).toEqual([
    [92, 212],
    [80, 212],
    [80, 212],
  ]);
});

// Three pages differ in what surrounds the paragraph: nothing, a heading with some distance above
// it, and a heading right above it. The typed text needs five lines instead of four.
test('a paragraph grows by a line only where there is room', async () => {
  const { content, lines } = block(PROSE);
  const more = 'zehn und noch viele Wörter mehr als da';
  // A line beside it that ends here keeps the text below in its place.
  const between = (above: number) =>
    pageWith(
      `${content} 400 640 1 80 re f BT /F1 12 Tf 1 0 0 1 80 642 Tm (Rest) Tj 1 0 0 1 80 ${above} Tm (Kopf) Tj ET`,
    );
  // From the heading to the text below, five lines make six steps. With the heading at 730 there
  // are 88 to share, about 14.7 a step; at 714 there are 72, just 12 a step, which is the size of
  // the letters and too close.
  const [free, raised, tight] = [await pageWith(content), await between(730), await between(714)];
  const longer = ['zehn und noch viele', 'Wörter mehr als da'];
  await typeOver(free, lines, 'zehn', more);
  expect(await linesOf(free)).toEqual([...PROSE.slice(0, 3), ...longer]);
  await typeOver(raised, lines, 'zehn', more);
  expect(await linesOf(raised)).toEqual([...PROSE.slice(0, 3), ...longer, 'Rest', 'Kopf']);
  // Sorted from the top down, and since slice(1) shifts the index by one, heights[index] is the
  // baseline above y. The headings are included, so the lines must keep their distance from these
  // too and not just from each other.
  const heights = [...new Set((await drawnWords(raised)).map(({ y }) => y))].sort((a, b) => b - a);
  const gaps = heights.slice(1).map((y, index) => heights[index] - y);
  expect(Math.min(...gaps)).toBeGreaterThan(12);
  await expect(typeOver(tight, lines, 'zehn', more)).rejects.toThrow(/passt hier nicht/);
});

// The new text is 19 * 6 = 114 wide but the next cell begins at 50, and the line below is just 14
// away, so it can neither run on nor take a second line. Asking for a line distance explicitly
// must not get round that check.
test('a distance of lines lets no single line run over its neighbour', async () => {
  const document = await pageWith('BT /F1 12 Tf 0 700 Td (Wasser) Tj 50 0 Td (62,10) Tj -50 -14 Td (Strom) Tj ET');
  const edit = typeOver(document, [line('Wasser', 0, 700)], 'Wasser', 'Wasser und Abwasser', { leading: 14 });
  await expect(edit).rejects.toThrow(/passt hier nicht/);
});

describe('a box with round corners that its text has filled', () => {
  const { content, lines } = block(PROSE);
  // The corners are curves between the straight edges: the floor is at 650 and the lower corners
  // end at 674. To grow properly, the floor and the ends of both lower curves must move together
  // while the upper part stays at 736 and 760.
  const box =
    '84 650 m 376 650 l 389 650 400 661 400 674 c 400 736 l 400 749 389 760 376 760 c 84 760 l 71 760 60 749 60 736 c 60 674 l 60 661 71 650 84 650 c S';
  const type = (document: PDFDocument) =>
    typeOver(document, lines, 'zehn', 'zehn und noch viele Wörter mehr als da, und immer noch mehr davon');

  test('grows with it, and what stands below goes down', async () => {
    const document = await pageWith(`${content} ${box} BT /F1 12 Tf 80 630 Td (Darunter) Tj ET`);
    await type(document);
    const words = await drawnWords(document);
    const below = words.find(({ text }) => text === 'Darunter')!.y;
    const last = Math.min(...words.filter(({ text }) => text !== 'Darunter').map(({ y }) => y));
    // The back reference demands that the floor is still level, and the fixed 736 that the upper
    // part has not moved. If the path doesn't match, the empty array leaves undefined, Number
    // makes it NaN, and the checks below fail instead of passing by accident.
    const [, floor, corner] = /84 (\S+) m 376 \1 l .* 400 (\S+) c 400 736 l/.exec(contentOf(document)) ?? [];
    // 674 - 650 = 24 is the height of the corner before the edit; a different value would mean
    // that the curve was stretched instead of moved.
    expect(Number(corner) - Number(floor)).toBeCloseTo(24);
    expect(650 - Number(floor)).toBeGreaterThan(13);
    // The text below sinks by just as much as the floor, so the gap between them stays as it was.
    expect(630 - below).toBeCloseTo(650 - Number(floor));
    expect(last).toBeGreaterThan(Number(floor) + 2);
  });

  // Both neighbours reach below the floor at 650, where the growing box needs room. Either outcome
  // of the edit is allowed, but the neighbour's text and frame must keep their exact bytes, so
  // neither may be pushed down or stretched along.
  test.each([
    ['goes on below', 'BT /F1 12 Tf 430 690 Td (Telefon) Tj 0 -50 Td (Mo bis Fr) Tj ET 420 620 100 90 re S'],
    ['stands lower', 'BT /F1 12 Tf 430 630 Td (Telefon) Tj ET 420 610 100 60 re S'],
  ])('leaves a box beside it as it is whose text %s', async (_, beside) => {
    const document = await pageWith(`${content} ${box} ${beside} BT /F1 12 Tf 80 590 Td (Darunter) Tj ET`);
    // Smaller letters may make enough room.
    await type(document).catch((error) => expect(error.message).toMatch(/passt hier nicht/));
    expect(contentOf(document)).toContain(beside);
  });

  test('keeps its text out of what is below on a full page', async () => {
    // 42 lines from 630 down to 630 - 14 * 41 = 56 fill the page, so nothing below can make way
    // and the box cannot grow downwards.
    const rest = Array.from({ length: 42 }, (_, index) => `1 0 0 1 80 ${630 - 14 * index} Tm (Und so weiter) Tj`);
    const document = await pageWith(`${content} ${box} BT /F1 12 Tf ${rest.join(' ')} ET`);
    await type(document);
    const typed = (await drawnWords(document)).filter(({ text }) => !/^(Und|so|weiter)$/.test(text));
    // Finding the last typed word shows that the text was set to its end, so the check of the
    // height isn't met by leaving words out.
    expect(typed.map(({ text }) => text)).toContain('davon');
    expect(Math.min(...typed.map(({ y }) => y))).toBeGreaterThan(652);
  });
});

// The box is a white area from 648 to 712 on top of a picture that covers the page. Text that ran
// out of it would stand on the photo, so the area has to grow along with the lines.
test('text stays in its white box on a photo', async () => {
  const { content, lines } = block(PROSE);
  const photo = 'BI /W 1 /H 1 /CS /G /BPC 8 ID a EI';
  const document = await pageWith(`q 600 0 0 800 0 0 cm ${photo} Q 1 g 60 648 340 64 re f 0 g ${content}`);
  await typeOver(document, lines, 'zehn', 'zehn und noch viele Wörter mehr als da, und immer noch mehr davon');
  const lowest = Math.min(...(await drawnWords(document)).map(({ y }) => y));
  const [, floor] = /1 g 60 (\S+) 340 /.exec(contentOf(document)) ?? [];
  // Shows that the text really went lower than the old floor allowed; otherwise the next check
  // would also hold for a box that had not grown.
  expect(lowest).toBeLessThan(650);
  expect(lowest).toBeGreaterThan(Number(floor) + 2);
});

// The longer entry has 22 letters and would end at 80 + 132 = 212, beyond the box's right edge at
// 190. Whether the edit is then refused or fitted in is left open by the empty catch; what counts
// is that both frames and the label between them keep their bytes.
test('an entry that is too long for a form’s printed box doesn’t move the form', async () => {
  const form = '70 692 120 20 re S BT /F1 12 Tf 80 660 Td (Wohnort) Tj ET 70 632 120 20 re S';
  const document = await pageWith(`BT /F1 12 Tf 80 698 Td (Anna Celik) Tj ET ${form}`);
  await typeOver(document, [line('Anna Celik', 80, 698)], 'Celik', 'Maria Celik Gross').catch(() => {});
  expect(contentOf(document)).toContain(form);
});

// The other text shares the baseline 686 with the paragraph's last line. Words pushed down from
// the first line would land on it, so the edit is refused.
test('a paragraph keeps off the text that goes on behind its last line', async () => {
  const { content, lines } = block(['eins zwei drei vier fünf', 'sechs']);
  const document = await pageWith(`${content} BT /F1 12 Tf 106 686 Td (Rest der Zeile) Tj ET`);
  const edit = typeOver(document, lines, 'eins', 'eins und noch mehr');
  await expect(edit).rejects.toThrow(/passt hier nicht/);
});

// Code 1 is mapped to the glyph name for U+00AD. At a line end such a sign marks a division and
// vanishes when the word is joined, but here it stands inside a line as a visible hyphen and has
// to survive an edit of another word.
test('a hyphen that its font calls soft stays', async () => {
  const Encoding = { Type: 'Encoding', Differences: [1, 'uni00AD'] };
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (E\\001Mail an uns) Tj ET', { Encoding });
  await typeOver(document, [line('E Mail an uns', 80, 700)], 'uns', 'alle');
  expect((await drawnWords(document)).map(({ text }) => text)).toEqual(['E\u00adMail', 'an', 'alle']);
});

// The small square at 689 stands left of the second line and marks it as an item of its own.
// Deleting "drei " frees 30, enough for "fünf" to move up, and it must not.
test('items whose bullets are drawn beside them stay apart', async () => {
  const { content, lines } = block(['eins zwei drei vier', 'fünf sechs acht neun', 'sieben acht'], 200);
  const document = await pageWith(`68 689 4 4 re f ${content}`);
  await typeOver(document, lines, 'drei ', '');
  expect(await linesOf(document)).toEqual(['eins zwei vier', 'fünf sechs acht neun', 'sieben acht']);
});

// The text below is at 644, which is where the line after a fourth one at 658 would stand, so a
// further line would make both look like one paragraph. The long last word then has to fit into
// three lines. With the text at 500 the fourth line is taken.
test.each([
  ['is set a little closer where a further line would join it to the next', 644, 3],
  ['takes a further line where nothing follows', 500, 4],
])('a paragraph %s', async (_, next, count) => {
  const { content, lines } = block(['eins zwei drei vieren', 'fünf sechs und sojas', 'sieben acht an neune']);
  const document = await pageWith(`${content} BT /F1 12 Tf 80 ${next} Td (Rest) Tj ET`);
  await typeOver(document, lines, 'neune', 'neuneundz');
  // One more than the paragraph's own lines, because the text below is read back too.
  expect(await linesOf(document)).toHaveLength(count + 1);
});

// The old box reaches from 80 to 170, the width of "drei vier fuenf". In the first row "dolor"
// would end at 194 and wraps. Moved by 10 and 102 wide, the box ends at 192, where "dolor" would
// reach 204. Set to the right, each line starts at 170 less its width: 170 - 66 = 104, 170 - 84 =
// 86 and 170 - 24 = 146.
test.each([
  ['wraps in its old box, the first line indented', {}, '92,700 128,700 80,686 116,686 140,686 80,672'],
  [
    'moves, with other line distances',
    { dx: 10, dy: -5, leading: 20, width: 102 },
    '102,695 138,695 90,675 126,675 150,675 90,655',
  ],
  ['is set to the right of its box', { align: 'right' }, '104,700 140,700 86,686 122,686 146,686 146,672'],
] as const)('new text %s', async (_, layout, places) => {
  const document = await pageWith(
    'BT /F1 12 Tf 92 700 Td (Eins zwei) Tj -12 -14 Td (drei vier fuenf) Tj 0 -14 Td (aaa bbb ccc) Tj 0 -40 Td (Rest) Tj ET',
  );
  // Handed over out of order on purpose of the case: the result still begins at 92,700 with the
  // indent of the topmost line, so the order on the page counts and not the one in the array.
  const lines = [line('aaa bbb ccc', 80, 672), line('Eins zwei', 92, 700), line('drei vier fuenf', 80, 686)];
  await replaceParagraphText(document, 0, lines, 'Lorem ipsum dolor sit amet elit', {}, layout);
  const words = ['Lorem', 'ipsum', 'dolor', 'sit', 'amet', 'elit'];
  expect(await wordsOf(document)).toEqual([
    ...places.split(' ').map((place, index) => `${words[index]} ${place}`),
    'Rest 80,632',
  ]);
});

test.each([
  ['centred', 0.5],
  ['right-aligned', 1],
])('%s lines that somebody broke by hand keep their breaks, and flowing ones wrap', async (_, share) => {
  // With a share of 0.5, half of each line's width lies left of 320, which centres it there; with
  // 1 the whole width does, so each line ends at 320.
  const set = async (texts: string[], old: string, typed: string) => {
    const lines = texts.map((text, index) => line(text, 320 - 6 * share * text.length, 700 - 14 * index));
    const shown = lines.map(({ text, origin }) => `1 0 0 1 ${origin.join(' ')} Tm (${text}) Tj`);
    const document = await pageWith(`BT /F1 12 Tf ${shown.join(' ')} ET`);
    await typeOver(document, lines, old, typed);
    return linesOf(document);
  };
  // "auf" would just have fitted into the first line: 30 + 1 + 3 = 34 letters, the length of the
  // second. A break that wasn't forced is one that somebody meant, so it stays although the first
  // line grows well beyond the other.
  const flyer = ['jeden Freitag von 9 bis 18 Uhr', 'auf unserem Hof in der Lindengasse'];
  expect(await set(flyer, 'Freitag', 'Mittwoch und Samstag')).toEqual([
    'jeden Mittwoch und Samstag von 9 bis 18 Uhr',
    flyer[1],
  ]);
  // Here the breaks were forced: the widest line has 25 letters, and neither "geholfen" behind the
  // first nor "uns" behind the second would fit. So the text wraps anew at 25, and "uns" moves
  // down.
  const verse = ['wir danken allen die uns', 'geholfen haben und freuen', 'uns auf das neue Jahr'];
  expect(await set(verse, 'allen', 'sehr allen')).toEqual([
    'wir danken sehr allen die',
    'uns geholfen haben und',
    'freuen uns auf das neue',
    'Jahr',
  ]);
});

// A rule at 644 lies where the fifth line would come at the usual distance. Five lines still fit
// when each of the four steps is a little under 14, and none may shrink to 12 or less, the size of
// the letters.
test('where one line more has too little room, all lines move a little closer', async () => {
  const { content, lines } = block(PROSE, undefined);
  const document = await pageWith(`${content} 60 644 200 1 re f 400 640 1 80 re f`);
  await typeOver(document, lines, 'zehn', 'zehn und noch viele Wörter');
  const heights = [...new Set((await drawnWords(document)).map(({ y }) => y))];
  const steps = heights.slice(1).map((y, index) => heights[index] - y);
  expect(steps).toHaveLength(4);
  expect(Math.max(...steps)).toBeLessThan(14);
  expect(Math.min(...steps)).toBeGreaterThan(12);
});

// The hyphen and its blank take 2 * 6 = 12, so the continuation begins at 92, under the text and
// not under the sign. The filter for heights between 650 and 699 leaves out the first line and the
// sentence at 640.
test('a sentence more in a single line goes on below, behind the bullet and inside the column', async () => {
  const body = 'Unter der Liste steht ein Satz';
  const document = await pageWith(`BT /F1 12 Tf 80 700 Td (- Ein Satz steht da.) Tj 0 -60 Td (${body}) Tj ET`);
  await typeOver(
    document,
    [line('- Ein Satz steht da.', 80, 700)],
    'da.',
    `da. Und noch einer, ${'der lang ist, '.repeat(5)}`,
  );
  const words = (await drawnWords(document)).filter(({ y }) => y < 699 && y > 650);
  expect(words[0].x).toBeCloseTo(92);
});

// The bullet stands at 80 and its text at 92. A new line with a bullet of its own is a new item
// and starts at 80; others continue under the text. "5. Mai" looks like a numbered item but
// belongs to a bulleted one, so it goes to 92 as well.
test.each([
  ['• Musik', 80],
  ['Musik', 92],
  ['5. Mai', 92],
])('a line typed below an item begins below its bullet only with one of its own: "%s"', async (typed, left) => {
  const document = await pageWith('BT /F1 12 Tf 80 700 Td <95> Tj 12 0 Td (Grillen) Tj ET');
  await typeOver(document, [line('• Grillen', 80, 700)], 'Grillen', `Grillen\n${typed}`);
  const [first] = (await drawnWords(document)).filter(({ y }) => y < 699);
  expect(first.x).toBeCloseTo(left);
});

// The two texts overlap, shifted by just 2 and 1.5, so position alone would mix their letters.
// Sorting makes the check independent of the order in which the two are read back.
test('text that other text runs through keeps its letters to itself', async () => {
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (www.beispiel.de) Tj 2 1.5 Td (Musterweg 12 Berlin) Tj ET');
  await typeOver(document, [line('www.beispiel.de', 80, 700)], 'www.beispiel.de', 'neu');
  expect((await linesOf(document)).sort()).toEqual(['Musterweg 12 Berlin', 'neu']);
});

// The codes 1 to 3 have no known letters, so the text cannot be shown for editing. shownRuns
// throws at once instead of returning a promise, which is why the call is wrapped in a function.
test('a font that names no letters is refused', async () => {
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (\\001\\002\\003) Tj ET');
  expect(() => shownRuns(document, [line('\u0001\u0002\u0003', 80, 700)])).toThrow(/verrät nicht/);
});

test('justified lines whose punctuation hangs out of the column stay justified, and as wide as the others', async () => {
  const { content, lines } = block(['eins zwei drei vier', 'fünf sechs sieben,', 'acht neun zehn elf', 'Schluss'], 200);
  // The comma line has two blanks, and 1 more on each makes it 2 wider, so it ends at 202. The
  // record of the line and the content must be changed alike, or the two would disagree about
  // where it ends.
  const hanging = { ...lines[1], width: lines[1].width + 2 };
  const wider = content.replace(/([\d.]+) Tw \(fünf/, (_, spacing) => `${Number(spacing) + 1} Tw (fünf`);
  const document = await pageWith(wider, { Encoding: 'WinAnsiEncoding' });
  await typeOver(document, [lines[0], hanging, ...lines.slice(2)], 'zwei', 'ein');
  const ends = (await drawnWords(document))
    .filter(({ text }) => /vier|elf/.test(text))
    .map(({ end }) => Math.round(end));
  // 200 remains the edge: the one line that hangs out must neither widen the column to 202 nor
  // make the text pass for ragged.
  expect(ends).toEqual([200, 200]);
});

test('justified lines stay justified beside a word that is too long for their column, and lines of two words', async () => {
  const texts = [
    'ein Haus im Hof',
    'Treppenhaus und',
    'Verwaltungsgesellschaften',
    'der Bau ist neu',
    'Gartenhaus mit',
    'in der Tat so',
    'Schluss',
  ];
  const { content, lines } = block(texts, 200);
  const long = lines[2];
  // The long word has no blank to adjust, so it is set without extra spacing. Its 25 letters take
  // 150 and end at 230, beyond the edge at 200, and its record gets that natural width.
  const natural = content.replace(/[-\d.]+ Tw \(Verw/, '0 Tw (Verw');
  const read = lines.map((each) => (each === long ? { ...each, width: 6 * long.text.length } : each));
  const document = await pageWith(natural, { Encoding: 'WinAnsiEncoding' });
  await typeOver(document, read, 'neu', 'lang');
  const ends = (await drawnWords(document))
    .filter(({ text }) => /^lang$|^so$/.test(text))
    .map(({ end }) => Math.round(end));
  // The two words checked end the changed line and a later full one. Lines of two words put their
  // spare room into a single blank, up to 30 here, and such wide gaps must not make the paragraph
  // pass for ragged.
  expect(ends).toEqual([200, 200]);
});

// A blank of 220 is 2.64 wide here. The new text needs 12 * 6 + 2 * 2.64 = 77.28 but the next cell
// begins after 70. Both blanks together are 5.28, less than the 7.28 that are missing, so the
// letters have to give way as well.
test('words that are set closer to fit keep enough room between them to be read as two', async () => {
  const Widths = Array.from({ length: 256 }, (_, code) => (code === 32 ? 220 : 500));
  const cells = '(ab cd) Tj 70 0 Td (Rest) Tj -70 -13 Td (ef gh) Tj 70 0 Td (mehr) Tj';
  const document = await pageWith(`BT /F1 12 Tf 80 700 Td ${cells} ET`, { Widths, Encoding: 'WinAnsiEncoding' });
  await typeOver(document, [line('ab cd', 80, 700, 26.64)], 'ab cd', 'eins zwei vier');
  const [one, two, three] = await drawnWords(document);
  // "eins" is 24 wide by nature; under 21 shows that its letters were narrowed. The next check
  // makes sure that the blanks keep more than 1.8.
  expect(one.end - one.x).toBeLessThan(21);
  expect(Math.min(two.x - one.end, three.x - two.end)).toBeGreaterThan(0.15 * 12);
});

// Each edit starts from what the last one left, so small losses could add up. The first line
// begins 402 wide, the one below shows a column of 432, and each added word takes 15: two fit, and
// the rest must be absorbed until the text wraps.
test('words that are added one by one neither take the blanks of the others nor bring the letters ever closer', async () => {
  let text = Array(27).fill('ab').join(' ');
  const below = Array(29).fill('cd').join(' ');
  const Widths = Array.from({ length: 256 }, (_, code) => (code === 32 ? 250 : 500));
  const content = `BT /F1 12 Tf 80 700 Td (${text}) Tj 0 -60 Td (${below}) Tj ET`;
  const document = await pageWith(content, { Widths, Encoding: 'WinAnsiEncoding' });
  for (const word of ['ef', 'gh', 'ij', 'kl', 'mn', 'op', 'qr', 'st', 'uv']) {
    const first = (await drawnWords(document)).filter(({ y }) => y > 660);
    // The width is measured from the page each time because an earlier edit may have set the words
    // closer. The old text passed to typeOver must match the page as well, so a word is added to
    // it after the edit.
    const now = line(text, 80, 700, Math.max(...first.map(({ end }) => end)) - 80);
    // As soon as the text has two lines, a single line record no longer describes it, so the loop
    // ends there.
    if (new Set(first.map(({ y }) => y)).size > 1) break;
    await typeOver(document, [now], text, `${text} ${word}`);
    text += ` ${word}`;
  }
  const words = (await drawnWords(document)).filter(({ y }) => y > 660);
  // Compares each word with the one before it, and just where both stand on one baseline, since
  // the step to a new line is no blank.
  const blanks = words.slice(1).flatMap(({ x, y }, index) => (words[index].y === y ? [x - words[index].end] : []));
  expect(new Set(words.map(({ y }) => y)).size).toBe(2);
  expect(Math.min(...blanks)).toBeGreaterThan(0.15 * 12);
  // The natural width of the first word is 12. More than 11.16 shows that its letters were not
  // narrowed again with each edit.
  expect(words[0].end - words[0].x).toBeGreaterThan(0.93 * 12);
});

// The 83 in the TJ array pulls the rest back by 0.083 * 12, about 1, which gives the width 113
// instead of 114. One blank that differs is no sign of justified text, so "zwei" goes to 80 + 4 *
// 6 = 104 with a normal blank.
test('two lines set from the left stay so, though kerning narrows one of their blanks', async () => {
  const lines = [line('eins zwei drei vier', 80, 700, 113), line('ab cd ef', 80, 686)];
  const document = await pageWith('BT /F1 12 Tf 80 700 Td [(eins zwei ) 83 (drei vier)] TJ 0 -14 Td (ab cd ef) Tj ET');
  await typeOver(document, lines, 'eins', 'ein');
  expect(await wordsOf(document)).toContain('zwei 104,700');
});

test('lines that fill their column by wider letters, with all blanks alike, count as justified', async () => {
  // The same letters in each line, so that all end at one place.
  const texts = ['ein kleiner Garten im Hof', 'im Hof ein kleiner Garten', 'Garten im Hof ein kleiner', 'im Hof'];
  const Widths = Array.from({ length: 256 }, (_, code) => (code === 'i'.charCodeAt(0) ? 250 : 500));
  // Each "i" is 3 narrower than the other letters. Splitting gives one part more than there are
  // such letters, and the added 3 makes up for it. The first line has 25 letters with three of
  // them: 150 - 9 = 141, so it ends at 221.
  const widthOf = (text: string) => 6 * text.length - 3 * text.split('i').length + 3;
  const lines = texts.map((text, index) => line(text, 80, 700 - 14 * index, widthOf(text)));
  const shown = lines.map(({ text, origin }) => `1 0 0 1 ${origin.join(' ')} Tm (${text}) Tj`);
  const document = await pageWith(`BT /F1 12 Tf ${shown.join(' ')} ET`, { Widths });
  // The new word is 36 wide instead of 39, so the changed line has to be widened by 3 to reach 221
  // again. Nothing in the blanks hints at justified text here; the common end of the full lines
  // has to be enough.
  await typeOver(document, lines, 'kleiner', 'netter');
  const ends = new Map((await drawnWords(document)).map(({ y, end }) => [Math.round(y), Math.round(end)]));
  expect([...ends.values()].slice(0, 3)).toEqual(Array(3).fill(Math.round(80 + widthOf(texts[0]))));
});

// The rule at 192 bounds the cell, and 18 letters from 80 end at 188. The new first line fills
// that exactly, and so does the second once a word of the old last line moves up into it.
test('the lines of a narrow cell are filled anew instead of keeping a short one, which would pass for a meant break', async () => {
  const { content, lines } = block(['Frau Schroeder und', 'Herr Weiss']);
  const document = await pageWith(`${content} 192 600 0.5 150 re f`);
  await typeOver(document, lines, 'Frau', 'Dr. Anneliese Frau');
  expect(await linesOf(document)).toEqual(['Dr. Anneliese Frau', 'Schroeder und Herr', 'Weiss']);
});

// Both columns leave out the row at 644, so at the item's own height nothing stands to its right.
// The lines above and below show that the next column begins at 320, and they are 14 away, which
// leaves no room for a further line.
test('text in a column stays out of the column beside it, also where that has a gap', async () => {
  const column = (x: number) =>
    [0, 1, 2, 3, 5, 6, 7, 8].map((row) => `1 0 0 1 ${x} ${700 - 14 * row} Tm (${'Text '.repeat(7)}) Tj`).join(' ');
  const document = await pageWith(`BT /F1 12 Tf ${column(60)} ${column(320)} 1 0 0 1 60 644 Tm (Werkzeug) Tj ET`);
  const item = [line('Werkzeug', 60, 644)];
  await expect(typeOver(document, item, 'zeug', `zeug ${'und mehr '.repeat(9)}`)).rejects.toThrow('passt hier nicht');
  // Five repetitions would end at 60 + 53 * 6 = 378 at their natural width, so staying under 320
  // takes some fitting. The same line record is used again, as the refused edit before it left the
  // text in place.
  await typeOver(document, item, 'zeug', `zeug ${'und mehr '.repeat(5)}`);
  const ends = (await drawnWords(document)).flatMap(({ y, end }) => (y === 644 ? end : []));
  expect(Math.max(...ends)).toBeLessThan(320);
});

// "key" is 18 wide, but its column is free up to 180. "house" lands at 60 + 11 * 6 = 126 in the
// first line and ends at 156, so the text does not wrap at the width of the old entries.
test('a long text in a narrow column of a table takes the room up to the next one', async () => {
  const rows = [0, 1, 2, 3, 4].map((row) => {
    const y = 700 - 30 * row;
    return `1 0 0 1 60 ${y} Tm (key) Tj 1 0 0 1 180 ${y} Tm (${'Text '.repeat(7)}) Tj`;
  });
  const document = await pageWith(`BT /F1 12 Tf ${rows.join(' ')} 1 0 0 1 60 550 Tm (to end) Tj ET`);
  await typeOver(document, [line('key', 60, 640)], 'key', 'key of the house and of the garden');
  expect(await wordsOf(document)).toContain('house 126,640');
});

// The new entry reaches from 280 to 280 + 13 * 6 = 358 and so crosses 320, where the prose columns
// begin. Those stand at 712 and above or 400 and below, far from the table, and must not limit its
// rows.
test('columns of prose far above and below a table leave its last column the room behind it', async () => {
  const prose = [740, 726, 712, 400, 386, 372].map((y) => `1 0 0 1 320 ${y} Tm (${'Text '.repeat(7)}) Tj`);
  const amounts = ['14,33', '7,06', '4,92', '113,70'];
  const rows = amounts.map((amount, row) => {
    const y = 600 - 20 * row;
    return `1 0 0 1 60 ${y} Tm (Kaffee) Tj 1 0 0 1 280 ${y} Tm (${amount}) Tj`;
  });
  const document = await pageWith(`BT /F1 12 Tf ${prose.join(' ')} ${rows.join(' ')} ET`);
  await typeOver(document, [line('7,06', 280, 580)], '7,06', 'Nachtrag 7,06');
  expect(await wordsOf(document)).toEqual(expect.arrayContaining(['Nachtrag 280,580', '7,06 334,580']));
});

// The widest lines have 36 letters and end at 80 + 216 = 296. The changed line comes to just 36
// without "im", which therefore goes to the last line although the page has room further right.
test('where running text fills a narrow column, lines wrap at its edge, however much room there is behind it', async () => {
  const others = [
    'Der Grill ist den ganzen Tag in Gang',
    'und es gibt Salate aus der Region.',
    'Kuchen backen die Eltern der Schule,',
    'Wasser ist frei und kostet nichts.',
  ];
  const below = others.map((text, index) => `1 0 0 1 80 ${600 - 14 * index} Tm (${text}) Tj`).join(' ');
  const { content, lines } = block([
    'Der Verein gibt in diesem Jahr alles',
    'Jugendlichen und der Feuerwehr im',
    'Ort.',
  ]);
  const document = await pageWith(`${content} BT /F1 12 Tf ${below} ET`);
  // Checked before the edit: the lines have to be read as flowing text, or their breaks would be
  // kept and nothing would wrap.
  expect(runsText(shownRuns(document, lines))).not.toContain('\n');
  await typeOver(document, lines, 'der Feuerwehr', 'der neuen Feuerwehr');
  const written = await linesOf(document);
  expect(written.slice(0, 3)).toEqual([
    'Der Verein gibt in diesem Jahr alles',
    'Jugendlichen und der neuen Feuerwehr',
    'im Ort.',
  ]);
});
