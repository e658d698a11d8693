import { expect, test } from 'vitest';
import { modifyPdf } from '../pdf/document.ts';
import type { Rect } from '../pdf/geometry/rect.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { SCAN, scannedPdf } from './scan-fixture.ts';
import { addOcrTextLayers } from './text-layer.ts';
import { findUnreadLines } from './unread-lines.ts';

const { left, top, size, height } = SCAN;
const LINES = ['Name und Anschrift', 'yusuf@example.com', 'Mit besten Wünschen'];

test.each([
  [[0, 1, 2], []],
  [[0, 2], [1]],
])('of a scan with the recognised lines %j, the unread ones are %j', async (read, unread) => {
  const baselineOf = (row: number) => height - top - row * size * 1.5;
  const words = read.map((row) => {
    const baseline = baselineOf(row);
    const rect: Rect = [left, baseline, left + 170, baseline + size];
    return { text: LINES[row], confidence: 90, x0: left, x1: left + 170, baseline, size, rect };
  });
  const bytes = await modifyPdf(await scannedPdf([{ lines: LINES }]), (doc) =>
    addOcrTextLayers(doc, [{ page: 1, turn: 0, words, confidence: 90, isIllegible: false }]),
  );
  const proxy = await openRenderDocument(bytes);
  const found = await findUnreadLines(proxy, 1);
  await proxy.loadingTask.destroy();
  const rows = found.map(([x1, y1]) => [Math.abs(x1 - left) < 3, Math.round((height - top - y1) / (size * 1.5))]);
  expect(rows).toEqual(unread.map((row) => [true, row]));
});
