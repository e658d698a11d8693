/*
 * Checks where a word to be replaced ends when a raised number directly follows it.
 */
import { expect, test } from 'vitest';
import { readLines } from './edit-engine.ts';
import { wordEndInRuns } from './line-look.ts';
import { line, pageWith } from './text-page-fixture.ts';

test('the raised number behind a word stays where the word is replaced, and goes where it is replaced itself', async () => {
  const document = await pageWith('BT /F1 12 Tf 50 700 Td (Suppe) Tj /F1 7 Tf 5 Ts (1) Tj ET');
  const paragraph = readLines(document, 0, [line('Suppe1', 50, 700, 42)]);
  // Started at 0, "Suppe" ends at 5; started at 5, no word is left before the mark, so 6 stands.
  expect([wordEndInRuns(paragraph, 6, 0), wordEndInRuns(paragraph, 6, 5)]).toEqual([5, 6]);
});
