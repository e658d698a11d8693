/**
 * A patch of the engine's worker for blanks that take no room, as browsers print the places where a word may be divided:
 * "Kas sen bericht" for "Kassenbericht".
 */

import { find, pattern } from './engine-patterns.mjs';

/** The next letter then begins where the one before the blank ended. In some fonts all blanks are that narrow, and stay. */
export function withoutHiddenBlanks(worker) {
  const [same, item] = find(worker, pattern('ID.prevTransform[5];if(ID===ID&&ID===ID)return!0;'));
  const [blank, , width] = find(worker, pattern('ID.translateTextMatrix(ID*ID.textHScale,0)}saveLastChar(" ");'));
  return worker
    .replace(same, () => same.replace('return!0;', `{ if (${item}.blankWidth) resetLastChars(); return true; }`))
    .replace(blank, () => `${blank}${item}.blankWidth = ${width};`);
}
