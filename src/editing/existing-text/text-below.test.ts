/*
 * Checks what becomes of the rest of a page when an edited text needs more lines: what stands
 * below moves down, table rows grow whole, and nothing moves where that would tear something
 * apart. Each test builds a page from raw content operators, types over part of a text, then reads
 * back words as "text x,y" or searches the content stream for operators. Heights count upwards, so
 * moving down by a line of 14 takes 14 off y. Widths reckon with 6 units a character at size 12.
 * Tests in which the edit may be refused swallow the error and look only at what must have stayed.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { rectOf } from '../../annotations/appearances/annotation-entries.ts';
import { dictsAt } from '../../pdf/objects/dict-entries.ts';
import { addOwnText, listOwnTexts } from '../own-text/own-text.ts';
import { block, contentOf, drawnWords, line, pageWith, typeOver, wordsOf } from './text-page-fixture.ts';

const PROSE = ['Eins zwei drei vier', 'fuenf sechs sieben', 'acht neun zehn'];
/**
 * Typed in place of "zehn", this no longer fits into the last line at 672. A fourth line comes at
 * 658, so that whatever follows has to give way by 14.
 */
const MORE = 'zehn und noch ein paar Wörter';
const { content, lines } = block(PROSE);

/** The heading is placed from the prose above it, the number after it on its own. */
const below = () =>
  `${content.replace(/ ET$/, '')} 0 -28 Td (Gruss) Tj 0 -14 Td (Anna) Tj 1 0 0 1 300 30 Tm (7) Tj ET ` +
  `q 2 0 0 2 0 0 cm 40 300 50 10 re S Q 30 600 1 50 re f 20 600 9 0.5 re f`;

test('a line more takes what stands below further down, and leaves the footer', async () => {
  const document = await pageWith(below());
  const page = document.getPage(0);
  // The link lies on "Gruss", five characters from 80 to 110 around the baseline 644. It has to go
  // along, or it would be left on blank paper while its word stands 14 further down.
  const link = { Type: 'Annot', Subtype: 'Link', Rect: [80, 640, 110, 654] };
  page.node.set(PDFName.of('Annots'), document.context.obj([link] as never));
  const style = { font: { family: 'sans', bold: false, italic: false }, size: 12, color: [0, 0, 0] } as const;
  await addOwnText(document, 0, [80, 500], 'Nachtrag', { ...style, color: [0, 0, 0] });
  await typeOver(document, lines, 'zehn', MORE);
  const words = await wordsOf(document);
  expect(words).toEqual(expect.arrayContaining(['Wörter 164,658', 'Gruss 80,630', 'Anna 80,616', '7 300,30']));
  expect(words).toContain('Nachtrag 80,486');
  // An added text is both drawn on the page and listed with a place of its own. The two have to
  // agree after the move, so the list is asked as well as the drawn words.
  expect(listOwnTexts(document)).toMatchObject([{ x: 80, y: 486 }]);
  // The box is drawn under a matrix that doubles everything. Moving it by 14 on the page therefore
  // takes only 7 off its own y, from 300 to 293.
  expect(contentOf(document)).toContain('40 293 50 10 re S');
  // A table's side at the margin goes along, a mark for folding the sheet stays.
  expect(contentOf(document)).toContain('30 586 1 50 re f 20 600 9 0.5 re f');
  expect(dictsAt(page.node, 'Annots').map(rectOf)).toEqual([[80, 626, 110, 640]]);
});

test('letters that a program has clipped to their own shape can be seen where they move, and hold nothing below', async () => {
  // Each clip is hardly larger than its one letter and lasts until Q. A letter that moved but kept
  // its old clip would be cut off, and a clip taken for a frame would wrongly stop the text below.
  const clipped = (clip: string, [x, y]: number[], text: string) =>
    `q ${clip} re W n BT /F1 12 Tf ${x} ${y} Td (${text}) Tj ET Q`;
  const foot = clipped('80 38 6 14', [80, 40], 'F');
  const document = await pageWith(
    `${clipped('80 698 6 9', [80, 700], 'p')} BT /F1 12 Tf 86 700 Td (aar Worte) Tj ET ` +
      `${clipped('140 698 6 4', [140, 700], ',')} BT /F1 12 Tf 152 700 Td (so) Tj -72 -40 Td (Darunter) Tj ET ${foot}`,
  );
  const lines = [line('paar Worte, so', 80, 700)];
  await typeOver(document, lines, 'so', 'so\nund nicht anders', { wrap: true });
  expect(await wordsOf(document)).toEqual(expect.arrayContaining(['und 80,685', 'Darunter 80,645']));
  expect(contentOf(document)).toContain(foot);
  // "die " is a character shorter than "paar ", so "Worte," starts at 80 + 4 · 6 = 104. The comma
  // slides from 140 to 134, wholly outside its clip, which spans 140 to 146. That is why it may no
  // longer be drawn by its old operator.
  await typeOver(document, lines, 'paar ', 'die ');
  expect(await wordsOf(document)).toContain('Worte, 104,700');
  // Behind the clips, which would hide them.
  expect(contentOf(document)).not.toContain('(,)');
});

