/**
 * Letters that an earlier edit wrote in a font of the program, because the text's own lacks them. They are drawn a
 * little smaller or larger to look like the others, which mustn't spread to what is typed later.
 */

import type { Letter } from './line-letters.ts';

/** The object library ends the names of fonts that it adds to a page with a number. */
const ADDED_FONT = /-\d{6,}$/;

/** Shares of the text size. */
const [SMALLEST, LARGEST] = [0.87, 1.13];

export const isStandIn = ({ models: [{ run }] }: Letter) => ADDED_FONT.test(run.font);

/** Gives them the size of the nearest letter in the text's own font. */
export function levelStandIns(letters: readonly Letter[]): void {
  const own = letters.filter((letter) => !isStandIn(letter) && !letter.look.script);
  if (own.length === 0) return;
  for (const letter of letters) {
    if (!isStandIn(letter) || letter.look.script) continue;
    const distance = ({ x }: Letter) => Math.abs(x - letter.x);
    const { size } = own.reduce((best, next) => (distance(next) < distance(best) ? next : best)).look;
    const share = letter.look.size / size;
    if (share > SMALLEST && share < LARGEST) letter.look = { ...letter.look, size };
  }
}
