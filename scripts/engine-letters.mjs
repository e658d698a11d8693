/**
 * A patch of the engine's worker for texts set in TeX with letters drawn as small pictures. These fonts name a letter only
 * by its code ("a255"), and the engine reads it as if Latin-1: "Weiÿmüller" for "Weißmüller", and nothing for "ffi".
 */

import { find, pattern } from './engine-patterns.mjs';

export function withTexLetters(worker) {
  // Where TeX's codes differ from Latin-1: first the ligatures of its old encoding, then those of the one in use.
  const letters = {
    ...{ 11: 'ff', 12: 'fi', 13: 'fl', 14: 'ffi', 15: 'ffl' },
    ...{ 16: '“', 17: '”', 18: '„', 19: '«', 20: '»', 21: '–', 22: '—', 25: 'ß' },
    ...{ 27: 'ff', 28: 'fi', 29: 'fl', 30: 'ffi', 31: 'ffl', 127: '-', 159: '§', 255: 'ß' },
  };
  const [start, name] = find(worker, pattern('switch(ID[0]){case"G":3===ID.length'));
  const [, texts, code] = find(worker, pattern('case"T_h":ID.set(+ID,ID.replaceAll("_",""))'));
  const [, properties] = find(worker, pattern('return this._simpleFontToUnicode(ID,!0)'));
  const read = `if (${properties}.type === 'Type3' && ${name} === 'a' + ${code}) {
      const text = ${JSON.stringify(letters)}[${code}];
      if (text) {
        ${texts}.set(+${code}, text);
        continue;
      }
    }`;
  return worker.replace(start, () => read + start);
}