/** Rows of a table with lines around their cells. */
const TABLE =
  'BT /F1 12 Tf 1 0 0 1 80 700 Tm (Wand streichen) Tj 0 -14 Td (und abdecken) Tj 1 0 0 1 250 700 Tm (74 m2) Tj ' +
  '1 0 0 1 80 662 Tm (Anfahrt) Tj 1 0 0 1 250 662 Tm (1 mal) Tj 1 0 0 1 80 638 Tm (Abdecken) Tj ' +
  "1 0 0 1 250 638 Tm (2 mal) Tj 1 0 0 1 80 580 Tm 14 TL (Gern ) Tj (bis bald) ' ET " +
  '0.9 g 70 680 250 32 re f 0 g 240 680 0.5 32 re f 70 680 250 0.5 re f';

test('a table’s row grows with the text of its cell: sides and ground go along, the rows below move down', async () => {
  const document = await pageWith(TABLE);
  const cell = [line('Wand streichen', 80, 700), line('und abdecken', 80, 686)];
  await typeOver(document, cell, 'abdecken', 'die Fenster abdecken');
  const words = await wordsOf(document);
  expect(words).toEqual(expect.arrayContaining(['Wand 80,700', '74 250,700', 'Anfahrt 80,648', '2 250,624']));
  // Also text that an operator of its own puts on the next line.
  expect(words).toEqual(expect.arrayContaining(['Gern 80,566', 'bis 80,552']));
  // The ground reached from 680 to 712. Its lower edge goes down to 666 and its height grows from
  // 32 to 46, which leaves the top at 712. The side at 240 stretches likewise, while the flat
  // border only moves and keeps its thickness of 0.5.
  expect(contentOf(document)).toContain('70 666 250 46 re f 0 g 240 666 0.5 46 re f 70 666 250 0.5 re f');
});

test('pictures and boxes to tick that stand in a row keep their shape when it grows', async () => {
  // Both drawings stand within the row's ground, as the side line does, but stretching them would
  // turn the circle into an oval and the box into an oblong. They are therefore expected back
  // character by character, neither moved nor made taller.
  const icon = '180 682 18 18 re f 189 690 m 195 690 195 696 189 696 c f';
  const tick = '210 683.5 m 210 693 l 219 693 l 219 683.5 l s 210 683 9 0.5 re f';
  const document = await pageWith(`${TABLE} ${icon} ${tick}`);
  const cell = [line('Wand streichen', 80, 700), line('und abdecken', 80, 686)];
  await typeOver(document, cell, 'abdecken', 'die Fenster abdecken');
  expect(await wordsOf(document)).toContain('Anfahrt 80,648');
  expect(contentOf(document)).toContain(`${icon} ${tick}`);
  expect(contentOf(document)).toContain('70 666 250 46 re f 0 g 240 666 0.5 46 re f');
});

test('a word that is wider than its table’s column goes on in the next line, and the row grows with it', async () => {
  const rows = ['Scheibe', 'Schraube', 'Netto', 'Brutto'].map(
    (text, row) => `1 0 0 1 80 ${700 - 14 * row} Tm (${text}) Tj 1 0 0 1 170 ${700 - 14 * row} Tm (${row + 1} mal) Tj`,
  );
  const borders = [0, 1, 2, 3, 4].map((row) => `75 ${710 - 14 * row} 150 0.5 re f`);
  const sides = [75, 160, 225].map((x) => `${x} 654 0.5 56 re f`);
  const document = await pageWith(`BT /F1 12 Tf ${rows.join(' ')} ET ${[...borders, ...sides].join(' ')}`);
  await typeOver(document, [line('Schraube', 80, 686)], 'Schraube', 'Schraube und Umweltschutzpauschale');
  // The column ends at the side line at 160. From 80 there is room for 13 characters, 78 wide, and
  // a 14th would reach 164, so the long word breaks after "Umweltschutzp". The two further lines
  // add 30 to the row, which takes "Netto" from 672 to 642.
  const cell = ['Schraube 80,686', 'und 134,686', 'Umweltschutzp 80,671', 'auschale 80,656'];
  expect(await wordsOf(document)).toEqual(expect.arrayContaining([...cell, '2 170,686', 'Netto 80,642', '3 170,642']));
});

