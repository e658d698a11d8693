/*
 * Holds back the file of the font asked for first and checks that the fonts are still embedded in
 * the order of the calls. A font whose file fails to load in between must not disturb the others.
 */
import { readFile } from 'node:fs/promises';
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createPdf } from '../document.ts';
import { embedSubset } from './embed-subset.ts';

const fileOf = (style: string) =>
  readFile(new URL(`../../../data/fonts/liberation/LiberationSans-${style}.ttf`, import.meta.url));

test('fonts stand in a document in the order that they were asked for, whichever file is there first', async () => {
  const [regular, bold] = await Promise.all(['Regular', 'Bold'].map(fileOf));
  // Loads the bold file for another document, so that it is at hand at once below.
  await embedSubset(await createPdf(), 'early', async () => bold);
  const doc = await createPdf();
  // Becomes the promise's `resolve`, which lets the test choose when the file arrives.
  let arrive = (_: Uint8Array) => {};
  const late = embedSubset(doc, 'late', () => new Promise((resolve) => (arrive = resolve)));
  const early = embedSubset(doc, 'early', async () => bold);
  const missing = embedSubset(doc, 'missing', () => Promise.reject(new Error('offline')));
  await expect(missing).rejects.toThrow('offline');
  // Long enough for a font whose file is there.
  for (let turn = 0; turn < 20; turn++) await setImmediate();
  arrive(regular);
  const [first, second] = await Promise.all([late, early]);
  expect([first.name, second.name]).toEqual(['LiberationSans', 'LiberationSans-Bold']);
  expect(first.ref.objectNumber).toBeLessThan(second.ref.objectNumber);
});
