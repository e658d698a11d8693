/*
 * Lays out text items and drawn lines, then joins what withDrawnGaps returns into one string,
 * which shows where underscores went and which item ends its line.
 */
import { expect, test } from 'vitest';
import { withDrawnGaps } from './drawn-gaps.ts';

const line = (x1: number, x2: number, y: number) => ({ x1, x2, y1: y, y2: y + 0.5 });
const item = (str: string, x: number, y: number, hasEOL = false) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f', hasEOL },
  transform: [10, 0, 0, 10, x, y],
});

test('a line drawn into a sentence is a gap to fill in; those below text and of tables are none', () => {
  const items = [
    ...[item('Der', 50, 700), item('frisst viel', 130, 700, true), item('am Tag.', 50, 688)],
    ...[item('Überschrift', 50, 660, true), item('Montag', 50, 640), item('12 €', 150, 640)],
  ];
  const strokes = [
    // In two pieces, as programs underline tabs.
    ...[line(68, 98, 698), line(98, 128, 698), line(185, 215, 698)],
    ...[line(50, 105, 658), line(82, 148, 638), { x1: 82, x2: 82.5, y1: 630, y2: 650 }],
  ];
  const text = withDrawnGaps(items, strokes).map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str));
  // With one underscore for every five points, the joined 60 points give twelve and the 30 points
  // six. The line end moves from 'frisst viel' to the gap behind it.
  expect(text.join('')).toBe('Der ____________ frisst viel ______\nam Tag.Überschrift\nMontag12 €');
});