test('a cell that was written anew with wider lines stays whole when the one beside it grows', async () => {
  const place = (text: string, x: number, y: number) => `1 0 0 1 ${x} ${y} Tm (${text}) Tj`;
  const rows = [
    ...[place('Klage', 80, 686), place('Frist offen', 180, 686)],
    ...[place('nach dem', 280, 699), place('Gesetz zum', 280, 686), place('Schutz', 280, 673)],
    ...[place('drei Wochen', 380, 686), place('nach dem', 380, 671), place('Zugang', 380, 656)],
    ...[80, 180, 280, 380].map((x) => place('Naechste', x, 636)),
  ];
  const borders = [712, 650, 630].map((y) => `75 ${y} 400 0.5 re f`);
  const sides = [75, 175, 275, 375, 475].map((x) => `${x} 630 0.5 82 re f`);
  const document = await pageWith(`BT /F1 12 Tf ${rows.join(' ')} ET ${[...borders, ...sides].join(' ')}`);
  await typeOver(
    document,
    [line('Frist offen', 180, 686)],
    'offen',
    'laut Gericht noch immer offen und nicht verstrichen',
  );
  const words = await wordsOf(document);
  expect(words).toEqual(expect.arrayContaining(['nach 380,671', 'Zugang 380,656', 'Schutz 280,673']));
  // How far the next row goes depends on how the text wraps, so the test asks only that it has
  // left its old height.
  expect(words).not.toContain('Naechste 80,636');
});

test('a longer heading in a table wraps before it comes close to the next one, with which it would read as one text', async () => {
  // Both columns end flush right, at 302 and 400, which is why each start is reckoned back from
  // the end by 6 a character. On one line the new heading, 16 characters or 96 wide, would begin
  // at 304, only 2 after "Preis".
  const rows = [
    ['Preis', 'Rabatt'],
    ['349,00', '5 %'],
    ['229,00', '10 %'],
    ['89,00', '10 %'],
  ].flatMap((cells, row) =>
    cells.map((text, column) => `1 0 0 1 ${302 + 98 * column - 6 * text.length} ${700 - 20 * row} Tm (${text}) Tj`),
  );
  const document = await pageWith(`BT /F1 12 Tf ${rows.join(' ')} ET`);
  await typeOver(document, [line('Rabatt', 364, 700)], 'Rabatt', 'Nachlass in Euro');
  const words = await wordsOf(document);
  // The wrapped lines keep the right edge at 400: "Euro" is 24 wide and starts at 376. The rows
  // below give way by 15.
  expect(words).toEqual(expect.arrayContaining(['Preis 272,700', 'in 388,700', 'Euro 376,685', '349,00 266,665']));
});

test('the raised letter of "m2" in the next row of a table without lines is no row of its own', async () => {
  const rows = ['Wand streichen', 'Boden legen', 'Anfahrt', 'Summe'].flatMap((text, row) => {
    const place = (x: number) => `1 0 0 1 ${x} ${700 - 14 * row} Tm`;
    // The small 2 stands at 690, 4 above its row's baseline of 686, right where "18 m" ends. The
    // font is set back to 12 afterwards, as the cells that follow are drawn with whatever font is
    // current. After the edit the 2 has to be still 4 above "Boden", at 675 over 671.
    const raised = row === 1 ? '/F1 8 Tf 1 0 0 1 224 690 Tm (2) Tj /F1 12 Tf' : '';
    return `${place(80)} (${text}) Tj ${place(200)} (18 m) Tj ${raised} ${place(280)} (${row + 1}0,00) Tj`;
  });
  const document = await pageWith(`BT /F1 12 Tf ${rows.join(' ')} ET`);
  await typeOver(document, [line('Wand streichen', 80, 700)], 'Wand', 'Wand und Decke');
  expect(await wordsOf(document)).toEqual(
    expect.arrayContaining(['streichen 80,685', 'Boden 80,671', '2 224,675', 'Anfahrt 80,657']),
  );
});

