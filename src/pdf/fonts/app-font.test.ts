/*
 * Encodes each text whole and sign by sign; both must give the same codes, so no ligature forms.
 */
import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { embedAppFont } from './app-font.ts';

test.each(['§ 3 (c)', 'npm install --save', 'a -> b'])('every sign of "%s" is drawn as itself', async (text) => {
  const font = await embedAppFont(await createPdf());
  // Four hex digits make one code.
  const codes = font.encodeText(text).asString().match(/.{4}/g) ?? [];
  const single = Array.from(text, (sign) => font.encodeText(sign).asString());
  expect(codes).toEqual(single);
});
