import { PDFDocument } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import type { RichRun, TextStyle } from '../rich-text/rich-runs.ts';
import { addOwnText, deleteOwnText, listOwnTexts, updateOwnText } from './own-text.ts';

const style: TextStyle = { font: { family: 'sans', bold: false, italic: false }, size: 11, color: [0, 0, 0] };

async function pageWith(content = ''): Promise<PDFDocument> {
  const document = await PDFDocument.create();
  writePageContent(document, document.addPage(), encodeLatin1(content));
  return document;
}

const contentOf = (document: PDFDocument) => decodeLatin1(readPageContent(document, document.getPage(0)));
const reload = async (document: PDFDocument) => PDFDocument.load(await document.save());

/** Where the runs of the page start, with their size on the page. */
async function placesOf(document: PDFDocument): Promise<number[][]> {
  const saved = await reload(document);
  const { runs } = readPageRuns(saved, saved.getPage(0));
  return runs.map(({ origin, userSize }) => [...origin, userSize].map((value) => Math.round(value * 100) / 100));
}

test('a text comes back as it was written, after saving too', async () => {
  const document = await pageWith('0.5 0 0 0.5 0 0 cm');
  const runs: RichRun[] = [{ text: 'Łódź ' }, { text: '(fett)', bold: true, color: [1, 0, 0] }];
  const layout = { width: 200, leading: 1.5, align: 'center' } as const;
  await addOwnText(document, 0, [100, 700], 'Hallo', style, 0, 'abc');
  await addOwnText(document, 0, [50, 60.5], 'Łódź (fett)', style, 90, 'def', layout, runs);
  expect(contentOf(document)).toContain(
    '/Span <</PARVELA /Text /ID (abc) /Text <FEFF00480061006C006C006F> /X 100 /Y 700 /Size 11 /Family /sans /Bold false ' +
      '/Italic false /Color [0 0 0] /Angle 0>> BDC',
  );
  expect(listOwnTexts(await reload(document))).toEqual([
    { id: 'abc', page: 1, text: 'Hallo', x: 100, y: 700, style, angle: 0, layout: {} },
    { id: 'def', page: 1, text: 'Łódź (fett)', x: 50, y: 60.5, style, angle: 90, layout, runs },
  ]);
  expect((await placesOf(document))[0]).toEqual([100, 700, 11]);
});

test('letters that the standard fonts lack keep the look of the others', async () => {
  const document = await pageWith();
  const serif = { ...style, font: { family: 'serif', bold: false, italic: true } } as const;
  await addOwnText(document, 0, [50, 60], 'Größe Łódź', serif, 0, undefined, {}, [
    { text: 'Größe ' },
    { text: 'Łódź', underline: true },
  ]);
  const saved = await reload(document);
  expect(readPageRuns(saved, saved.getPage(0)).runs.map(({ info }) => info?.baseFont)).toEqual([
    'Times-Italic',
    expect.stringMatching(/LiberationSerif-Italic/),
  ]);
});

test('changing and deleting touch nothing else', async () => {
  const before = 'q 1 0 0 rg 0 0 9 9 re f Q /P <</MCID 0>> BDC EMC';
  const document = await pageWith(before);
  const runs: RichRun[] = [{ text: 'a' }, { text: 'b', underline: true }];
  const id = await addOwnText(document, 0, [10, 20], 'ab', style, 0, undefined, {}, runs);

  expect(await updateOwnText(document, 0, id, { x: 30 })).toBe(true);
  expect(listOwnTexts(document)[0]).toMatchObject({ id, x: 30, y: 20, runs });
  await updateOwnText(document, 0, id, { text: 'neu', style: { size: 20 } });
  expect(listOwnTexts(document)[0]).toMatchObject({ text: 'neu', style: { ...style, size: 20 } });
  expect(listOwnTexts(document)[0].runs).toBeUndefined();

  expect(await updateOwnText(document, 0, id, { text: ' ' })).toBe(true);
  expect(contentOf(document).trim()).toBe(before);
  expect(deleteOwnText(document, 0, id)).toBe(false);
});

test.each([
  [0, [400, 700], 191.2],
  [90, [400, 700], 137.8],
  [180, [200, 700], 196],
  [270, [400, 150], 146],
] as const)('text that runs over the edge of the page breaks there, turned by %s degrees', async (angle, at, width) => {
  const document = await pageWith();
  const [x, y] = at;
  const text = 'Dieser Satz ist länger als der Platz, der bis zum Rand noch bleibt';
  const runs: RichRun[] = [{ text: text.slice(0, 20), bold: true }, { text: text.slice(20) }];
  for (const styled of [undefined, runs]) {
    const id = await addOwnText(document, 0, [x, y], text, style, angle, undefined, {}, styled);
    expect(listOwnTexts(document)[0]).toMatchObject({ text, layout: { width } });
    const saved = await reload(document);
    const { runs: drawn } = readPageRuns(saved, saved.getPage(0));
    expect(new Set(drawn.map(({ origin }) => Math.round(origin[angle % 180 === 0 ? 1 : 0]))).size).toBeGreaterThan(1);
    const { width: right, height: top } = saved.getPage(0).getSize();
    for (const { end } of drawn) {
      expect(Math.min(end[0], end[1], right - end[0], top - end[1])).toBeGreaterThanOrEqual(0);
    }
    deleteOwnText(document, 0, id);
  }
  // What fits or has a width is left alone.
  await addOwnText(document, 0, [x, y], 'Kurz', style, angle);
  await addOwnText(document, 0, [x, y], text, style, angle, undefined, { width: 300 });
  expect(listOwnTexts(document).map(({ layout }) => layout)).toEqual([{}, { width: 300 }]);
});