test('a row with lines around it grows with a centred answer that stands in the middle of its long label’s height', async () => {
  const label = 'Bestehen Allergien, von denen';
  const cells = [`80 700 Tm (${label}) Tj`, '80 686 Tm (wir wissen sollten?) Tj', '80 662 Tm (Datum) Tj'];
  // The paragraph above is as wide as the borders, but isn't underlined by them.
  const above = `80 760 Tm (${'Bitte alles ausfuellen. '.repeat(4)}) Tj`;
  const shown = [above, ...cells, '385 693 Tm (keine) Tj'].map((text) => `1 0 0 1 ${text}`).join(' ');
  // Every border is drawn in two pieces that meet at 300, one for each column. They have to be
  // understood as one row, or only the half below the answer would go down.
  const borders = [712, 677, 655].flatMap((y) => [`75 ${y} 225 .5 re f`, `300 ${y} 200 .5 re f`]);
  const sides = [75, 300, 500].map((x) => `${x} 677 .5 35 re f`);
  const document = await pageWith(`BT /F1 12 Tf ${shown} ET ${[...borders, ...sides].join(' ')}`);
  await typeOver(
    document,
    [line('keine', 385, 693)],
    'keine',
    'Nuesse, Milch und Erdbeeren sowie alle Sorten von Kiwi',
  );
  const words = await drawnWords(document);
  // Leaves just the answer: the label ends well before 300, and the paragraph at 760 lies above
  // the limit.
  const answer = words.filter(({ x, y }) => x > 300 && y < 700);
  // The cell reaches from 300 to 500, so the middle of each line must be at 400, whatever number
  // of lines the text takes.
  for (const y of new Set(answer.map((word) => word.y))) {
    const line = answer.filter((word) => word.y === y);
    expect((line[0].x + line[line.length - 1].end) / 2).toBeCloseTo(400, 0);
  }
  const lowest = Math.min(...answer.map(({ y }) => y));
  const date = words.find(({ text }) => text === 'Datum')!;
  // The growth is read from "Datum" in the row below instead of being fixed. The same distance
  // must then hold for the border: the answer's lowest line stays above it, and the lines of both
  // columns are found at the new height.
  const moved = 662 - date.y;
  expect(moved).toBeGreaterThan(0);
  expect(lowest).toBeGreaterThan(677 - moved);
  for (const x of [75, 300]) expect(contentOf(document)).toContain(`${x} ${677 - moved} `);
});

/**
 * Gives every text an absolute place through Tm, so that none depends on where the one before it
 * was put. The result has to stand between BT and ET with a font already set.
 */
const column = (x: number, texts: readonly string[], y = 700, pitch = 14) =>
  texts.map((text, index) => `1 0 0 1 ${x} ${y - pitch * index} Tm (${text}) Tj`).join(' ');

test('addresses side by side are no table, and none is torn apart when the other gets longer', async () => {
  // The two blocks share all four baselines, as the rows of a table would. Were they taken for
  // one, a further line below "Anna" would also push "Ringstrasse" down from 672 and part it from
  // "Frau Weiss".
  const landlord = column(80, ['Vermieter', 'Frau Weiss', 'Ringstrasse vier', 'Jena Nord']);
  const tenant = column(440, ['Mieter', 'Anna Sommer', 'Gartenweg zwei', 'Weimar West']);
  const document = await pageWith(`BT /F1 12 Tf ${landlord} ${tenant} ET`);
  await typeOver(document, [line('Anna Sommer', 440, 686)], 'Anna', 'Anna Katharina');
  expect(await wordsOf(document)).toEqual(expect.arrayContaining(['Weiss 110,686', 'Ringstrasse 80,672']));
});

test('the second of only two entries in a curriculum vitae goes down whole with its date', async () => {
  const document = await pageWith(
    'BT /F1 12 Tf 1 0 0 1 80 700 Tm (2019) Tj 1 0 0 1 200 700 Tm (Leitung der Werkstatt) Tj 0 -14 Td (und des Lagers) Tj ' +
      '1 0 0 1 80 666 Tm (2014) Tj 1 0 0 1 200 666 Tm (Lehre als Schreiner) Tj 0 -14 Td (in Ulm) Tj ET',
  );
  const entry = [line('Leitung der Werkstatt', 200, 700), line('und des Lagers', 200, 686)];
  await typeOver(document, entry, 'des Lagers', 'des Lagers sowie des Einkaufs');
  // The date 2014 and its entry share the baseline 666 and both must come to 652. With only two
  // entries there is little to show that the dates and texts form rows, yet a date left behind
  // would stand beside the wrong lines.
  expect(await wordsOf(document)).toEqual(expect.arrayContaining(['2019 80,700', '2014 80,652', 'Lehre 200,652']));
});

test('further lines of an amount’s heading stay in its column', async () => {
  const rows = ['Farbe', 'Folie', 'Pinsel', 'Leiter', 'Eimer', 'Rolle'];
  const cells = [80, 250].map((x) => column(x, ['Ware', ...rows], 700, 24)).join(' ');
  const amounts = ['Betrag', '7,50', '17,50', '117,50', '8,10', '18,10', '118,10'];
  const sums = amounts.map((text, row) => column(400 - 6 * text.length, [text], 700 - 24 * row)).join(' ');
  const document = await pageWith(`BT /F1 12 Tf ${cells} ${sums} ET`);
  await typeOver(document, [line('Betrag', 364, 700)], 'Betrag', 'Betrag nach Abzug von Skonto und allen Rabatten');
  const further = (await drawnWords(document)).filter(({ text }) => /Skonto|allen|Rabatten/.test(text));
  // "Ware" in the column before starts at 250 and ends at 250 + 4 · 6 = 274. The long heading may
  // grow to the left, as amounts end flush right, but its further lines mustn't reach under that
  // neighbour.
  expect(Math.min(...further.map(({ x }) => x))).toBeGreaterThan(274);
});

/**
 * The last line is short, but what is typed into it makes it 57 characters long, while the longest
 * line has 35. The paragraph thus needs exactly one line more, and what follows it in its column
 * moves by 14.
 */
