/*
 * Pins down how runs of text are cleaned, split into paragraphs, raised or lowered, and joined
 * from lines. U+2028 is the line break inside a run throughout, so the expected values show
 * exactly where a break survives and where it goes.
 */
import { expect, test } from 'vitest';
import type { FlowRun } from './flow-document.ts';
import { joinLines, joinRunText, normalizeRuns, shifted, splitLineSeparators } from './flow-runs.ts';

// The first case loses only its outer white space: the two blanks where the runs meet stay, and
// `bold: false` counts as no style, so the runs merge.
test.each<[what: string, runs: FlowRun[], expected: FlowRun[]]>([
  ['neighbours of one style', [{ text: ' Hallo ' }, { text: ' Welt\n', bold: false }], [{ text: 'Hallo  Welt' }]],
  ['another style', [{ text: 'a' }, { text: 'b', bold: true }], [{ text: 'a' }, { text: 'b', bold: true }]],
  [
    'a link beside text',
    [{ text: 'a' }, { text: 'b', link: 'https://b.de' }],
    [{ text: 'a' }, { text: 'b', link: 'https://b.de' }],
  ],
  ['blanks around a line break', [{ text: 'a \u2028 b' }], [{ text: 'a\u2028b' }]],
  ['nothing but white space', [{ text: '\n' }, { text: ' ', bold: true }], []],
])('cleans runs: %s', (_, runs, expected) => {
  expect(normalizeRuns(runs)).toEqual(expected);
});

test('every line of a paragraph becomes one that continues it', () => {
  // Two breaks in a row yield two paragraphs, not three, as the empty line between B and C is
  // dropped. The quote keeps its break.
  const blocks = splitLineSeparators([
    { kind: 'paragraph', align: 'right', runs: [{ text: 'A' }, { text: 'B\u2028\u2028C', bold: true }] },
    { kind: 'quote', runs: [{ text: 'x\u2028y' }] },
  ]);
  expect(blocks).toEqual([
    { kind: 'paragraph', align: 'right', runs: [{ text: 'A' }, { text: 'B', bold: true }] },
    { kind: 'paragraph', align: 'right', runs: [{ text: 'C', bold: true }], continues: true },
    { kind: 'quote', runs: [{ text: 'x\u2028y' }] },
  ]);
});

test('powers stay powers, and formulas formulas', () => {
  // A positive shift raises and a negative one lowers. "rd" and "max" come back whole, never half
  // converted.
  expect(['2', '-3', 'rd'].map((text) => shifted(text, 3))).toEqual(['²', '⁻³', 'rd']);
  expect(['2', 'max'].map((text) => shifted(text, -1))).toEqual(['₂', 'max']);
  expect(shifted('2', 0)).toBe('2');
});

test('empty lines keep the lines of neighbouring cells side by side', () => {
  // Five lines would need four breaks, but the empty last line leaves none behind, so three
  // remain.
  expect(joinRunText(joinLines([[], [{ text: 'a' }], [], [{ text: 'b' }], []]))).toBe('\u2028a\u2028\u2028b');
  expect(joinLines([[], []])).toEqual([]);
});