describe('properties that anyone may have written', () => {
  const read = async (properties: string) =>
    listOwnTexts(await pageWith(`/Span <<${properties}>> BDC EMC EMC /Span <</PARVELA /Text>> BDC`));

  test('fall back to what a plain text has', async () => {
    const [text, ...more] = await read('/PARVELA /Text /ID 5 /Family /Arial /Align /left /L 0 /Color [1 /x] /Bold 1');
    expect(more).toEqual([]);
    expect(text).toEqual({
      id: '',
      page: 1,
      text: '',
      x: 0,
      y: 0,
      style: { ...style, color: [1, 0, 0] },
      angle: 0,
      layout: {},
    });
    expect(await read('/PARVELA /HeaderFooter')).toEqual([]);
  });

  test.each([
    ['[null]', undefined],
    ['{"text":"a"}', undefined],
    ['[broken', undefined],
    [
      '[{"text":"a","family":"x\\" onload=","size":"9","color":[1,2],"script":"<b>","bold":1},7,{"text":"b","size":9,"bold":true}]',
      [{ text: 'a' }, { text: 'b', size: 9, bold: true }],
    ],
  ])('of styled text %s', async (json, runs) => {
    const hex = Array.from(json, (char) => char.charCodeAt(0).toString(16).padStart(2, '0')).join('');
    expect((await read(`/PARVELA /Text /Rich <${hex}>`))[0].runs).toEqual(runs);
  });
});

describe('layout', () => {
  test.each<[string, RichRun[], object, number, number[][]]>([
    ['raised text', [{ text: 'a', script: 'super' }], {}, 0, [[100, 703.85, 7.15]]],
    ['raised text with a size', [{ text: 'a', script: 'super', size: 14 }], {}, 0, [[100, 704.9, 14]]],
    [
      'a big word in the second line',
      [
        { text: 'a\n', bold: true },
        { text: 'b', size: 20 },
      ],
      {},
      0,
      [
        [100, 700, 11],
        [100, 675, 20],
      ],
    ],
    [
      'turned lines',
      [{ text: 'a\nb' }],
      {},
      90,
      [
        [100, 700, 11],
        [113.75, 700, 11],
      ],
    ],
    [
      'a word in two looks stays together',
      [{ text: 'aa a' }, { text: 'a', bold: true }],
      { width: 25 },
      0,
      [
        [100, 700, 11],
        [100, 686.25, 11],
        [106.12, 686.25, 11],
      ],
    ],
    [
      'right-aligned text without kerning',
      [{ text: 'AVAVAV' }],
      { width: 100, align: 'right' },
      0,
      [[155.98, 700, 11]],
    ],
  ])('%s', async (_, runs, layout, angle, places) => {
    const document = await pageWith();
    const text = runs.map((run) => run.text).join('');
    await addOwnText(document, 0, [100, 700], text, style, angle, 'id', layout, runs);
    expect(await placesOf(document)).toEqual(places);
  });

  test('justified lines end at the edge, the last one doesn’t', async () => {
    const document = await pageWith();
    await addOwnText(document, 0, [100, 700], 'eins zwei drei vier fünf', style, 0, 'id', {
      width: 80,
      align: 'justify',
    });
    const saved = await reload(document);
    const { runs } = readPageRuns(saved, saved.getPage(0));
    const ends = new Map(runs.map(({ origin, end }) => [origin[1], end[0]]));
    const [first, last] = [...ends.values()];
    expect(first).toBeCloseTo(180, 1);
    expect(last).toBeLessThan(170);
  });
});

test('text that would run past the bottom of the page is refused', async () => {
  const text = 'eins\nzwei\ndrei';
  await addOwnText(await pageWith(), 0, [50, 40], text, style);
  await expect(addOwnText(await pageWith(), 0, [50, 20], text, style)).rejects.toThrow('unteren Rand');
});

test.each([
  ['plain', {}],
  ['aligned', { align: 'right' }],
] as const)('%s text draws what was pasted without question marks, or is refused', async (_, layout) => {
  const document = await pageWith();
  await addOwnText(document, 0, [10, 700], 'u\u0308\t5\u202f\u200bm', style, 0, 'a', layout);
  expect(contentOf(document)).toContain('<FC2020202035206D> Tj');
  await expect(addOwnText(document, 0, [10, 600], 'Herr 王', style, 0, 'b', layout)).rejects.toThrow('„王“ fehlt');
});
