/*
 * Checks which part of a typeface name is left to be compared with redacted words once the
 * everyday parts of font names are gone.
 */
import { expect, test } from 'vitest';
import { rawDocument } from '../secrets-fixture.ts';
import { programNames } from './program-names.ts';

// "Roman" goes, but "Romano" stays, as a small letter follows.
test.each([
  ['TimesNewRomanPS-BoldMT', []],
  ['ABCDEF+HelveticaNeue-Roman', ['ABCDEF']],
  ['TextorSans-Bold', ['Textor']],
  ['RomanoPro', ['Romano']],
])('of a typeface called %s only its own name may be a secret', async (name, own) => {
  const { doc, page, add } = await rawDocument();
  page('', { Resources: { Font: { F1: add({ Type: 'Font', Subtype: 'Type1', BaseFont: name }) } } });
  expect(
    programNames(doc)
      .fonts.at(-1)
      ?.match(/\p{L}+/gu) ?? [],
  ).toEqual(own);
});
