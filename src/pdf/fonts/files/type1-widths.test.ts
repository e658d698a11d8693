import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../../formats/bytes.ts';
import { createPdf } from '../../document.ts';
import { readFontFile } from './font-file.ts';
import { GLYPH_KEY, type1Cipher, WHOLE_KEY } from './type1-cipher.ts';
import { changeType1Widths, dropType1Glyphs } from './type1-widths.ts';

/** As both formats write small numbers. */
const number = (value: number) => value + 139;
const [STATE_WIDTH, MOVE, END] = [13, 21, 14];

/** A file with the letters A and B, each 100 wide. */
function type1File(): Uint8Array {
  const program = Uint8Array.of(0, 0, 0, 0, number(7), number(100), STATE_WIDTH, number(1), number(2), MOVE, END);
  const letter = decodeLatin1(type1Cipher(program, GLYPH_KEY, 'encrypt'));
  const glyphs = ['A', 'B'].map((name) => `/${name} ${program.length} RD ${letter} ND`);
  const secret = `1234/Private 2 dict dup begin /CharStrings 2 dict ${glyphs.join('\n')} end mark currentfile closefile\n`;
  const whole = decodeLatin1(type1Cipher(encodeLatin1(secret), WHOLE_KEY, 'encrypt'));
  return encodeLatin1(`%!PS-AdobeFont-1.0: Test\ncurrentfile eexec\n${whole}0000\ncleartomark\n`);
}

test('only the named letter gets another width, and all else stays', async () => {
  const { context } = await createPdf();
  const file = type1File();
  const changed = changeType1Widths(file, new Map([['A', 612]]))!;
  const doc = await createPdf();
  const held = readFontFile(doc, context.obj({ FontFile: context.register(context.stream(changed.bytes)) }));
  expect(['A', 'B', 'C'].map((name) => held?.widthOfName?.(name))).toEqual([612, 100, undefined]);
  expect(decodeLatin1(changed.bytes)).toMatch(/0000\ncleartomark\n$/);
  expect(changed.lengths.reduce((sum, length) => sum + length)).toBe(changed.bytes.length);
});

test('a dropped letter leaves neither its program nor its name', async () => {
  const { context } = await createPdf();
  const dropped = dropType1Glyphs(type1File(), (name) => name === 'B')!;
  const plain = type1Cipher(dropped.bytes.subarray(dropped.lengths[0]), WHOLE_KEY, 'decrypt');
  expect(decodeLatin1(plain).match(/\/[AB]\b/g)).toEqual(['/B']);
  const doc = await createPdf();
  const held = readFontFile(doc, context.obj({ FontFile: context.register(context.stream(dropped.bytes)) }));
  expect(['A', 'B'].map((name) => held?.widthOfName?.(name))).toEqual([undefined, 100]);
  expect(dropped.lengths.reduce((sum, length) => sum + length)).toBe(dropped.bytes.length);
});

test('a file in hexadecimal digits is left alone', () => {
  expect(changeType1Widths(encodeLatin1('%!PS\neexec\n0123456789abcdef'), new Map([['A', 1]]))).toBeUndefined();
});
