import { PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { beforeEach, describe, expect, test } from 'vitest';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { shownOperand, walkShownCodes } from '../../pdf/content/text-runs.ts';
import { replaceLineText, replaceParagraphText } from './edit-engine.ts';
import { type LineAnchor, TextEditError } from './run-tools.ts';

/** A page with a font whose letters are all half their size wide. */
async function pageWith(content: string): Promise<PDFDocument> {
  const document = await PDFDocument.create();
  const page = document.addPage([600, 800]);
  const { context } = document;
  const Widths = Array.from({ length: 256 }, () => 500);
  const F1 = context.obj({ Type: 'Font', Subtype: 'TrueType', BaseFont: 'Some', FirstChar: 0, Widths });
  page.node.set(PDFName.Resources, context.obj({ Font: { F1 } }));
  page.node.set(PDFName.Contents, context.register(context.stream(content)));
  return document;
}

const contentOf = (document: PDFDocument) => decodeLatin1(readPageContent(document, document.getPage(0)));

/** Every word in the page's own font with the place where it starts, in content order. */
function wordsOf(document: PDFDocument): string[] {
  const { ops, runs } = readPageRuns(document, document.getPage(0));
  const words: { text: string; x: number; y: number; end: number }[] = [];
  for (const run of runs) {
    walkShownCodes(shownOperand(ops[run.index]), run, (start, width, _advance, code) => {
      const x = run.origin[0] + start;
      const letter = String.fromCharCode(code);
      const last = words.at(-1);
      if (code === 32) return;
      if (last?.y === run.origin[1] && Math.abs(last.end - x) < 0.01)
        Object.assign(last, { text: last.text + letter, end: x + width });
      else words.push({ text: letter, x, y: run.origin[1], end: x + width });
    });
  }
  return words.map(({ text, x, y }) => `${text} ${Math.round(x)},${Math.round(y)}`);
}

const line = (text: string, x: number, y: number, width = text.length * 6, size = 12): LineAnchor => ({
  text,
  origin: [x, y],
  dir: [1, 0],
  width,
  size,
});

describe('one line', () => {
  test('is taken out and written anew; what follows stays byte for byte', async () => {
    const document = await pageWith('BT /F1 12 Tf 72 700 Td (Hello) Tj 0 -14 Td (Next) Tj ET');
    await replaceLineText(document, 0, line('Hello', 72, 700), 'Hi');
    expect(contentOf(document)).toBe(
      `q
BT /F1 12 Tf 72 700 Td [-2500] TJ 0 -14 Td (Next) Tj ET

Q
q
BT
/F1 12 Tf
0 Tc 0 Tw 100 Tz
0 Ts 0 Tr
0 g
1 0 0 1 72 700 Tm <4869> Tj
ET
Q

`,
    );
  });

  const row = '[(Name) -9000 (Betrag) -9000 (Datum)] TJ';
  test.each([
    ['the first cell of a row drawn in one go', row, line('Name', 0, 700), ['Betrag 132,700', 'Datum 276,700']],
    ['a cell in its middle', row, line('Betrag', 132, 700), ['Name 0,700', 'Datum 276,700']],
    ['a cell parted by blanks', '(Name        Ort) Tj', line('Name', 0, 700), ['Ort 72,700']],
    ['text before more text', '(Name) Tj ( und) Tj 60 0 Td (so) Tj', line('Name', 0, 700), ['und 30,700', 'so 60,700']],
    [
      'a line with a raised mark',
      '(Wie) Tj 3.5 Ts /F1 6.5 Tf (1) Tj 0 Ts /F1 12 Tf (da) Tj',
      line('Wie da', 0, 700, 33),
      ['1 18,704'],
    ],
    ['text next to a close neighbour', '(Name) Tj 26 0 Td (Ort) Tj', line('Name', 0, 700), ['Ort 26,700']],
  ])('%s leaves everything else in its place', async (_, shown, anchor, others) => {
    const document = await pageWith(`BT /F1 12 Tf 0 700 Td ${shown} ET`);
    await replaceLineText(document, 0, anchor, 'Neu');
    expect(wordsOf(document)).toEqual([...others, `Neu ${anchor.origin}`]);
  });

  test.each([
    ["14 TL (Alt) '", 'T* [-1500] TJ'],
    ['14 TL 2 1 (Alt) "', '2 Tw 1 Tc T* [-1750] TJ'],
  ])('%s keeps its move and its spacing', async (shown, expected) => {
    const document = await pageWith(`BT /F1 12 Tf 0 714 Td ${shown} ET`);
    await replaceLineText(document, 0, line('Alt', 0, 700), ' ');
    expect(contentOf(document)).toContain(`14 TL ${expected} ET`);
  });

  test('is refused when it is the text layer of a scan or not in the page itself', async () => {
    const document = await pageWith('BT /F1 12 Tf 3 Tr 0 700 Td (Scan) Tj ET');
    const before = contentOf(document);
    await expect(replaceLineText(document, 0, line('Scan', 0, 700), 'x')).rejects.toThrow(/Textebene eines Scans/);
    await expect(replaceLineText(document, 0, line('Scan', 0, 500), 'x')).rejects.toThrow(TextEditError);
    await expect(replaceLineText(document, 0, line('Scan', 0, 700), 'x')).rejects.toThrow(TextEditError);
    expect(contentOf(document)).toBe(before);
  });

  test('keeps the old text when no font has a letter of the new one', async () => {
    const document = await pageWith('BT /F1 12 Tf 0 700 Td (Alt) Tj ET');
    await expect(replaceLineText(document, 0, line('Alt', 0, 700), '語')).rejects.toThrow('„語“');
    expect(wordsOf(document)).toEqual(['Alt 0,700']);
  });
});

describe('a paragraph', () => {
  let document: PDFDocument;
  const lines = [line('aaa bbb ccc', 80, 672), line('Eins zwei', 92, 700), line('drei vier fuenf', 80, 686)];

  beforeEach(async () => {
    document = await pageWith(
      'BT /F1 12 Tf 92 700 Td (Eins zwei) Tj -12 -14 Td (drei vier fuenf) Tj 0 -14 Td (aaa bbb ccc) Tj 0 -20 Td (Rest) Tj ET',
    );
  });

  test.each([
    ['wraps in its old box, the first line indented', {}, '92,700 128,700 80,686 116,686 140,686 80,672'],
    [
      'moves, with other line distances',
      { dx: 10, dy: -5, leading: 20, width: 102 },
      '102,695 138,695 90,675 126,675 150,675 90,655',
    ],
    ['is set to the right of its box', { align: 'right' }, '104,700 140,700 86,686 122,686 146,686 146,672'],
  ] as const)('%s', async (_, layout, places) => {
    await replaceParagraphText(document, 0, lines, 'Lorem ipsum dolor sit amet elit', {}, layout);
    const words = ['Lorem', 'ipsum', 'dolor', 'sit', 'amet', 'elit'];
    const expected = places.split(' ').map((place, index) => `${words[index]} ${place}`);
    expect(wordsOf(document)).toEqual(['Rest 80,652', ...expected]);
  });

  test('keeps its blanks in a font that has none, and leaves that font only for a word it can’t show', async () => {
    const { context } = document;
    const page = document.getPage(0);
    const codes = '2 beginbfrange <41> <5A> <0041> <61> <7A> <0061> endbfrange';
    const ToUnicode = context.register(context.stream(`1 begincodespacerange <00> <FF> endcodespacerange ${codes}`));
    const Widths = Array(256).fill(500);
    const font = { Type: 'Font', Subtype: 'TrueType', BaseFont: 'ABCDEF+Some', FirstChar: 0, Widths, ToUnicode };
    page.node.Resources()!.lookup(PDFName.of('Font'), PDFDict).set(PDFName.of('F1'), context.obj(font));
    await replaceParagraphText(document, 0, lines, 'eins zwei Öl');
    expect(wordsOf(document)).toEqual(['Rest 80,652', 'eins 92,700', 'zwei 119,700', 'Öl 147,700']);
    const others = readPageRuns(document, page).runs.filter(({ font, glyphs }) => font !== 'F1' && glyphs > 0);
    expect(others.map(({ glyphs }) => glyphs)).toEqual([2]);
  });

  test('keeps its font when the editor only rounded its size', async () => {
    const uneven = await pageWith('BT /F1 10.8 Tf 80 700 Td (Text) Tj ET');
    await replaceParagraphText(uneven, 0, [line('Text', 80, 700, 21.6, 10.8)], 'Textil', {}, {}, [
      { text: 'Textil', size: 11 },
    ]);
    expect(contentOf(uneven)).toContain('/F1 10.8 Tf\n');
  });

  test.each([
    ["the page's bold font", 'Some-Bold', ['Some', 'Some-Bold']],
    ["the program's where the page has none", 'Other-Bold', ['Some', 'Helvetica-Bold']],
  ])('keeps its font in justified lines, with a bold word in %s', async (_, pageFont, fonts) => {
    const { context } = document;
    const font = { Type: 'Font', Subtype: 'TrueType', BaseFont: pageFont, FirstChar: 0, Widths: Array(256).fill(500) };
    const page = document.getPage(0);
    page.node.Resources()!.lookup(PDFName.of('Font'), PDFDict).set(PDFName.of('F2'), context.obj(font));
    const heading = context.register(context.stream('BT /F2 12 Tf 80 740 Td (Titel) Tj ET'));
    page.node.set(PDFName.Contents, context.obj([page.node.get(PDFName.Contents)!, heading]));

    const runs = [{ text: 'Lorem ' }, { text: 'ipsum', bold: true }, { text: ' dolor sit amet elit' }];
    await replaceParagraphText(document, 0, lines, 'Lorem ipsum dolor sit amet elit', {}, { align: 'justify' }, runs);
    const saved = await PDFDocument.load(await document.save());
    const { runs: drawn } = readPageRuns(saved, saved.getPage(0));
    const added = drawn.filter(({ origin, glyphs }) => glyphs > 0 && origin[1] > 670 && origin[1] < 710);
    expect(new Set(added.map(({ info }) => info?.baseFont))).toEqual(new Set(fonts));
    const ends = new Map(added.map(({ origin, end }) => [Math.round(origin[1]), end[0]]));
    expect(ends.get(700)).toBeCloseTo(80 + 15 * 6, 1);
    expect(ends.get(686)).toBeCloseTo(80 + 15 * 6, 1);
  });
});