const PARAGRAPH = ['Heute wird viel Neues gebaut im Ort', 'und bald ist auch der Markt fertig.', 'Alle helfen mit.'];
const paragraphs = (x: number, heights: readonly number[]) => heights.map((y) => column(x, PARAGRAPH, y)).join(' ');
const FIRST = PARAGRAPH.map((text, row) => line(text, 60, 700 - 14 * row));
const TYPED = 'mit und bringen noch einen Kuchen oder Salat';

test('in columns of prose only the column of the longer text moves down, with what is marked in it', async () => {
  const title = '1 0 0 1 60 740 Tm (Der Dorfbote) Tj';
  const end = `1 0 0 1 60 300 Tm (${'Der Vorstand grüßt alle. '.repeat(3)}) Tj`;
  const texts = [title, paragraphs(60, [700, 640, 580]), paragraphs(320, [700, 652, 600]), end];
  const document = await pageWith(`BT /F1 12 Tf ${texts.join(' ')} ET 60 560 200 .5 re f 320 560 200 .5 re f`);
  const links = [60, 320].map((x) => ({ Type: 'Annot', Subtype: 'Link', Rect: [x, 638, x + 30, 650] }));
  document.getPage(0).node.set(PDFName.of('Annots'), document.context.obj(links as never));
  await typeOver(document, FIRST, 'mit', TYPED);
  const words = await wordsOf(document);
  // The later paragraphs of the two columns start at different heights, 640 beside 652 and 580
  // beside 600. This tells them from rows that belong together, so the right column may stay while
  // the left one goes down.
  const places = [700, 626, 566].map((y) => `60,${y}`).concat([700, 652, 600].map((y) => `320,${y}`));
  expect(words.filter((word) => word.startsWith('Heute'))).toEqual(places.map((place) => `Heute ${place}`));
  expect(words).toContain('Der 60,300');
  // The moved rule is written anew with 0.5, whereas the other still has its .5 and so wasn't
  // touched at all.
  expect(contentOf(document)).toContain('60 546 200 0.5 re f 320 560 200 .5 re f');
  expect(dictsAt(document.getPage(0).node, 'Annots').map((link) => rectOf(link)[1])).toEqual([624, 638]);
});

test('the rows of a table below two columns of prose stay whole when one of them grows', async () => {
  const rows = [
    ['20.02.2026', 'Zittau', 'Chor', '8,91'],
    ['17.10.2026', 'Bautzen', 'Gottesdienst', '16,24'],
    ['27.12.2026', 'Zittau', 'Lesung', '14,88'],
    ['15.02.2026', 'Pirna', 'Chor', '18,62'],
  ];
  const cells = rows.flatMap((row, index) =>
    row.map((text, at) => `1 0 0 1 ${[64, 170, 324, 450][at]} ${520 - 16 * index} Tm (${text}) Tj`),
  );
  const prose = `${paragraphs(60, [700, 640, 580])} ${paragraphs(320, [706, 652, 590])}`;
  const document = await pageWith(`BT /F1 12 Tf ${prose} ${cells.join(' ')} ET`);
  await typeOver(document, [line('Chor', 324, 520)], 'Chor', 'Chor mit allen Kindern der Schule');
  // A word that occurs twice keeps only its last height in this map. The words looked up below
  // each occur once, so "Chor" and "Zittau" do no harm.
  const heights = new Map((await drawnWords(document)).map(({ text, y }) => [text, Math.round(y)]));
  // 504 is the old height of the second row. Its third cell must have gone down, and the other
  // three must have come along to the same height, although the prose above is set in two columns
  // that move separately.
  expect(heights.get('Gottesdienst')).toBeLessThan(504);
  for (const text of ['17.10.2026', 'Bautzen', '16,24']) expect(heights.get(text)).toBe(heights.get('Gottesdienst'));
});

test('beside a sidebar a longer heading takes its line and the text below further down, and the sidebar stays', async () => {
  // The contact lines stand at 695, 681 and 667, close to the heading at 700 and the text at 670
  // but on baselines of their own. Only what is right of the grey ground may move, by 14, together
  // with the rule below the heading.
  const contact = column(20, ['Anna Sommer', 'Gartenweg 2', 'Weimar'], 695);
  const texts = `${column(180, ['Beruf'])} ${column(180, ['Lehrerin in Jena'], 670)} ${contact}`;
  const document = await pageWith(`.8 g 0 0 150 800 re f 0 g 180 694 350 .5 re f BT /F1 12 Tf ${texts} ET`);
  const typed = 'Beruf und alles andere, was ich bisher schon gern gemacht habe und noch lernen will';
  await typeOver(document, [line('Beruf', 180, 700)], 'Beruf', typed);
  const words = await wordsOf(document);
  expect(words).toEqual(expect.arrayContaining(['Lehrerin 180,656', 'Anna 20,695', 'Weimar 20,667']));
  expect(contentOf(document)).toContain('180 680 350 0.5 re f');
});

