/**
 * Patches of the engine's worker for texts set in TeX. Fonts with letters drawn as small pictures name a letter only by its
 * code ("a255"), and the engine reads it as if Latin-1: "Weiÿmüller" for "Weißmüller", and nothing for "ffi". Its fonts for
 * the euro call that sign "e" or "¤". Where a letter is said to read "SS", its glyph takes the place of the "S" in the font
 * that people type in.
 */

import { readFileSync } from 'node:fs';
import { find, pattern } from './engine-patterns.mjs';

export const TEX_LETTERS = JSON.parse(
  readFileSync(new URL('../src/pdf/fonts/tex-letters.json', import.meta.url), 'utf8'),
);

export function withTexLetters(worker) {
  // Where TeX's codes differ from Latin-1: the ligatures of its old encoding and of the one in use, and the letters for
  // names of people from Poland, Turkey or Bohemia. The font of signs has no letters. It holds the euro where the others
  // have the pound, and "²", "³", "°" and the like where Latin-1 does. The old encoding, which ends at 127, has the dots of
  // an "ü" where the other one has a hyphen.
  const { letters: texts, from128, signs, old } = TEX_LETTERS;
  const letters = { ...texts, ...Object.fromEntries(Array.from(from128, (letter, index) => [128 + index, letter])) };
  const [start, name] = find(worker, pattern('switch(ID[0]){case"G":3===ID.length'));
  const [, found, code] = find(worker, pattern('case"T_h":ID.set(+ID,ID.replaceAll("_",""))'));
  const [, properties] = find(worker, pattern('return this._simpleFontToUnicode(ID,!0)'));
  const read = `if (${properties}.type === 'Type3' && ${name} === 'a' + ${code}) {
      const hasLetters = [...${properties}.differences].some(([one]) => one > 64 && one < 123 && (one < 91 || one > 96));
      const isLatin = !hasLetters && ${code} > 159 && ${code} < 191;
      const codes = [...${properties}.differences].map(([one]) => +one);
      const isOld = codes.some((one) => one > 10 && one < 16) && codes.every((one) => one < 128);
      const text = (isOld && ${JSON.stringify(old)}[${code}]) || (!hasLetters && ${JSON.stringify(signs)}[${code}]) || (!isLatin && ${JSON.stringify(letters)}[${code}]);
      if (text) {
        ${found}.set(+${code}, text);
        continue;
      }
    }`;
  const [building, font] = find(worker, pattern('async buildToUnicode(ID){'));
  const [, map] = find(worker, pattern('return new ID(this._simpleFontToUnicode(ID))'));
  const readEuro = `const euro = /\\bTeX-fey/.test(${font}.name) ? 101 : /\\bMarVoSym/.test(${font}.name) ? 164 : 0;
    if (euro && !${font}.composite) {
      const { constructor } = this._simpleFontToUnicode(${font});
      const texts = new constructor();
      texts.set(euro, '€');
      ${font}.hasIncludedToUnicodeMap = true;
      return new ${map}(texts);
    }`;
  const [firstLetter, glyphText, ligatures] = find(worker, pattern('ID=ID.get(ID)||ID.codePointAt(0)'));
  return worker
    .replace(start, () => read + start)
    .replace(building, () => building + readEuro)
    .replace(firstLetter, () => `${glyphText}=${ligatures}.get(${glyphText})`);
}

/**
 * Fonts name the variants of a letter after it, such as "one.os" for an old-style 1, or "f_i.alt". The engine has no text for
 * these: dates and amounts set in such digits could neither be found nor copied.
 */
export function withLetterVariants(worker) {
  const [read, , names, glyph, , texts, code] = find(
    worker,
    pattern('let ID=ID[ID];if(void 0!==ID){ID.set(+ID,String.fromCharCode(ID));continue}'),
  );
  return worker.replace(
    read,
    () => `if (/^[^.]+\\../.test(${glyph}) && ${names}[${glyph}] === undefined) {
      const letters = ${glyph}.split('.')[0].split('_').map((name) => ${names}[name]);
      if (letters.every(Boolean)) {
        ${texts}.set(+${code}, String.fromCharCode(...letters));
        continue;
      }
    }${read}`,
  );
}
