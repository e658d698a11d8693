/*
 * Writes recognised words onto small made-up pages and checks what the PDF then holds, by loading
 * it again or by asking outside programs such as poppler and mutool. The helpers build the input:
 * an empty scan, words with places in points, and a page result tied to its page by object number.
 * Other tests cover what comes before the writing, namely pixels turned into words, nonsense
 * dropped and doubtful words corrected, and the notice about unread pages.
 */
import { type PDFDocument, PDFName, TextRenderingMode } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { changeSoundly } from '../../scripts/judges/changed-document.ts';
import { runJudge } from '../../scripts/judges/judge.ts';
import { fontsNotEmbedded, popplerText } from '../../scripts/judges/pdf-judges.ts';
import { decodeLatin1 } from '../formats/bytes.ts';
import { readPageContent } from '../pdf/content/page-content.ts';
import { coveredPoint } from '../pdf/content/redacted-point.ts';
import { createPdf, loadPdf, modifyPdf, savePdf } from '../pdf/document.ts';
import { uncertainWords, withCorrections } from './review/review.ts';
import { addOcrTextLayers } from './text-layer.ts';
import {
  assessWords,
  type OcrPageResult,
  type OcrWord,
  unreadNotice,
  withoutNonsense,
  wordsFromRecognition,
} from './words/words.ts';

/**
 * By default a word is 60 points wide and stands on the baseline 100 in size 12. Its `rect`
 * reaches from 98, just below the baseline, to 110.
 */
const word = (text: string, x0 = 50, x1 = 110, confidence = 90): OcrWord => {
  return { text, confidence, x0, x1, baseline: 100, size: 12, rect: [x0, 98, x1, 110] };
};

/**
 * `page` counts from 1, `pageIndex` from 0. The layer writer prefers the object number, which
 * stays with the page when others are removed.
 */
const resultFor = (doc: PDFDocument, pageIndex: number, words: OcrWord[]): OcrPageResult => {
  const { objectNumber } = doc.getPage(pageIndex).ref;
  return { page: pageIndex + 1, objectNumber, turn: 0, ...assessWords(words) };
};

/** Like many scanners, it leaves its picture's matrix in force. */
async function scan(pages = 1) {
  const doc = await createPdf();
  for (let index = 0; index < pages; index++) {
    // There is no `q` and `Q` around the `cm`. Text added behind it without shielding would be
    // enlarged 300 times across and 200 times upwards.
    const content = doc.context.register(doc.context.stream('300 0 0 200 0 0 cm'));
    doc.addPage([300, 200]).node.set(PDFName.Contents, content);
  }
  return savePdf(doc);
}

test('poppler finds each word from its left end to its right one, in any alphabet and in fonts fit for the archive', async () => {
  const words = [word('Größe', 20, 80), word('Ĳssel', 100, 150), word('ἀρχή', 170, 230)];
  // The writer stretches each word until its natural width fills `x1 - x0`, so the widths poppler
  // reports must come out as 60, 50 and 60 points.
  const result = await modifyPdf(await scan(), (doc) => addOcrTextLayers(doc, [resultFor(doc, 0, words)]));
  const { stdout } = await runJudge('pdftotext', ['-bbox', 'a.pdf', '-'], { 'a.pdf': result });
  // With `-bbox`, pdftotext gives every word an element with its edges. They are rounded to whole
  // points below, as the stretch is written with limited precision.
  const found = [...stdout.matchAll(/xMin="(.+?)".*xMax="(.+?)".*>(.+)<\/word>/g)];
  expect(found.map(([, x0, x1, text]) => [text, Math.round(+x0), Math.round(+x1)])).toEqual(
    words.map(({ text, x0, x1 }) => [text, x0, x1]),
  );
  expect(await fontsNotEmbedded(result)).toEqual([]);
  expect((await runJudge('mutool', ['draw', '-o', 'a.png', 'a.pdf'], { 'a.pdf': result })).stderr).not.toMatch(
    /font|error/i,
  );
});

test('words follow their page when others are deleted, and an emptied word is left out', async () => {
  const bytes = await scan(3);
  const read = await loadPdf(bytes);
  const results = [
    resultFor(read, 0, [word('eins')]),
    resultFor(read, 1, [word('zwci', 50, 110, 69), word('#', 150, 160, 9)]),
  ];
  // Only the words with confidence 69 and 9 may come first here. If `eins` with its 90 were
  // listed, the corrections would go to the wrong words.
  const [misread, speck] = uncertainWords(results);
  const corrected = withCorrections(results, { [misread.key]: 'zwei', [speck.key]: ' ' });
  // The result for `eins` now names a page that is gone and is skipped. The second result still
  // says page 2, yet must land on what has become the first page.
  const shorter = await modifyPdf(bytes, (doc) => doc.removePage(0));
  // The count is checked inside the change itself, so it holds for each document that `write` is
  // given. The word corrected to a blank is not counted.
  const write = async (doc: PDFDocument) =>
    expect(await addOcrTextLayers(doc, corrected)).toEqual({ words: 1, pages: 1 });
  await changeSoundly(shorter, write, { pages: [0] });
  expect((await popplerText(await modifyPdf(shorter, write), 1)).trim()).toBe('zwei');
});