// In each case moving the left column alone would break a tie with the right one: paragraphs that
// start at equal heights, a rule from 50 to 550, or a line of text that runs under both columns.
test.each([
  ['a translation stands beside it', paragraphs(320, [700, 640, 580]), ''],
  ['lines run through both columns', paragraphs(320, [700, 652, 600]), '50 655 500 .5 re f'],
  ['a text below runs through both', `${paragraphs(320, [700, 652])} ${column(60, ['Breit '.repeat(14)], 659)}`, ''],
])('a column stays in its place where %s', async (_, beside, drawn) => {
  const document = await pageWith(`BT /F1 12 Tf ${paragraphs(60, [700, 640, 580])} ${beside} ET ${drawn}`);
  // Leaves out the three baselines of the edited paragraph, which are allowed to change. Every
  // other word is compared with its place before the edit.
  const before = (await wordsOf(document)).filter((word) => !/,(700|686|672)$/.test(word));
  // The edit may be refused for want of room. That is as good a result here as a text that fits,
  // so long as nothing else has moved.
  await typeOver(document, FIRST, 'mit', TYPED).catch(() => undefined);
  expect(await wordsOf(document)).toEqual(expect.arrayContaining(before));
});

// The frame's lower edge at 640 runs between "Gruss" at 644 and "Anna" at 630, so moving both
// would carry one across it. A pattern is anchored to the page and not to the shape it fills, so a
// moved shape would show another part of the gradient. The 41 lines added to the full page reach
// down to 56, leaving no room above the number at 30.
test.each([
  ['another column stands beside it', `${below()} BT /F1 12 Tf 300 690 Td (Spalte) Tj ET`],
  ['a frame ends among it', `${below()} 60 640 300 80 re S`],
  ['the text fills its cell', `${below()} 60 669 1 45 re f 60 669 300 1 re f`],
  ['a gradient is painted, which stays in its place', `${below()} /Pattern cs /P1 scn 40 600 50 10 re f`],
  ['the page is full', below().replace('(Anna) Tj', `(Anna) Tj ${'0 -14 Td (und) Tj '.repeat(41)}`)],
])('nothing moves where %s', async (_, page) => {
  const document = await pageWith(page);
  const before = (await wordsOf(document)).filter((word) => /Gruss|Anna|Spalte|^7/.test(word));
  await typeOver(document, lines, 'zehn', MORE).catch(() => undefined);
  expect(await wordsOf(document)).toEqual(expect.arrayContaining(before));
});

test('a redaction that reaches into the text below stays on its words', async () => {
  const document = await pageWith(below());
  // The mark spans 640 to 684 and so covers "Gruss" at 644 as well as the end of the prose. If the
  // word slid out from under it, the redaction would remove something other than what was chosen.
  const mark = { Type: 'Annot', Subtype: 'Redact', Rect: [80, 640, 200, 684] };
  document.getPage(0).node.set(PDFName.of('Annots'), document.context.obj([mark] as never));
  await typeOver(document, lines, 'zehn', MORE).catch(() => undefined);
  expect(await wordsOf(document)).toContain('Gruss 80,644');
});

test('lines that grow end as far from the edge of the page as they begin', async () => {
  const prose = [
    `${'Heute wird viel Neues gebaut '.repeat(2)}und noch`,
    'Grundstuecksverwaltungsgesellschaften zahlen',
  ];
  // The first line is filled up to 71 characters, 426 wide, and ends at 506. The second has space
  // left, but the typed words would run past 520, which on a page 600 wide leaves the same 80 as
  // on the left.
  const { content, lines } = block(prose.map((text, index) => (index ? text : text.padEnd(71, 'en'))));
  const document = await pageWith(content);
  await typeOver(document, lines, 'zahlen', 'zahlen dafür nun in jedem Jahr gern mehr');
  expect(Math.max(...(await drawnWords(document)).map(({ end }) => end))).toBeLessThanOrEqual(520);
});

test('a further line doesn’t cross a border that lies close under its cell’s text, with an empty cell below', async () => {
  // The middle border lies only 2.6 below the baseline at 700. Since the cell under "keine" is
  // empty, no text there stops a further line from dropping through, and the border alone has to
  // make the row grow.
  const borders = [712, 697.4, 676].flatMap((y) => [`75 ${y} 125 .4 re f`, `200 ${y} 200 .4 re f`]);
  const sides = [75, 200, 400].flatMap((x) => [`${x} 697.4 .4 15 re f`, `${x} 676 .4 21.8 re f`]);
  const texts = '80 700 Td (Allergien) Tj 205 0 Td (keine) Tj -205 -14 Td (Datum) Tj';
  const document = await pageWith(`BT /F1 12 Tf ${texts} ET ${[...borders, ...sides].join(' ')}`);
  await typeOver(document, [line('keine', 285, 700)], 'keine', 'Nuesse, Milch und Erdbeeren sowie Kiwi');
  expect(await wordsOf(document)).not.toContain('Datum 80,686');
});

