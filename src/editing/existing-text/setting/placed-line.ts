/** Letters of a changed text where they will stand. */

import type { SetLetter } from './set-letters.ts';

export interface PlacedLetter {
  letter: SetLetter;
  /** In the text's frame. */
  x: number;
  y: number;
  width: number;
  /** Share of their width that its glyphs keep. */
  squeeze: number;
}

export interface PlacedLine {
  letters: PlacedLetter[];
  /** Blanks behind its end. */
  trailing: PlacedLetter[];
  /** It ends in the middle of a word. */
  isCut?: boolean;
}
