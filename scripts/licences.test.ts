/*
 * Checks the assembled licence text for samples from packages, their dependencies and the data
 * folder.
 */
import { expect, test } from 'vitest';
import { licenceText } from './licences.mjs';

test('the licences of libraries, of what these need, of fonts and of data are all there', () => {
  const text = licenceText();
  for (const part of ['pdfjs-dist 6', 'scheduler ', 'LICENSE_FOXIT', 'liberation', 'manrope', 'Apache License']) {
    expect(text.includes(part), part).toBe(true);
  }
  // Development tools stay out unless listed as bundled.
  expect(text.includes('vitest ')).toBe(false);
});