test.each([
  ['one line', ['Album']],
  ['several lines', ['Album', 'in Leinen']],
])('%s above an empty cell keep to their row when they grow, and the next row moves down', async (_, cell) => {
  // The baseline of the cell's last line: 700 for one line, 686 for two. The rows below and the
  // borders are reckoned from it, so both cases have the same narrow space under the text.
  const last = 700 - 14 * (cell.length - 1);
  const rows = [last - 14, last - 28, last - 42];
  const cells = [
    column(80, ['1']),
    column(110, cell),
    column(220, ['40,00']),
    column(80, ['2', '3', '4'], rows[0]),
    column(220, ['50,00', '60,00', '70,00'], rows[0]),
    column(110, ['Musik', 'Anfahrt'], rows[1]),
  ];
  const borders = [711, last - 3, ...rows.map((y) => y - 3)].map((y) => `75 ${y} m 260 ${y} l S`);
  const sides = [75, 105, 200, 260].map((x) => `${x} 711 m ${x} ${rows[2] - 3} l S`);
  const document = await pageWith(`BT /F1 12 Tf ${cells.join(' ')} ET .5 w ${[...borders, ...sides].join(' ')}`);
  const lines = cell.map((text, index) => line(text, 110, 700 - 14 * index));
  await typeOver(document, lines, cell.at(-1)!, `${cell.at(-1)} fuer Eltern und Paten`);
  const words = await drawnWords(document);
  const heightOf = (text: string) => words.find((word) => word.text === text)!.y;
  expect(heightOf('Paten')).toBeLessThan(last);
  // The next amount must stand nearly a full line below the last typed word. A smaller distance
  // would mean that the new line had slipped into the empty cell of the row with 2 and 50,00.
  expect(heightOf('50,00')).toBeLessThan(heightOf('Paten') - 13);
  expect(heightOf('2')).toBe(heightOf('50,00'));
});

test.each([
  ['with others in its column', 0, 'Leinen'],
  ['that is the last in its column', 2, 'matt'],
])('in a close table without lines a text above an empty cell keeps to its row: one %s', async (_, row, text) => {
  // Without borders only the baselines, 14 apart, tell the rows. The second column has entries
  // just at 700 and 672, so below each of them the place in the next row is blank and looks free.
  const cells = [
    column(80, ['Album', 'Kiste', 'Karte', 'Gesamt']),
    column(220, ['40,00', '50,00', '60,00', '150,00']),
    column(140, ['Leinen']),
    column(140, ['matt'], 672),
  ];
  const document = await pageWith(`BT /F1 12 Tf ${cells.join(' ')} ET`);
  await typeOver(document, [line(text, 140, 700 - 14 * row)], text, `${text} fuer Paten`);
  const words = await drawnWords(document);
  const heightOf = (text: string) => words.find((word) => word.text === text)!.y;
  // Picks the amount of the row after the edited one: 50,00 after the first, 150,00 after the
  // third. The label of that same row is then expected at an equal height.
  const next = ['50,00', '60,00', '150,00'][row];
  expect(heightOf('Paten')).toBeLessThan(heightOf(text));
  expect(heightOf(next)).toBeLessThan(heightOf('Paten') - 13);
  expect(heightOf(['Kiste', 'Karte', 'Gesamt'][row])).toBe(heightOf(next));
});

test('the word of a box to tick between two lines is no cell that could grow', async () => {
  // Small squares stand before each word, between two long rules at 730 and 676. Rules above and
  // below could pass for a table row, but growing it would drag "Ort" down from 660.
  const boxes = [70, 110, 150].map((x) => `${x} 699 9 9 re S`).join(' ');
  const words = [
    '(Frau) Tj',
    '1 0 0 1 122 700 Tm (Herr) Tj',
    '1 0 0 1 162 700 Tm (divers) Tj',
    '1 0 0 1 80 660 Tm (Ort) Tj',
  ];
  const document = await pageWith(
    `60 730 400 1 re f 60 676 400 1 re f ${boxes} BT /F1 12 Tf 82 700 Td ${words.join(' ')} ET`,
  );
  const typed = 'Herr oder wer sonst noch gern unterschreiben will';
  await typeOver(document, [line('Herr', 122, 700)], 'Herr', typed).catch(() => undefined);
  expect(await wordsOf(document)).toContain('Ort 80,660');
});

