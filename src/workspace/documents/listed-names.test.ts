import { expect, test } from 'vitest';
import { listedNames } from './listed-names.ts';

test('open documents of one name are told apart by their tabs', () => {
  const docs = ['Brief.pdf', 'Plan.pdf', 'Brief.pdf'].map((name) => ({ name }));
  expect(listedNames(docs)).toEqual(['Brief.pdf (1. Tab)', 'Plan.pdf', 'Brief.pdf (3. Tab)']);
});
