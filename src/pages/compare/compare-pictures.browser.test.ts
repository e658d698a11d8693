import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { comparePictures, type PageDifference } from './compare-pictures.ts';
import { pairPages } from './page-pairs.ts';
import { pairScans } from './pair-scans.ts';

/** A sheet with a wall and, at that height, the leaf of a door on a scale of 1:50. */
async function plan([width, height]: [number, number], door: number) {
  const doc = await PDFDocument.create();
  const page = doc.addPage([width, height]);
  page.drawLine({ start: { x: 20, y: 20 }, end: { x: width - 20, y: 20 }, thickness: 0.7 });
  page.drawLine({ start: { x: 200, y: door }, end: { x: 250, y: door }, thickness: 0.7 });
  page.drawLine({ start: { x: 200, y: door }, end: { x: 200, y: door + 50 }, thickness: 0.7 });
  const proxy = await openRenderDocument(await doc.save());
  onTestFinished(() => proxy.loadingTask.destroy());
  return proxy;
}

test.each<[string, [number, number], number, boolean]>([
  ['a door that moved on a plan of A1', [2384, 1684], 260, true],
  ['an unchanged plan of A1', [2384, 1684], 200, false],
  ['a hair on a sheet of A4', [595, 842], 200.3, false],
])('%s', async (_, size, door, differs) => {
  const found: PageDifference[] = [];
  const versions = [await plan(size, 200), await plan(size, door)] as const;
  await comparePictures([...versions], [[1, 1]], new AbortController().signal, (difference) => found.push(difference));
  expect(found.map(({ picture }) => picture !== undefined)).toEqual([differs]);
});

test.each<[string, number, string, number, boolean]>([
  ['a 6 for an 8 in small type', 8, 'Summe 1.264,56 EUR', 0, true],
  ['text that another program set a hair beside its place', 10, 'Summe 1.284,56 EUR', 0.25, false],
])('%s', async (_, size, amount, aside, differs) => {
  const bill = async (text: string, by = 0) => {
    const doc = await PDFDocument.create();
    doc.addPage([595, 842]).drawText(text, { x: 100 + by, y: 500 + by, size });
    const proxy = await openRenderDocument(await doc.save());
    onTestFinished(() => proxy.loadingTask.destroy());
    return proxy;
  };
  const found: PageDifference[] = [];
  const versions = [await bill('Summe 1.284,56 EUR'), await bill(amount, aside)] as const;
  await comparePictures([...versions], [[1, 1]], new AbortController().signal, (difference) => found.push(difference));
  expect(found.map(({ picture }) => picture !== undefined)).toEqual([differs]);
});

test('a scan inserted among others is the one that is new, and the others stay paired', async () => {
  const scans = async (...bars: number[]) => {
    const doc = await PDFDocument.create();
    for (const bar of bars) doc.addPage([595, 842]).drawRectangle({ x: 80, y: 700 - 90 * bar, width: 400, height: 60 });
    const proxy = await openRenderDocument(await doc.save());
    onTestFinished(() => proxy.loadingTask.destroy());
    return proxy;
  };
  const versions = [await scans(1, 2, 3), await scans(1, 5, 2, 3)] as const;
  const texts = [Array(3).fill(''), Array(4).fill('')] as const;
  const { signal } = new AbortController();
  expect(await pairScans(versions, pairPages(texts), texts, signal)).toEqual([
    [1, 1],
    [undefined, 2],
    [2, 3],
    [3, 4],
  ]);
});
