/*
 * Builds small PDF pages from raw content and annotations, and checks which kind of hiding
 * `pagesWithHiding` reports for them. The first two tables expect exactly one kind on one page;
 * the last holds look-alikes that must give an empty list.
 */
import { expect, test } from 'vitest';
import { rawDocument } from '../secrets-fixture.ts';
import { pagesWithHiding } from './blackened-text.ts';

/**
 * With size 12 on baseline 300, the letters are tested at 300 + 0.3 × 12 = 303.6, inside the 295
 * to 311 of `BAR`.
 */
const NAME = 'BT /Helv 12 Tf 100 300 Td (Frau Wolf) Tj ET';
/**
 * Sets no colour itself: a case without a colour operator before it paints black.
 */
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
  // The empty page comes first, so the expected number 2 shows that counting starts at 1 and skips
  // no page.
  page('');
  page(content, annot ? { Annots: [add(annot)] } : {});
  expect(await pagesWithHiding(doc)).toEqual([{ pageNumber: 2, hiding: new Set(['black']) }]);
});

// With "Berg" on top, "Frau" counts as repeated, but the four letters of "Wolf" still exceed the
// minimum of three. The picture case needs its second name at 200: were all letters beneath the
// picture, it would pass for a scan.
test.each<[string, string, string, object?]>([
  ['a white area over a name', `${NAME} 1 g ${BAR} 0 g`, 'cover'],
  ['a white area with another name on it', `${NAME} 1 g ${BAR} 0 g ${NAME.replace('Wolf', 'Berg')}`, 'cover'],
  ['a picture over a name', `${NAME} q 80 0 0 16 95 295 cm /Card Do Q ${NAME.replace('300', '200')}`, 'picture'],
  ['a white text box', NAME, 'cover', { Subtype: 'FreeText', Rect: [95, 295, 175, 311], C: [1, 1, 1] }],
])('%s only covers the text', async (_, content, hiding, annot) => {
  const { doc, page, picture, fonts, add } = await rawDocument();
  const Resources = { Font: fonts, XObject: { Card: picture('0') } };
  page(content, { Resources, Annots: annot ? [add(annot)] : [] });
  expect(await pagesWithHiding(doc)).toEqual([{ pageNumber: 1, hiding: new Set([hiding]) }]);
});

// The frame's two rectangles both contain the letters, and an even number covers nothing.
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
  ['a text painted twice, with its ground between', `${NAME} 1 g ${BAR} 0 g ${NAME}`],
  ['the ground of the whole page', `${NAME} 1 g 0 0 400 400 re f`],
])('%s hides nothing', async (_, content) => {
  const { doc, page } = await rawDocument();
  page(content);
  expect(await pagesWithHiding(doc)).toEqual([]);
});
