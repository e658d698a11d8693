import { expect, test } from 'vitest';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { runsText } from '../rich-text/rich-runs.ts';
import { marksInLines, offsetWithMarks, withMarks } from './line-marks.ts';

const item = (str: string, x: number, y: number, size = 10) => ({
  str,
  transform: [size, 0, 0, size, x, y],
  width: str.length * size * 0.5,
  height: size,
  fontName: 'f',
});

test.each([
  [
    'a footnote mark behind a word',
    [item('Müller', 0, 0), item('1', 30, 3.5, 6), item('schreibt', 36, 0)],
    'Müller1 schreibt',
  ],
  ['an index inside a word', [item('H', 0, 0), item('2', 5, -2, 6), item('O', 8.2, 0)], 'H2O'],
  ['an exponent at the end', [item('12 m', 0, 0), item('2', 20, 3.5, 6)], '12 m2'],
  ['no small text beside the line', [item('Summe', 0, 0), item('netto', 40, 3, 6)], 'Summe'],
  ['no number in front of a footnote', [item('1', 0, 3, 6), item('Siehe dort', 4, 0)], 'Siehe dort'],
])('%s', (_, items, expected) => {
  const all = groupTextLines(items);
  const host = all.find(({ size }) => size === 10)!;
  const marks = marksInLines(all, [host], items);
  const text = runsText(
    withMarks(
      [{ text: host.text }],
      marks.map((mark) => ({ ...mark, look: { text: mark.line.text } })),
    ),
  );
  expect(text).toBe(expected);
  expect(offsetWithMarks(host.text.length + 1, marks)).toBe(text.length + 1);
});