// Both areas cover the same word. The middle of the W in `Wolf` lies at 102 + 56 / 8 = 109 across
// and 100 + 0.35 * 12 = 104.2 up; on the page turned by 90 that point is (-104.2, 109).
test.each([
  [0, [100, 95, 160, 115]],
  [90, [-115, 100, -95, 160]],
] as const)(
  'what was recognised before its place was redacted is not written (page turned by %i)',
  async (turn, area) => {
    const doc = await loadPdf(await scan());
    const page = doc.getPage(0);
    page.node.set(PDFName.Contents, doc.context.register(doc.context.stream(coveredPoint([[...area]]))));
    // A word goes as soon as the middle of one letter is covered. The neighbours stay: the last
    // middle in `Frau` is at about 89.4 and the first in `zahlt` at 165.8, both outside 100 to
    // 160.
    const result = resultFor(doc, 0, [word('Frau', 50, 95), word('Wolf', 102, 158), word('zahlt', 162, 200)]);
    expect(await addOcrTextLayers(doc, [{ ...result, turn }])).toEqual({ words: 2, pages: 1 });
  },
);

test('a page on which nothing was found is named, and not counted as searchable', async () => {
  const doc = await loadPdf(await scan(2));
  const results = [resultFor(doc, 0, [word('eins')]), resultFor(doc, 1, [])];
  expect(unreadNotice(results)).toBe('Kein Text gefunden: Seite 2.');
  // The second page has no words, so the writer passes over it before it touches the content or
  // raises a count.
  expect(await addOcrTextLayers(doc, results)).toEqual({ words: 1, pages: 1 });
});

// Confidence alone does not decide. The signature has only 20, less than one of the nonsense lines
// with its 30, but it is three letters long, while the block of nonsense has 75 characters.
test('a block of nonsense is left out of a legible page, which is named; a short one may be a signature', () => {
  const box = { x0: 0, y0: 0, x1: 90, y1: 10 };
  const line = (text: string, confidence: number, block: number) => {
    return { baseline: box, bbox: box, block, words: [{ text, confidence, bbox: box }] };
  };
  const [receipt, signature] = [line('Quittung'.repeat(9), 96, 0), line('Mlr', 20, 1)];
  const onItsHead = [line('lawwnuuapuny'.repeat(3), 13, 2), line('uabe]geylauul'.repeat(3), 30, 2)];
  expect(withoutNonsense([receipt, signature, ...onItsHead])).toEqual([receipt, signature]);
  // This line belongs to block 0 again, though block 1 stands between. The lines must come back in
  // their given order, not grouped by block.
  const total = line('Summe', 96, 0);
  expect(withoutNonsense([receipt, signature, total])).toEqual([receipt, signature, total]);
  const result = { page: 3, turn: 0, ...assessWords([word('Quittung')]), isPartlyIllegible: true } as const;
  expect(unreadNotice([result])).toMatch(/^Nur zum Teil lesbar: Seite 3\./);
});

test('a new layer takes the place of the old one and of its font, but not of other text', async () => {
  let bytes = await modifyPdf(await scan(), (doc) => {
    doc.getPage(0).drawText('Stempel', { x: 9, y: 170, size: 9 });
    // As a scanner writes what it recognised.
    doc.getPage(0).drawText('vom Scanner', { x: 50, y: 100, size: 12, renderMode: TextRenderingMode.Invisible });
  });
  // The first round has to remove the scanner's hidden text, the second the layer that the first
  // one wrote.
  for (const text of ['alt', 'neu']) {
    bytes = await modifyPdf(bytes, (doc) => addOcrTextLayers(doc, [resultFor(doc, 0, [word(text)])]));
  }
  // One font belongs to the drawn text and one to the new layer. A third would mean that the old
  // layer's entry had stayed in the resources.
  expect((await loadPdf(bytes)).getPage(0).node.normalizedEntries().Font.keys()).toHaveLength(2);
  expect((await popplerText(bytes)).match(/\S+/g)).toEqual(['Stempel', 'neu']);
});

