/*
 * Builds a tiny Type 1 file in memory, encrypted twice as the format asks, and checks that widths
 * can be changed and glyphs dropped without harm to the rest. Results are read back through
 * `readFontFile`, so writer and reader are tested together. The same file is also wrapped in
 * segments and in hexadecimal digits, the two other forms the reader accepts.
 */
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1, joinBytes } from '../../../formats/bytes.ts';
import { createPdf } from '../../document.ts';
import { readFontFile } from './font-file.ts';
import { GLYPH_KEY, type1Cipher, WHOLE_KEY } from './type1-cipher.ts';
import { changeType1Widths, dropType1Glyphs } from './type1-widths.ts';

/** As both formats write small numbers. */
const number = (value: number) => value + 139;
const [STATE_WIDTH, MOVE, END] = [13, 21, 14];

/** A file with the letters A and B, each 100 wide. */
function type1File(): Uint8Array {
  // The four leading zeros are the lead bytes skipped after decryption; four is what the code
  // assumes, as the file states no `lenIV`.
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
  // 612 doesn't fit the one-byte form that 100 has, so the program grows from 11 to 15 bytes and
  // its stated length must follow.
  const changed = changeType1Widths(file, new Map([['A', 612]]))!;
  const doc = await createPdf();
  const held = readFontFile(doc, context.obj({ FontFile: context.register(context.stream(changed.bytes)) }));
  expect(['A', 'B', 'C'].map((name) => held?.widthOfName?.(name))).toEqual([612, 100, undefined]);
  expect(decodeLatin1(changed.bytes)).toMatch(/0000\ncleartomark\n$/);
  expect(changed.lengths.reduce((sum, length) => sum + length)).toBe(changed.bytes.length);
});

function inSegments(file: Uint8Array): Uint8Array {
  const text = decodeLatin1(file);
  const bounds = [0, text.indexOf('eexec\n') + 6, text.indexOf('0000\ncleartomark'), file.length];
  const segments = [1, 2, 1].map((kind, index) => {
    const data = file.subarray(bounds[index], bounds[index + 1]);
    // The length is little-endian in four bytes; only the lower two are filled, so a part must
    // stay below 65,536 bytes.
    return joinBytes([Uint8Array.of(0x80, kind, data.length & 255, data.length >> 8, 0, 0), data]);
  });
  return joinBytes([...segments, Uint8Array.of(0x80, 3)]);
}

function inDigits(file: Uint8Array): Uint8Array {
  const text = decodeLatin1(file);
  const [start, end] = [text.indexOf('eexec\n') + 6, text.indexOf('0000\ncleartomark')];
  const digits = Array.from(file.subarray(start, end), (byte) => byte.toString(16).padStart(2, '0')).join('');
  // At least 64 zeros after white space are needed here, since that is how the reader finds where
  // the digits end.
  const closing = `\n${'0'.repeat(64)}\ncleartomark\n`;
  return encodeLatin1(text.slice(0, start) + digits.replace(/.{64}/g, '$&\n') + closing);
}

test.each([
  ['bytes', type1File()],
  ['segments', inSegments(type1File())],
  ['hexadecimal digits', inDigits(type1File())],
])('in a file of %s, a dropped letter leaves neither its program nor its name', async (_, file) => {
  const { context } = await createPdf();
  const dropped = dropType1Glyphs(file, (name) => name === 'B')!;
  expect(decodeLatin1(dropped.bytes)).toMatch(/^%!PS[\s\S]*0000\ncleartomark\n$/);
  // This also decrypts the plain ending, which gives noise, but a byte depends only on those
  // before it, so the text up to there is right.
  const plain = type1Cipher(dropped.bytes.subarray(dropped.lengths[0]), WHOLE_KEY, 'decrypt');
  expect(decodeLatin1(plain).match(/\/[AB]\b/g)).toEqual(['/B']);
  const doc = await createPdf();
  const held = readFontFile(doc, context.obj({ FontFile: context.register(context.stream(dropped.bytes)) }));
  expect(['A', 'B'].map((name) => held?.widthOfName?.(name))).toEqual([undefined, 100]);
  expect(dropped.lengths.reduce((sum, length) => sum + length)).toBe(dropped.bytes.length);
});
