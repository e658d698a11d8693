import { expect, test } from 'vitest';
import { rawDocument } from '../secrets-fixture.ts';
import { blackenedPages } from './blackened-text.ts';

const NAME = 'BT /Helv 12 Tf 100 300 Td (Frau Wolf) Tj ET';
const BAR = '95 295 80 16 re f';

test.each<[string, string, object?]>([
  ['a bar over a name', `${NAME} 0 g ${BAR}`],
  [
    'a bar that begins in the middle of a side',
    `${NAME} 130 295 m 95 295 l 95 311 l 175 311 l 175 295 l 130 295 l h f`,
  ],
  ['black letters on black', `q 0 0 0 rg ${BAR} Q ${NAME}`],
  ['a rectangle drawn as a comment', NAME, { Subtype: 'Square', Rect: [95, 295, 175, 311], IC: [0, 0, 0] }],
  ['a black marker', NAME, { Subtype: 'Highlight', C: [0], QuadPoints: [95, 311, 175, 311, 95, 295, 175, 295] }],
])('%s only covers the text', async (_, content, annot) => {
  const { doc, page, add } = await rawDocument();
  page('');
  page(content, annot ? { Annots: [add(annot)] } : {});
  expect(await blackenedPages(doc)).toEqual([2]);
});

test.each([
  ['white letters on black', `0 g ${BAR} 1 g ${NAME}`],
  ['black letters on white on black', `0 g 0 0 400 400 re f 1 g ${BAR} 0 g ${NAME}`],
  ['a white card on its shadow', `${BAR} 1 g 90 290 m 180 290 l 190 300 l 180 320 l 90 320 l h f 0 g ${NAME}`],
  ['a picture on black', `${BAR} /Card Do ${NAME}`],
  ['a frame', `${NAME} 0 g 0 0 400 400 re 9 9 380 380 re f*`],
  ['a bar cut off beside the text', `${NAME} q 95 200 80 16 re W n 0 0 400 400 re f Q`],
  ['the invisible text of a scan', `3 Tr ${NAME} ${BAR}`],
  ['a bar on the text of another line', `${NAME} 95 270 80 16 re f`],
  ['a yellow marker', `1 1 0 rg ${BAR} 0 g ${NAME}`],
])('%s hides nothing', async (_, content) => {
  const { doc, page } = await rawDocument();
  page(content);
  expect(await blackenedPages(doc)).toEqual([]);
});
