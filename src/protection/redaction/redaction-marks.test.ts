import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { savePdf } from '../../pdf/document.ts';
import { rawDocument, survivors } from '../secrets-fixture.ts';
import {
  addRedactionMark,
  listRedactionMarks,
  REDACTION_REASONS,
  removeRedactionMarks,
  shortReason,
} from './redaction-marks.ts';

test('marks are read back as they were written, foreign ones with sorted corners, and leave without a trace', async () => {
  const { doc, page, add } = await rawDocument();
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
  expect(await survivors(await savePdf(marked.doc), ['Grund', 'Redact'])).toEqual(['Redact']);
});

test('the short form of a reason', () => {
  expect([1, 2, 5].map((index) => shortReason(REDACTION_REASONS[index]))).toEqual([
    'Art. 9 DSGVO',
    'Geschäfts- oder Betriebsge…',
    'Sonstiger Grund',
  ]);
});
