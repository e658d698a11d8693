/*
 * Checks with hand-made text items that captions written last move up to their boxes, and that a
 * page already in order comes back unchanged.
 */
import { expect, test } from 'vitest';
import { withCaptionsInPlace } from './captions-behind-text.ts';

const item = (str: string, x: number, y: number) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f', hasEOL: true },
  transform: [10, 0, 0, 10, x, y],
});
/**
 * With size 10, the box at 150 ends at 158, 2 before "jährlich" and well within the 20 allowed;
 * its middle, 703, is close to that of the text, 703.5.
 */
const box = (x: number, y: number) => ({ x1: x, x2: x + 8, y1: y, y2: y + 8, ticked: false });

test('words beside boxes that were written last are read in their rows', () => {
  const texts = [item('Zahlweise', 50, 700), item('Name', 50, 650)];
  const captions = [item('jährlich', 160, 700), item('monatlich', 260, 700), item('Ich bin einverstanden', 62, 675)];
  const boxes = [box(150, 699), box(250, 699), box(51, 674)];
  const read = withCaptionsInPlace([...texts, ...captions], boxes);
  const text = read.map(({ str, hasEOL }) => str + (hasEOL ? '\n' : '')).join('');
  expect(text).toBe('Zahlweise jährlich monatlich\nIch bin einverstanden\nName\n');
  const inOrder = [...texts, item('Ich stimme zu', 62, 600)];
  expect(withCaptionsInPlace(inOrder, [box(51, 599)])).toEqual(inOrder);
});
