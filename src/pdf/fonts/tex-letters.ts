/**
 * What the letters of older TeX files stand for: their fonts hold small pictures that are named by their code alone
 * ("a255"). The engine reads them in the same way, from the same table.
 */

import TEX_LETTERS from './tex-letters.json' with { type: 'json' };

const { letters, from128, signs, old } = TEX_LETTERS as {
  letters: Record<number, string>;
  from128: string;
  signs: Record<number, string>;
  old: Record<number, string>;
};

const isLetter = (code: number) => (code > 64 && code < 91) || (code > 96 && code < 123);

/** `names` are all that the font gives, by code: a font of signs has no letters. */
export function texLetter(code: number, names: ReadonlyMap<number, string>): string | undefined {
  if (names.get(code) !== `a${code}`) return undefined;
  const codes = [...names.keys()];
  const isOld = codes.some((other) => other > 10 && other < 16) && codes.every((other) => other < 128);
  if (isOld && old[code]) return old[code];
  const hasLetters = codes.some(isLetter);
  if (!hasLetters && signs[code]) return signs[code];
  const isLatin = !hasLetters && code > 159 && code < 191;
  const known = isLatin ? undefined : (letters[code] ?? from128[code - 128]);
  return known ?? (code > 32 ? String.fromCharCode(code) : undefined);
}
