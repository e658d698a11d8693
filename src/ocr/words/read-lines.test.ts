/** With the engine's answers written down: which page leads it astray depends on the fonts of the machine. */

import { expect, test } from 'vitest';
import { readLines } from './read-lines.ts';

type Reading = Record<string, number>;

/** Words with their confidence, each 40 pixels wide. */
function line(reading: Reading, left: number, y0: number) {
  const bbox = { x0: left, y0, x1: left + 150, y1: y0 + 20 };
  const words = Object.entries(reading).map(([text, confidence], index) => {
    // Words begin 50 pixels apart, so the blank of 10 between them is less than their height of
    // 20, and `groupsOf` keeps a line in one group.
    return { text, confidence, bbox: { ...bbox, x0: left + 50 * index, x1: left + 50 * index + 40 } };
  });
  return { baseline: bbox, bbox, words };
}

/** A page of equal lines that were read in `language`, and that read as `alone` on their own. */
async function read(language: string, inPage: Reading, alone: Reading, count = 1) {
  const lines = Array.from({ length: count }, (_, index) => line(inPage, 30, 10 + 30 * index));
  // The places must read as `placeOf` writes them, such as "30 10 70 30", because a word's
  // language is looked up by that text. No span has a `lang`, so the paragraph's counts.
  const spans = lines
    .flatMap(({ words }) => words)
    .map(({ bbox: { x0, y0, x1, y1 } }) => `<span class='ocrx_word' title='bbox ${x0} ${y0} ${x1} ${y1}; x_wconf 9'>`);
  const hocr = `<p class='ocr_par' lang='${language}'>${spans.join('')}`;
  let readAgain = 0;
  const recognize = async (_: Uint8Array, shows: string) => {
    if (shows === 'line') readAgain++;
    // The picture of a line begins 4 pixels before its words, at 26, so what stands at 4 in it
    // lies at 30 on the page, where the first word was.
    return { hocr, blocks: [{ paragraphs: [{ lines: shows === 'page' ? lines : [line(alone, 4, 4)] }] }] };
  };
  const image = { width: 200, height: 2000, data: new Uint8Array(200 * 2000) };
  const found = await readLines({ languages: ['deu', 'eng'], recognize }, image);
  return { text: found.at(-1)!.words.map(({ text }) => text), readAgain };
}

// "för" is 16 points less sure and is refused, "für" only one, which passes for chance. "let" has
// no letter that an umlaut is taken for, so it isn't read again at all.
test.each<[string, string, Reading, Reading, string[]]>([
  ['lost umlauts come back', 'eng', { fiir: 96, Miinchen: 90 }, { für: 95, München: 96 }, ['für', 'München']],
  ['an unsure one is not believed', 'eng', { for: 96 }, { för: 80 }, ['for']],
  ['nothing else is taken', 'eng', { let: 90 }, { Jet: 96, ä: 96 }, ['let']],
  ['the first language is left alone', 'deu', { schon: 90 }, { schön: 96 }, ['schon']],
])('a second reading: %s', async (_, language, inPage, alone, expected) => {
  expect((await read(language, inPage, alone)).text).toEqual(expected);
});

test('a page that really is English is not read twice, a German one is', async () => {
  // Each second reading is 5 points worse: the first 6 lines are tried, then one in 6, which makes
  // 15 of 60.
  expect((await read('eng', { weather: 96 }, { weather: 91 }, 60)).readAgain).toBeLessThan(20);
  // Here each gains 5 points, which sets the count of vain readings back to zero.
  expect((await read('eng', { Vater: 91 }, { Vater: 96 }, 60)).readAgain).toBe(60);
});

test('the columns of a curved row are read by themselves, and those without words not at all', async () => {
  // The gaps of 80 and 90 pixels exceed the height of 14, so each cell is a group, and only
  // "Kruger" may lack an umlaut.
  const cells = [
    { text: '20.03.', x0: 10, y0: 10 },
    { text: 'Kruger', x0: 150, y0: 18 },
    { text: '-17,20', x0: 300, y0: 26 },
  ].map(({ text, x0, y0 }) => ({ text, confidence: 94, bbox: { x0, y0, x1: x0 + 60, y1: y0 + 14 } }));
  const bbox = { x0: 10, y0: 10, x1: 360, y1: 40 };
  const found = { text: 'Krüger', confidence: 94, bbox: { x0: 4, y0: 4, x1: 64, y1: 18 } };
  let readAgain = 0;
  const recognize = async (_: Uint8Array, shows: string) => {
    const words = shows === 'line' ? [found] : cells;
    if (shows === 'line') readAgain++;
    // With an empty `hocr` the first reading would be returned as it is. Without tags no word has
    // a language, so the line isn't passed over as German.
    return { hocr: ' ', blocks: [{ paragraphs: [{ lines: [{ baseline: bbox, bbox, words }] }] }] };
  };
  const image = { width: 400, height: 60, data: new Uint8Array(400 * 60) };
  const [{ words }] = await readLines({ languages: ['deu', 'eng'], recognize }, image);
  expect([words.map(({ text }) => text), readAgain]).toEqual([['20.03.', 'Krüger', '-17,20'], 1]);
});
