/*
 * Gives `summarise` one result at a time, with or without a matching exception, and checks the
 * closing count and the flag that fails the sweep.
 */
import { expect, test } from 'vitest';
import { summarise } from './summary.mjs';

/**
 * It matches `hard/a.pdf` by file name and step; the last case changes the step, so the failure is
 * no longer excused.
 */
const KNOWN = [{ file: 'a.pdf', step: 'save', reason: 'its pages are in a circle' }];

test.each([
  ['done', [], '1 ok, 0 broken', false],
  ['refused', [], '0 ok, 0 broken', false],
  ['broken', [], '0 ok, 1 broken', true],
  ['broken', KNOWN, '0 ok, 0 broken', false],
  ['done', KNOWN, '0 ok, 1 broken', true],
  ['not tried', KNOWN, '0 ok, 0 broken', false],
  ['broken', [{ ...KNOWN[0], step: 'sign' }], '0 ok, 1 broken', true],
])('a file that is %s, with the exceptions %j', (outcome, exceptions, lastLine, fails) => {
  const { lines, failed } = summarise(
    [{ path: 'hard/a.pdf', step: 'save', outcome, milliseconds: 1 }],
    exceptions,
    false,
  );
  expect([lines.at(-1), failed]).toEqual([lastLine, fails]);
});
