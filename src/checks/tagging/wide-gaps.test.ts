/*
 * Runs `gapCuts` on single `TJ` operations and compares only the number of cuts, not their places.
 */
import { expect, it } from 'vitest';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { gapCuts } from './wide-gaps.ts';

// In the third row -422 gives no cut: it lies 54 and 59 from the others, so it isn't alone.
it.each([
  ['the cells of a row', '[(Druckerpapier) -410 (40)] TJ', 1],
  ['cells far from each other', '[(Posten) -900 (Menge) -905 (Preis)] TJ', 2],
  ['words before a capital that stands nearer', '[(im) -476 ( ) -481 (folgenden) -476 ( ) -422 (Abschnitt)] TJ', 3],
  ['words whose blanks are hardly wider than others', '[(eine) -383 (lange) -375 (Zeile)] TJ', 0],
  ['words of a justified line', '[(eine) -383 ( ) -385 (lange) -381 ( ) -385 (Zeile)] TJ', 0],
])('tells %s apart', (_, content, count) => {
  const bytes = new TextEncoder().encode(content);
  expect(gapCuts(bytes, parseContentOps(bytes))).toHaveLength(count);
});