test('what another program recognised and keeps in a form is replaced too, but not a form that shows something', async () => {
  const bytes = await modifyPdf(await scan(), (doc) => {
    const page = doc.getPage(0);
    const Font = { F: doc.context.obj({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' }) };
    const form = (content: string) => {
      const entries = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 300, 200], Resources: { Font } };
      return page.node.newXObject('Fm', doc.context.register(doc.context.stream(content, entries)));
    };
    // The mode goes to `Tr`: 3 is invisible and 0 is filled, so the same helper makes hidden and
    // visible text.
    const text = (mode: number, y: number, word: string) => `BT ${mode} Tr /F 12 Tf 50 ${y} Td (${word}) Tj ET`;
    // Only the first form may go. The second shows its text, and the third strokes a line beside
    // its hidden word, so it is kept whole and `Rand` can still be found.
    const forms = [
      form(text(3, 100, 'alt')),
      form(text(0, 170, 'Stempel')),
      form(`${text(3, 40, 'Rand')} 9 9 m 20 9 l S`),
    ];
    const drawn = doc.context.stream(forms.map((name) => `q ${name} Do Q`).join(' '));
    page.node.set(PDFName.Contents, doc.context.register(drawn));
  });
  const read = await modifyPdf(bytes, (doc) => addOcrTextLayers(doc, [resultFor(doc, 0, [word('neu')])]));
  // Sorted, since the order in which poppler meets the texts does not matter here. Capitals come
  // before small letters.
  expect((await popplerText(read)).match(/\S+/g)?.sort()).toEqual(['Rand', 'Stempel', 'neu']);
  expect((await loadPdf(read)).getPage(0).node.normalizedEntries().XObject.keys()).toHaveLength(2);
});

test('stretching has limits, and words that cannot be placed leave the page as it is', async () => {
  const doc = await loadPdf(await scan());
  const before = doc.getPage(0).node.toString();
  // Each word fails for another reason: no text, no width, no size. With none left, the page is
  // skipped before anything is added.
  await addOcrTextLayers(doc, [resultFor(doc, 0, [word(''), word('a', 50, 50), { ...word('a'), size: 0 }])]);
  expect(doc.getPage(0).node.toString()).toBe(before);
  // Sixteen letters in one point would need far less than 10 per cent, and one letter across 230
  // points far more than 500, so both limits are reached.
  await addOcrTextLayers(doc, [resultFor(doc, 0, [word('Donaudampfschiff', 50, 51), word('i', 60, 290)])]);
  expect(decodeLatin1(readPageContent(doc, doc.getPage(0)))).toMatch(/3 Tr.* 10 Tz.* 500 Tz/s);
});

// The sloping line has fallen to 110 pixels at the word's left edge, which gives 200 - 110 / 2 =
// 145. The last three lines miss the word, and its box's lower edge, also 110, takes their place.
// A size of 20.5 is 0.82 of a row of 50 pixels, or 25 points.
test.each([
  ['a sloping line', { x0: 0, y0: 100, x1: 200, y1: 120 }, 50, { baseline: 145, size: 20.5 }],
  [
    'a baseline without width, and no row height',
    { x0: 9, y0: 109, x1: 9, y1: 109 },
    0,
    { baseline: 145.5, size: 8.2 },
  ],
  ['a line that runs upwards', { x0: 120, y0: 900, x1: 121, y1: 50 }, 50, { baseline: 145, size: 20.5 }],
  [
    'a line that a bent sheet leads past the word',
    { x0: 0, y0: 86, x1: 200, y1: 86 },
    20,
    { baseline: 145, size: 8.2 },
  ],
  ['the same with smaller words before', { x0: 0, y0: 130, x1: 200, y1: 130 }, 9, { baseline: 145, size: 8 }],
])('pixels become points: %s', (_, baseline, rowHeight, expected) => {
  const bbox = { x0: 100, y0: 90, x1: 160, y1: 110 };
  // The first text must lose the blanks around it, and the second, nothing but a blank, must give
  // no word at all.
  const words = [' Wort ', ' '].map((text) => ({ text, confidence: 80, bbox }));
  const lines = [{ baseline, bbox, rowAttributes: { rowHeight }, words }];
  // Two pixels make a point, and y is flipped because a PDF counts upwards. `closeTo` follows the
  // spread so that it replaces the exact size, which rounding could miss.
  expect(wordsFromRecognition(lines, (x, y) => [x / 2, 200 - y / 2], 2)).toEqual([
    {
      text: 'Wort',
      confidence: 80,
      x0: 50,
      x1: 80,
      rect: [50, 145, 80, 155],
      ...expected,
      size: expect.closeTo(expected.size),
    },
  ]);
});

test('a word that the engine lets reach over the next one ends before it', () => {
  const box = { x0: 0, y0: 0, x1: 200, y1: 20 };
  const words = [
    { text: 'Rechnung', confidence: 96, bbox: { ...box, x1: 130 } },
    { text: 'Nr.', confidence: 96, bbox: { ...box, x0: 103, x1: 130 } },
  ];
  // With this scale a pixel is a point. The first word is cut to 100, short of its neighbour's
  // start at 103, in `rect` as well; the last one has nothing after it and keeps its end at 130.
  const found = wordsFromRecognition([{ baseline: { ...box, y0: 20 }, bbox: box, words }], (x, y) => [x, -y], 1);
  expect(found.map(({ x0, x1, rect }) => [x0, x1, rect[2]])).toEqual([
    [0, 100, 100],
    [103, 130, 130],
  ]);
});