test('a label never runs into the form field below it', async () => {
  const label = line('Geburtsdatum', 80, 700);
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (Geburtsdatum) Tj 0 -34 Td (Ort) Tj 400 34 Td (Frau) Tj ET');
  const field = { Type: 'Annot', Subtype: 'Widget', FT: 'Tx', Rect: [70, 680, 560, 698] };
  document.getPage(0).node.set(PDFName.of('Annots'), document.context.obj([field] as never));
  const typed = 'datum und alles andere, was wir von dir und deinen Kindern noch wissen müssen';
  await typeOver(document, [label], 'datum', typed).catch(() => undefined);
  // Finds words on baselines from 670 to 699, which takes in the field's whole height of 680 to
  // 698. "Ort" at 666 falls just outside, so the list has to be empty whether the label was
  // changed or the edit refused.
  expect((await wordsOf(document)).filter((word) => / \d+,6[789]\d$/.test(word))).toEqual([]);
});

/** Two boxes to fill in, close below the prose. */
const FORM =
  'BT /F1 12 Tf 1 0 0 1 80 642 Tm (Ort) Tj 1 0 0 1 220 642 Tm (Datum) Tj ET 70 612 120 24 re S 210 612 120 24 re S';

// The frame ends at 660, above where a fourth line at the usual distance would stand. In the
// second case a box lies above the prose too, which makes the prose part of the form. Only in the
// last case does the form merely follow the text and may be moved.
test.each([
  ['in its frame leaves', '70 660 250 60 re S', true],
  ['between its boxes leaves', '70 740 250 24 re S', true],
  ['above it takes along', '', false],
])('a longer text %s the rest of a form', async (_, drawn, stays) => {
  const document = await pageWith(`${drawn} ${content} ${FORM}`);
  await typeOver(document, lines, 'zehn', MORE);
  expect((await drawnWords(document)).map(({ text }) => text)).toContain('Wörter');
  expect(contentOf(document).includes(`${drawn} BT`) || !drawn).toBe(true);
  // The form is searched for as one unbroken string, so a single changed coordinate in it counts
  // as moved.
  expect(contentOf(document).includes(FORM)).toBe(stays);
});

test('a longer letter takes its blank space before it moves the slip to be sent back', async () => {
  const slip = '0 420 m 600 420 l S BT /F1 12 Tf 1 0 0 1 80 400 Tm (Antwort) Tj ET';
  // Labels and boxes are both lowered by 262, which keeps the form's shape but puts it below the
  // line at 420. The blank between "Gruss" and that line is large enough for the letter to grow
  // without touching the slip.
  const answer = `${slip} ${FORM.replaceAll(' 642 ', ' 380 ').replaceAll(' 612 ', ' 350 ')}`;
  const document = await pageWith(`${content.replace(/ ET$/, '')} 0 -28 Td (Gruss) Tj ET ${answer}`);
  await typeOver(document, lines, 'zehn', MORE);
  expect(await wordsOf(document)).toContain('Gruss 80,630');
  expect(contentOf(document)).toContain(answer);
});

test('the top of a table close below a paragraph is no underline, and makes room for a further line', async () => {
  const table = 'BT /F1 12 Tf 1 0 0 1 90 660 Tm (Miete) Tj 1 0 0 1 140 660 Tm (700) Tj ET';
  // The table's top lies 3.8 below the baseline at 672, where an underline could be as well. Taken
  // for one it would stay with the old words; as a border it goes down by 14 to 654.2.
  const document = await pageWith(`${content} 89 668.2 m 145 668.2 l S ${table}`);
  await typeOver(document, lines, 'zehn', MORE);
  expect(contentOf(document)).toContain('89 654.2 m 145 654.2 l');
});

test('a list whose last rows are still free is no form: its rows grow', async () => {
  const rows = ['Aufgabe', 'Halle buchen', 'Kuchen', '', '', ''];
  const drawn = rows.map((text, row) => {
    // A row without a task gets an empty name too, but still its number and its three boxes. Such
    // rows look like boxes to fill in, and must not make the whole list count as a form that stays
    // in its place.
    const [number, who] = [row ? String(row) : 'Nr.', text && 'Anna'];
    const y = 700 - 20 * row;
    const cells = [60, 100, 220].map((x, column) => `${x} ${y - 6} ${[40, 120, 80][column]} 20 re S`);
    return `${cells.join(' ')} BT /F1 12 Tf 1 0 0 1 65 ${y} Tm (${number}) Tj 1 0 0 1 105 ${y} Tm (${text}) Tj 1 0 0 1 225 ${y} Tm (${who}) Tj ET`;
  });
  const document = await pageWith(drawn.join(' '));
  await typeOver(document, [line('Halle buchen', 105, 680)], 'buchen', 'und Saal für das Fest und die Probe buchen');
  const words = await wordsOf(document);
  expect(words.find((word) => word.startsWith('Halle'))).toBe('Halle 105,680');
  expect(words.find((word) => word.startsWith('Kuchen'))).not.toBe('Kuchen 105,660');
});
