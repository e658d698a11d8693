/*
 * Redacts small generated pages, exports them and compares the text, in which a sign has to stand
 * wherever something is gone. The rectangles are matched by hand to the positions of the words, so
 * moving a text means moving its rectangle as well. Expected texts use slashes for the bounds of
 * paragraphs, lines and cells, which lets one helper serve several formats.
 */
import { expect, test } from 'vitest';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { redactBytes } from '../../protection/redaction/redact-bytes.ts';
import { addRedactionMark, type RedactionMarkOptions } from '../../protection/redaction/redaction-marks.ts';
import { bytesOf, partOf, pdfOf, textAt } from '../export-fixture.ts';
import { exportPages, type PageFormat } from '../export-pages.ts';

/**
 * Baselines 15 points apart form the middle paragraph; the 30 points before and after it set off
 * greeting and close.
 */
const LINES = [
  textAt('Sehr geehrte Frau Doktor,', 60, 730),
  textAt('Frau Mustermann klagt seit gestern', 60, 700),
  textAt('sehr stark, wie auch Herr Beispiel es tut,', 60, 685),
  textAt('und Mustermann', 60, 670),
  textAt('Mit freundlichen Worten', 60, 640),
].join('');

async function redact(bytes: Uint8Array, rects: number[][], look?: Partial<RedactionMarkOptions>) {
  const doc = await loadPdf(bytes);
  for (const rect of rects) addRedactionMark(doc, 0, { rect }, { reason: '', ...look });
  return (await redactBytes(await savePdf(doc))).bytes;
}

/**
 * These two formats are packages, from which one part is read. The others are decoded as text.
 */
const PARTS: Partial<Record<PageFormat, string>> = { docx: 'word/document.xml', xlsx: 'xl/worksheets/sheet1.xml' };

/** With a slash between paragraphs, lines and cells. */
async function textOf(bytes: Uint8Array, format: PageFormat): Promise<string> {
  const { blob } = await exportPages({ bytes, baseName: 'Akte', pageNumbers: [1] }, format);
  const [content, part] = [await bytesOf(blob), PARTS[format]];
  const text = part
    ? partOf(content, part)
    : new TextDecoder().decode(content).replace(/^(?:.|\n)*(?:<body>|---\n)/, '');
  // A run of tags and line breaks becomes a single slash, so empty elements leave no trace.
  // Slashes at either end are dropped.
  return text.replace(/(?:\s*<[^>]*>\s*|\n)+/g, '/').replace(/^\/|\/$/g, '');
}

/**
 * "Mustermann" in the line with its baseline at 700.
 */
const WORD = [91.5, 697, 157, 711];

// Two marks on one word must give one sign, while a block from 660 to 720 gives one for each of
// the three baselines it reaches: 700, 685 and 670.
test.each([
  ['a word', [WORD], 'Frau █████ klagt seit gestern/sehr stark, wie auch Herr Beispiel es tut,/und Mustermann'],
  [
    'a word marked twice',
    [WORD, WORD],
    'Frau █████ klagt seit gestern/sehr stark, wie auch Herr Beispiel es tut,/und Mustermann',
  ],
  [
    'a block over three lines',
    [[100, 660, 150, 720]],
    'Frau M █████ klagt seit gestern/sehr st █████ ch Herr Beispiel es tut,/und Mu █████',
  ],
  [
    'a pair of lines',
    [
      [50, 682, 350, 695],
      [50, 697, 350, 711],
    ],
    '█████/█████/und Mustermann',
  ],
])('text tells where %s was redacted', async (_name, rects, middle) => {
  const bytes = await redact(await pdfOf([{ content: LINES }]), rects);
  expect(await textOf(bytes, 'txt')).toBe(`Sehr geehrte Frau Doktor,/${middle}/Mit freundlichen Worten`);
});

test('signs of earlier redactions stay, and what is written on one stands in its place', async () => {
  const first = await redact(await pdfOf([{ content: LINES }]), [WORD]);
  // The second mark covers the name in the line at 670. Its overlay is real text on the area and
  // appears between two short signs.
  const second = await redact(first, [[82, 667, 150, 681]], { overlay: 'Art. 4' });
  const sentence = 'Frau █████ klagt seit gestern sehr stark, wie auch Herr Beispiel es tut, und █ Art. 4 █';
  expect(await textOf(second, 'html')).toBe(`Sehr geehrte Frau Doktor,/${sentence}/Mit freundlichen Worten`);
  expect(await textOf(first, 'docx')).toContain('Frau █████ klagt');
});

test('a turned page tells it in its own lines', async () => {
  // The text runs up the page and the page's rotation makes it level. The rectangle is `WORD`
  // turned along: 31.5 to 97 points from the start of the line, 3 below and 11 above the baseline.
  const content = 'BT /F 12 Tf 0 1 -1 0 60 100 Tm (Frau Mustermann klagt) Tj ET';
  const bytes = await redact(await pdfOf([{ content, rotate: 90 }]), [[49, 131.5, 63, 197]]);
  expect(await textOf(bytes, 'txt')).toBe('Frau █████ klagt');
});

test('a line that is gone from the second column is missed there', async () => {
  const column = (text: string, x: number, y: number) =>
    [1, 2, 3, 4].map((line) => textAt(`${text} in Zeile ${line} der Spalte`, x, y - 14 * line)).join('');
  // The right column sits 2 points lower, so the mark from 667 to 680 spans baselines of both
  // columns, 672 and 670, but only reaches the right one sideways. Its sign belongs after "Rechts
  // 1", not after a line on the left.
  const content = column('Links steht etwas', 60, 700) + column('Rechts auch etwas', 310, 698);
  const bytes = await redact(await pdfOf([{ content }]), [[308, 667, 520, 680]]);
  // Shortens each line to its first word and its number.
  const lines = (await textOf(bytes, 'txt')).split('/').map((line) => line.replace(/ .* (\d) .*/, ' $1'));
  expect(lines.join()).toBe('Links 1,Links 2,Links 3,Links 4,Rechts 1,█████,Rechts 3,Rechts 4');
});

// The single marks end at 194, just before "Erika" at 198. The large one reaches to 250 and takes
// that name too, but stops short of the header and the amounts.
test.each([
  ['one by one', [0, 1, 2].map((row) => [122, 669 - 14 * row, 194, 683 - 14 * row])],
  ['in one go', [[122, 640, 250, 684]]],
])('names redacted %s keep their cells, also beside other words', async (_name, rects) => {
  const rows = ['Nr.', '1', '2', '3'].map((number, row) => {
    const cells = [number, row ? 'Mustermann,' : 'Name', row === 2 ? 'Erika' : '', row ? `${row}5,00` : 'Betrag'];
    return cells.map((cell, at) => textAt(cell, [64, 124, 198, 264][at], 686 - 14 * row)).join('');
  });
  const bytes = await redact(await pdfOf([{ content: rows.join('') }]), rects);
  // Several marks mean that "Erika" is still there.
  const second = rects.length > 1 ? '█████ Erika' : '█████';
  expect(await textOf(bytes, 'xlsx')).toBe(`Nr./Name/Betrag/1/█████/15/2/${second}/25/3/█████/35`);
});
