/**
 * A patch of the engine's worker for ligatures in files by Ghostscript 10.0, which writes their letters with swapped bytes:
 * "Wich琀椀gste" for "Wichtigste". No text has several signs in a row whose lower bytes are all zero.
 */

import { find, pattern } from './engine-patterns.mjs';

/**
 * Of three letters, as in "mittig" and "Stofftasche", the file holds the first and the sum of the others, of which one is
 * the first again. The engine takes some of these sums for half of a sign beyond the basic ones.
 */
function writtenLetters(letters) {
  if (letters.length > 1 && letters.every((letter) => letter % 256 === 0 && letter < 0x8000))
    return letters.map((letter) => letter >> 8);
  const [first, sum] = letters;
  if (letters.length !== 2 || (first !== 0x6600 && first !== 0x7400) || sum < 0xc000 || sum % 256 > 0) return letters;
  const half = (sum - 0x10000) >> 18;
  const letter = first >> 8;
  const sums = sum < 0x10000 ? [sum >> 8] : [0xd8 + half, 0xdc + half];
  const third = sums.map((both) => both - letter).find((code) => 'bfhijklt'.includes(String.fromCharCode(code)));
  return third ? [letter, letter, third] : letters;
}

export function withLigatureLetters(worker) {
  const [set, map, code, letters] = find(worker, pattern('ID.set(ID,String.fromCodePoint(...ID))'));
  return worker.replace(set, () => `${map}.set(${code},String.fromCodePoint(...(${writtenLetters})(${letters})))`);
}
