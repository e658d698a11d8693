/*
 * Checks that letters drawn late, from a second font, land in the gaps that the first run leaves
 * for them. `shown` turns a pattern into codes and gaps, `at` sets its place, and the test writes
 * the content into a page whose fonts map the codes back to letters. Saved and opened again, the
 * page goes through `measuredTextItems`, and the joined strings must match the text as it is seen.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { writeToUnicode } from '../fonts/to-unicode.ts';
import { openRenderDocument } from '../render-document.ts';
import { measuredTextItems } from './measured-text-items.ts';

/** Each letter is half its size wide. Fonts number their letters, and the mark on the "ễ" has no text. */
const LETTERS = { F1: 'NguyễnThHgam.', F2: 'ịạ☐Світлана' };
const MARK = 'ff';

/** Codes for the letters, and a gap of so many letters for each "_". */
function shown(font: keyof typeof LETTERS, text: string): string {
  const code = (letter: string) => (LETTERS[font].indexOf(letter) + 1).toString(16).padStart(2, '0');
  // In TJ a number moves back by thousandths of the text size, so -500 at size 10 goes 5 ahead,
  // one letter's width.
  const parts = Array.from(text, (letter) => (letter === '_' ? '-500 ' : `<${letter === '~' ? MARK : code(letter)}>`));
  return `/${font} 10 Tf [${parts.join('')}] TJ`;
}

const at = (x: number, operators: string) => `1 0 0 1 ${x} 700 Tm ${operators}`;

// The first case leaves 75 and 80 open: "ị" fills 75, and 80 stays a blank. In the last, "m"
// already stands at 55, so "ị" ends up behind the text.
test.each<[name: string, content: string, text: string]>([
  ['within a word', `${at(50, shown('F1', 'am_Th__Hgn_am'))} ${at(75, shown('F2', 'ị'))}`, 'am Thị Hgn am'],
  ['several in one line', `${at(50, shown('F1', 'Th_mg_n'))} ${at(60, shown('F2', 'ị__ạ'))}`, 'Thịmgạn'],
  ['a whole word', `${at(50, shown('F1', 'am__________am.'))} ${at(65, shown('F2', 'Світлана'))}`, 'am Світлана am.'],
  ['before the line', `${at(60, shown('F1', 'am'))} ${at(50, shown('F2', '☐'))}`, '☐ am'],
  ['a letter of two glyphs', at(50, shown('F1', 'Nguyễ~n').replace(`<${MARK}>`, `250<${MARK}>`)), 'Nguyễn'],
  ['but not over other text', `${at(50, shown('F1', 'am.am'))} ${at(55, shown('F2', 'ị'))}`, 'am.amị'],
])('letters from a substitute font take their places: %s', async (_, content, text) => {
  const doc = await createPdf();
  const page = doc.addPage();
  for (const [name, letters] of Object.entries(LETTERS)) {
    const texts = new Map(Array.from(letters, (letter, index) => [index + 1, letter]));
    const Widths = Array.from({ length: 256 }, (_, code) => (code === 255 ? 0 : 500));
    const font = doc.context.obj({
      ...{ Type: 'Font', Subtype: 'TrueType', BaseFont: `ABCDEF+${name}`, FirstChar: 0, LastChar: 255, Widths },
      ToUnicode: writeToUnicode(doc, texts, 2),
    });
    page.node.setFontDictionary(PDFName.of(name), doc.context.register(font));
  }
  page.node.set(PDFName.of('Contents'), doc.context.register(doc.context.stream(`BT ${content} ET`)));
  const proxy = await openRenderDocument(await savePdf(doc));
  const items = await measuredTextItems(await proxy.getPage(1));
  await proxy.loadingTask.destroy();
  expect(items.map(({ str }) => str).join('')).toBe(text);
  // An item whose letters don't match the drawn glyphs comes back without stops, which its text
  // alone wouldn't show.
  expect(items.filter(({ str, letterStops }) => str.trim() && !letterStops)).toEqual([]);
});
