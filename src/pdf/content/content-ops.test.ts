/*
 * Checks that page content splits into operations with exact byte ranges and that numbers are
 * written as plain decimals. `parse` turns operations into short lines for the table of syntax
 * cases; the range tests cut the source by `start` and `end` instead, which works because each of
 * its characters is one byte.
 */
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import type { ContentOperand } from './content-lexer.ts';
import { parseContentOps } from './content-ops.ts';
import { formatPdfNumber, serializeOperand } from './content-write.ts';
import { spliceContent } from './page-content.ts';

/** Operations in short: operands as they would be written back, strings as text. */
function parse(content: string): string[] {
  const short = (operand: ContentOperand): string => {
    if (operand.type === 'string') return `'${String.fromCharCode(...operand.bytes)}'`;
    return operand.type === 'array' ? `[${operand.items.map(short).join(' ')}]` : serializeOperand(operand);
  };
  const ops = parseContentOps(encodeLatin1(content));
  return ops.map(({ operator, operands }) => [...operands.map(short), operator].join(' '));
}

// Operands without an operator yield nothing, hence the empty list for the open string. In the hex
// case the last 6 is paired with 0, and 0x60 is a backtick. In the first dictionary 2 and 3 are
// read as key and value and dropped, as 2 is no name.
test.each([
  ['nothing but blanks and comments', ' \n% q\r ', []],
  ['escapes', '(a\\)b\\101\\\r\nc\\\\(d)\\n) Tj', ["'a)bAc\\(d)\n' Tj"]],
  ['an open string', '(abc', []],
  ['hex with blanks and an odd digit', '<48 65 6C6> Tj', ["'Hel`' Tj"]],
  ['names with escapes', '/A#20B gs /a#2fb gs', ['/A#20B gs', '/a#2fb gs']],
  ['every kind of number', '5. -.5 +3 007.25 m', ['5 -0.5 3 7.25 m']],
  ['words that only look like numbers', '1e3 2 m --2 w', ['1e3', '2 m', '--2', 'w']],
  [
    'a dictionary with values that have no key',
    '/P << /K 1 2 3 /B true /N null >> BDC',
    ['/P <</K 1 /B true /N null>> BDC'],
  ],
  ['a dictionary key that needs escapes', '/P << /a#20b 1 >> BDC', ['/P <</a#20b 1>> BDC']],
  ['an operator inside an array', '[1 (a) Tj 2] TJ', ["[1 'a' 2] TJ"]],
  ['operands without an operator at the end', 'q 1 0 0 1 0 0 cm 5 6', ['q', '1 0 0 1 0 0 cm']],
  ['stray brackets', ') ] > q', [')', ']', '>', 'q']],
])('reads %s', (_, content, expected) => {
  expect(parse(content)).toEqual(expected);
});

test('keeps byte ranges exact behind comments and inline images', () => {
  // Without a colour space the length is unknown, so the end is searched for; the `EI` behind x
  // has no blank before it and doesn't count.
  const image = 'BI /W 2 /H 2 /BPC 8 ID xEIy\x00\xff EI';
  const content = `q % first (\n/F1 12 Tf ${image}\n(a) Tj%x\n Q`;
  const bytes = encodeLatin1(content);
  const ranges = parseContentOps(bytes).map(({ start, end }) => content.slice(start, end));
  expect(ranges).toEqual(['q', '/F1 12 Tf', image, '(a) Tj', 'Q']);

  const [, font, drawn] = parseContentOps(bytes);
  const edits = [
    { ...drawn, text: '' },
    { start: font.start, end: font.start, text: 'ü ' },
  ];
  const changed = spliceContent(bytes, edits);
  const expected = encodeLatin1(content.replace(image, '').replace('/F1', 'Ã¼ /F1'));
  expect(changed).toEqual(expected);
});

// The entries give the length: 16 pixels of 1 bit in 2 rows are 4 bytes, 2 pixels of 3 × 8 bits
// are 6, which takes in the first `EI`.
test.each([
  ['no blank before its end', 'BI /W 16 /H 2 /IM true ID abcdEI'],
  ['an end among its pixels', 'BI /W 2 /H 1 /CS /RGB /BPC 8 ID a EI b\nEI'],
])('reads on behind a picture with %s', (_, image) => {
  // The last `EI` is bait: a mere search for the first picture's end would run on to it and
  // swallow `Q` and `Tj`.
  const content = `${image} Q (a) Tj\nEI `;
  const ranges = parseContentOps(encodeLatin1(content)).map(({ start, end }) => content.slice(start, end));
  expect(ranges).toEqual([image, 'Q', '(a) Tj', 'EI']);
});

test('never fails, whatever the bytes are', () => {
  let seed = 7;
  const random = () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed;
  };
  const pieces = [
    '(',
    ')',
    '<',
    '>',
    '<<',
    '>>',
    '[',
    ']',
    '/',
    '#',
    '\\',
    'BI',
    'ID',
    ' EI',
    'q',
    '1',
    '.',
    ' ',
    '%',
    '\n',
    'ÿ',
  ];
  for (let round = 0; round < 500; round++) {
    const content = Array.from({ length: 60 }, () => pieces[random() % pieces.length]).join('');
    let end = 0;
    for (const op of parseContentOps(encodeLatin1(content))) {
      expect(op.start).toBeGreaterThanOrEqual(end);
      expect(op.end).toBeGreaterThan(op.start);
      end = op.end;
    }
    expect(end).toBeLessThanOrEqual(content.length);
  }
  // Past 100 levels a bracket is read as a stray word; one stack frame for each bracket would
  // overflow here.
  expect(parseContentOps(encodeLatin1(`${'['.repeat(200_000)} q`)).length).toBeGreaterThanOrEqual(0);
});

// From 1e21 on, JavaScript's own text for a number has an exponent, which PDF syntax doesn't know.
// -0.00004 rounds to zero at four places and is written without its sign.
test.each([
  [3, '3'],
  [0.123456, '0.1235'],
  [-0.00004, '0'],
  [2.5, '2.5'],
  [-0.0001, '-0.0001'],
  [1e21, '1000000000000000000000'],
  [Number.NaN, '0'],
])('writes %d as %s', (value, text) => {
  expect(formatPdfNumber(value)).toBe(text);
});
