import { expect, test } from 'vitest';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { splitAtBorders } from './cell-texts.ts';
import { line, pageWith } from './text-page-fixture.ts';

test.each([
  ['between two cells', 147, ['-123.45 80 42', 'Summe 152 30']],
  ['through a word', 164, ['-123.45 Summe 80 102']],
  ['between two lines of text', 300, ['-123.45 Summe 80 102']],
])('a border %s', async (_, at, expected) => {
  const document = await pageWith('BT /F1 12 Tf 80 700 Td (-123.45) Tj 72 0 Td (Summe) Tj ET');
  const glyphs = pageGlyphs(readPageRuns(document, document.getPage(0)));
  const whole: TextLine = { ...line('-123.45 Summe', 80, 700, 102), items: [0], fontName: 'F1' };
  const lines = splitAtBorders([whole], { horizontal: [], vertical: [{ at, from: 600, to: 750 }] }, () => glyphs);
  expect(lines.map(({ text, origin, width }) => `${text} ${origin[0]} ${width}`)).toEqual(expected);
});
