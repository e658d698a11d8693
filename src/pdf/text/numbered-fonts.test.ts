import { expect, test } from 'vitest';
import {
  countKnownLetters,
  holdUnknownWords,
  knownTexts,
  withDroppedEnds,
  withNumberedFonts,
} from './numbered-fonts.ts';

const items = (...strs: string[]) =>
  strs.map((str) => ({ str, transform: [1, 0, 0, 1, 0, 0], width: 1, height: 1, fontName: 'f1' }));

test.each([
  [
    'numbers its letters',
    ['\u0001\u0002\u0003\u0004 \u0005\u0006', '$,!% &'],
    ['\u0001'.repeat(7), '\u0001'.repeat(6)],
  ],
  ['names its letters like ornaments', ['✁✂✄✆✝', '✞✟✡✌✍'], ['\u0001'.repeat(5), '\u0001'.repeat(5)]],
  ['has ticks', ['✓✓✗', '✓'], undefined],
  ['has digits without letters', ['Summe', '\u0011\u0012\u0013,\u0014'], undefined],
  ['has ligatures of TeX', ['o\u001bnen, \u001cnden', '3,50'], undefined],
  ['has a minus without a letter', ['\u0003', '3,50'], undefined],
  ['is in order', ['3,50 €'], undefined],
])('a font that %s', (_, before, after) => {
  expect(withNumberedFonts(items(...before)).map(({ str }) => str)).toEqual(after ?? before);
});

test('the picture of an unknown word reaches to the next text', () => {
  const [word] = withNumberedFonts(items('\u0001\u0002\u0003'));
  const unknown = { ...word, transform: [10, 0, 0, 10, 100, 0], width: 20 };
  const next = { ...word, str: 'Rest', transform: [10, 0, 0, 10, 125, 0], width: 20 };
  expect(withDroppedEnds(unknown, [next])).toMatchObject({ transform: [10, 0, 0, 10, 75, 0], width: 50 });
});

test('words are unknown until a recognition has written over them', () => {
  const words = withNumberedFonts(items('\u0001\u0002\u0003'));
  const recognised = { ...words[0], str: 'Rat', fontName: 'f2' };
  expect([countKnownLetters(words), countKnownLetters([...words, recognised])]).toEqual([0, 3]);
  expect([holdUnknownWords(words), holdUnknownWords([...words, recognised])]).toEqual([true, false]);
});

test('two amounts whose letters are only numbered alike are no known text', () => {
  expect(knownTexts(items('\u0001\u0002\u0003', '\u0004'))).toMatchObject({
    items: [{ str: '' }, { str: '' }],
    isComplete: false,
  });
  expect(knownTexts(items('3,50'))).toMatchObject({ items: [{ str: '3,50' }], isComplete: true });
});
