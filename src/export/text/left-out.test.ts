/*
 * Checks which texts `LeftOut` reports as missing from flowing text, and how a struck price is
 * recognized again in a cell.
 */
import { expect, test } from 'vitest';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { LeftOut } from './left-out.ts';

const turned = (text: string, index: number) =>
  ({ text, origin: [100 + 15 * index, 700], dir: [0, 1], size: 10, width: 10, items: [index] }) as unknown as TextLine;

test('turned numbers are named where there are more than pages have, such as the days of a calendar', () => {
  const named = (...texts: string[]) => {
    const leftOut = new LeftOut();
    leftOut.noteLines('Gedrehter Text', texts.map(turned));
    return leftOut.changes()?.notes;
  };
  // Four numbers exceed the limit of two, so two are named and 4 - 2 = 2 counted; a lone 17 passes
  // as a page number.
  expect(named('01', '02', '03', '04')).toEqual(['Gedrehter Text: „01, 02 und 2 weitere“']);
  expect(named('17')).toBeUndefined();
});

test('a cell that begins with a struck price holds two numbers', () => {
  const leftOut = new LeftOut();
  leftOut.note('Durchstreichung', '199');
  // Only the first word is compared, and another must follow it.
  expect(['199 149 €', '199', '1 199'].map((text) => leftOut.isStruckBefore(text))).toEqual([true, false, false]);
});
