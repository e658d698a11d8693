/*
 * Follows redaction marks through a document: written, saved, listed again and removed. The other
 * tests look at the geometry behind them, where a slanted piece is split into small upright areas
 * and the overlapping words of a line count as one, and at the short labels of reasons.
 */
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { savePdf } from '../../pdf/document.ts';
import { rawDocument, survivors } from '../secrets-fixture.ts';
import {
  addRedactionMark,
  countAreas,
  listRedactionMarks,
  REDACTION_REASONS,
  removeRedactionMarks,
  shortReason,
} from './redaction-marks.ts';

test('marks are read back as they were written, foreign ones with sorted corners, and leave without a trace', async () => {
  const { doc, page, add } = await rawDocument();
  // The corners are out of order with a stray 'x' among them, and one colour component is no RGB:
  // expected are [100, 280, 200, 300] and black.
  page('', { Annots: [add({ Subtype: 'Redact', Rect: [200, 300, 'x', 100, 280], IC: [1] })] });
  page('');
  const quads = [
    [10, 30, 90, 30, 10, 20, 90, 20],
    [5, 15, 40, 15, 5, 5, 40, 5],
  ];
  const options = { reason: 'Grund (offen', author: 'Ada', fill: [1, 1, 1] as [1, 1, 1], overlay: '§ 5' };
  const marked = await changeSoundly(await savePdf(doc), (pdf) => addRedactionMark(pdf, 1, { quads }, options), {
    pages: [1],
  });
  const rects = [
    [10, 20, 90, 30],
    [5, 5, 40, 15],
  ];
  expect(listRedactionMarks(marked.doc)).toMatchObject([
    { pageIndex: 0, rects: [[100, 280, 200, 300]], reason: '', fill: [0, 0, 0], overlay: '' },
    { pageIndex: 1, rects, reason: 'Grund (offen', fill: [1, 1, 1], overlay: '§ 5' },
  ]);

  removeRedactionMarks(marked.doc, ({ pageIndex }) => pageIndex === 1);
  // The foreign mark on the first page keeps "Redact" in the file, while the reason of the removed
  // one is gone.
  expect(await survivors(await savePdf(marked.doc), ['Grund', 'Redact'])).toEqual(['Redact']);
});

test('a slanted piece is covered by itself, not by a box that takes its neighbours along', async () => {
  const { doc, page } = await rawDocument();
  page('');
  // A line from (100, 100) to (200, 200), 14 points high.
  addRedactionMark(doc, 0, { quads: [[90, 110, 190, 210, 100, 100, 200, 200]] }, { reason: '' });
  const [{ rects, areas }] = listRedactionMarks(doc);
  const covers = (x: number, y: number) => areas.some(([x1, y1, x2, y2]) => x > x1 && x < x2 && y > y1 && y < y2);
  expect(rects).toEqual([[90, 100, 200, 210]]);
  // Steps along the line and, for each, up to 9 × √2 = 12.7 points away from it, just within the
  // height of 14.
  for (let at = 1; at < 100; at += 1.7)
    for (const up of [1, 5, 9]) expect(covers(100 + at - up, 100 + at + up)).toBe(true);
  // The first two lie in the box of the whole piece but beside the piece itself, (150, 145) only
  // 3.5 points under the line.
  expect([covers(110, 180), covers(150, 145), covers(97, 98)]).toEqual([false, false, false]);
});

test('the words of a scanned line are one area, the next line another', () => {
  const line = (y: number) => [
    [100, y, 140, y + 18],
    [130, y + 1, 146, y + 15],
    [141, y, 200, y + 18],
  ];
  const rects = [...line(500), ...line(484), [300, 500, 340, 518]] as [number, number, number, number][];
  // The lines overlap by 2 points, from 500 to 502, and still count as two; the word at 300 is the
  // third area. The second mark adds one, though its rectangle repeats one of the first.
  expect(countAreas([{ rects }, { rects: rects.slice(0, 1) }])).toBe(4);
});

test('the short form of a reason', () => {
  expect([1, 2, 5].map((index) => shortReason(REDACTION_REASONS[index]))).toEqual([
    'Art. 9 DSGVO',
    'Geschäfts- oder Betriebsge…',
    'Sonstiger Grund',
  ]);
});
