import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { savePdf } from '../../pdf/document.ts';
import { numberedPages } from '../pages-fixture.ts';
import { splitBySize } from './split-document.ts';
import { planSplit, type SplitChoice } from './split-plan.ts';

function plan(choice: Partial<SplitChoice>, outline: object[] = []) {
  const proxy = {
    numPages: 10,
    // References carry their page index as `num`, and "hinten" is the only name that leads
    // anywhere.
    getOutline: async () => outline,
    getDestination: async (name: string) => (name === 'hinten' ? [{ num: 8 }] : null),
    getPageIndex: async ({ num }: { num: number }) => num,
  };
  return planSplit('B.pdf', proxy as never, {
    mode: 'every',
    every: '1',
    ranges: '',
    size: '10',
    selected: [],
    ...choice,
  });
}

// The cases include starts out of order, overlapping ranges, an empty piece between semicolons, an
// open end and a single range, which is allowed to give one part.
test.each<[Partial<SplitChoice>, number[][]]>([
  [{ every: '3' }, [[0, 1, 2], [3, 4, 5], [6, 7, 8], [9]]],
  [
    { mode: 'selected', selected: [8, 0, 4] },
    [
      [0, 1, 2, 3],
      [4, 5, 6, 7],
      [8, 9],
    ],
  ],
  [
    { mode: 'ranges', ranges: '1-3; 2, 5;; 9-' },
    [
      [0, 1, 2],
      [1, 4],
      [8, 9],
    ],
  ],
  [{ mode: 'ranges', ranges: '2' }, [[1]]],
])('%j', async (choice, lists) => {
  expect(await plan(choice)).toEqual({
    parts: lists.map((pages, index) => ({ name: `B (Teil ${index + 1}).pdf`, pages })),
  });
});

test.each<[Partial<SplitChoice>, string]>([
  [{ every: '0' }, 'nach wie vielen Seiten'],
  [{ every: '10' }, 'nur ein Teil'],
  [{ mode: 'selected' }, 'Wähle die Seiten'],
  [{ mode: 'selected', selected: [0] }, 'nur ein Teil'],
  [{ mode: 'bookmarks' }, 'keine Lesezeichen'],
  [{ mode: 'ranges', ranges: ' ; ' }, 'Gib die Teile an'],
  [{ mode: 'size', size: '' }, 'wie groß ein Teil'],
])('%j is refused', (choice, message) => expect(plan(choice)).rejects.toThrow(message));

// The outline runs from back to front, so the order of the parts shows the sorting. The dead
// bookmark leaves no trace.
test('parts at bookmarks carry their titles', async () => {
  const outline = [
    { title: '???', dest: 'hinten' },
    { title: 'tot', dest: 'fehlt' },
    { title: 'Kapitel 1: Einleitung', dest: [2] },
  ];
  expect(await plan({ mode: 'bookmarks' }, outline)).toEqual({
    parts: [
      { name: 'B - Anfang.pdf', pages: [0, 1] },
      { name: 'B - Kapitel 1 Einleitung.pdf', pages: [2, 3, 4, 5, 6, 7] },
      { name: 'B - Teil.pdf', pages: [8, 9] },
    ],
  });
  expect(await plan({ mode: 'size', size: ' 2,5' })).toEqual({ limit: 2_621_440, sizeText: '2,5' });
});

test('parts by size are as long as they can be, and a page that is too large stands alone', async () => {
  // Page contents in thousands of bytes. Under the limit of 55,000 the first part is tried with 1,
  // 2, 4, 8, 6 and 5 pages, and 5 is the longest that fits.
  const kilobytes = [10, 10, 10, 10, 10, 10, 10, 90, 10, 10, 10];
  const doc = await numberedPages(kilobytes.length);
  for (const [index, { node }] of doc.getPages().entries()) {
    node.set(PDFName.Contents, doc.context.register(doc.context.stream(' '.repeat(kilobytes[index] * 1000))));
  }
  const bytes = await savePdf(doc);
  const parts = await splitBySize(bytes, 55_000);
  expect(parts.map(({ pages }) => pages)).toEqual([[0, 1, 2, 3, 4], [5, 6], [7], [8, 9, 10]]);
  // The third part is the page of 90,000 bytes, which exceeds the limit even alone.
  expect(parts.map((part) => part.bytes.length <= 55_000)).toEqual([true, true, false, true]);
  expect(await splitBySize(bytes, 1e6)).toHaveLength(1);
});
