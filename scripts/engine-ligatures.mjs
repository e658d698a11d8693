/**
 * A patch of the engine's worker for ligatures in files by Ghostscript 10.0, which writes their letters with swapped bytes:
 * "Wich琀椀gste" for "Wichtigste". No text has several signs in a row whose lower bytes are all zero.
 */

import { find, pattern } from './engine-patterns.mjs';

export function withLigatureLetters(worker) {
  const [set, map, code, letters] = find(worker, pattern('ID.set(ID,String.fromCodePoint(...ID))'));
  const areSwapped = `${letters}.length > 1 && ${letters}.every((letter) => letter % 256 === 0 && letter < 0x8000)`;
  const read = `(${areSwapped} ? ${letters}.map((letter) => letter >> 8) : ${letters})`;
  return worker.replace(set, () => `${map}.set(${code},String.fromCodePoint(...${read}))`);
}
