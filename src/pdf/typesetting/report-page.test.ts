/*
 * Writes reports with `ReportWriter`, saves them and reads the bytes back as text runs with
 * positions, so page breaks are checked on the finished file. Runs come in drawing order, which
 * puts the page label that `finish` adds last on its page.
 */
import { expect, test } from 'vitest';
import { readReportLines } from './report-fixture.ts';
import { ReportWriter, type RowLayout } from './report-page.ts';

const ROW: RowLayout = {
  label: { x: 68, size: 9.5, tone: 'muted' },
  value: { x: 176, width: 363.28, size: 9.5, step: 13.5 },
  gap: 2,
};

const numbered = (count: number) => Array.from({ length: count }, (_, index) => `Zeile ${index + 1}`);

test.each<[string, (report: ReportWriter, text: string) => void]>([
  ['a paragraph', (report, text) => report.text(text, { size: 10 })],
  ['a row', (report, text) => report.row('Grund', text, ROW)],
  ['an item', (report, text) => report.item(text, 'bad', 'Regel 7')],
])('%s longer than a page breaks between its lines and loses none', async (_, write) => {
  const report = await ReportWriter.create('Bericht');
  report.text('Bericht', { size: 20, strong: true });
  write(report, numbered(120).join('\r\n'));
  const pages = await readReportLines(await report.finish());
  expect(pages.map((page) => page.at(-1)?.text)).toEqual(['Seite 1 von 3', 'Seite 2 von 3', 'Seite 3 von 3']);
  const body = pages.flatMap((page) => page.slice(0, -1));
  expect(body.map(({ text }) => text).filter((text) => text.startsWith('Zeile'))).toEqual(numbered(120));
  expect(Math.min(...body.map(({ y }) => y))).toBeGreaterThanOrEqual(86);
  // Title and page label alone would be two runs: a block too long for any page has to start below
  // the title, not on a fresh page.
  expect(pages[0].length).toBeGreaterThan(40);
});

// Three steps of 13.5 and 12 for the note take 52.5 points: from 140 that ends at 87.5, above the
// floor of 86; from 138 at 85.5, so the whole item moves.
test.each([
  [140, 1],
  [138, 2],
])('an item of three lines with a note at %d stays in one piece', async (y, pageCount) => {
  const report = await ReportWriter.create('Bericht');
  report.y = y;
  report.item(numbered(3).join('\n'), 'ok', 'Regel 7');
  const pages = await readReportLines(await report.finish());
  expect(pages).toHaveLength(pageCount);
  // Three lines, the note and the page label; the dot is a path, not text.
  expect(pages[pageCount - 1]).toHaveLength(5);
});

test('a row moves to the next page with its label and wraps within its column', async () => {
  const report = await ReportWriter.create('Bericht');
  // One line, counted as 14 points, would still fit above 86; two would not.
  report.y = 105;
  report.row('Inhaber', `${'Sehr langer Name '.repeat(8)}${'x'.repeat(200)}`, ROW);
  const [first, [label, ...value]] = await readReportLines(await report.finish({ title: 'Protokoll', baseline: 32 }));
  expect(first).toMatchObject([{ text: 'Protokoll · Seite 1 von 2', x: 56, y: 32 }]);
  expect(label).toMatchObject({ text: 'Inhaber', x: 68, y: value[0].y });
  for (const { x, right } of value.slice(0, -1)) {
    expect(x).toBe(176);
    // The column ends at 176 + 363.28 = 539.28.
    expect(right).toBeLessThan(539.4);
  }
});
