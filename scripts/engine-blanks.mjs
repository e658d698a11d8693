/** Patches of the engine's worker for blanks that it sees within words. */

import { find, pattern } from './engine-patterns.mjs';

/**
 * Some blanks take no room, as browsers print the places where a word may be divided: "Kas sen bericht" for
 * "Kassenbericht". The next letter then begins where the one before the blank ended. In some fonts all
 * blanks are that narrow, and stay.
 */
export function withoutHiddenBlanks(worker) {
  const [same, item] = find(worker, pattern('ID.prevTransform[5];if(ID===ID&&ID===ID)return!0;'));
  const [blank, , width] = find(worker, pattern('ID.translateTextMatrix(ID*ID.textHScale,0)}saveLastChar(" ");'));
  return worker
    .replace(same, () => same.replace('return!0;', `{ if (${item}.blankWidth) resetLastChars(); return true; }`))
    .replace(blank, () => `${blank}${item}.blankWidth = ${width};`);
}

/**
 * Takes the blanks out of words whose letters are set apart, and gives how far they are, as a share of the text size: 0 for
 * other texts. Each of `steps` is the place of a letter in the text, how far it stands from the one before, and whether a blank
 * is drawn between them. Letters without a step touch the one before. Runs in the worker, so it may use nothing from outside.
 */
function closeSpacedWords(item, steps = []) {
  const [LEAST, WIDEST_ALONE, WIDEST, BLANK, DIVISION] = [0.05, 0.2, 0.5, 0.102, 0.17];
  const before = item.letterGap ?? 0;
  // The last step may lead out of the text.
  const inside = steps.filter(([index]) => index < item.str.length);
  const gaps = inside.flatMap(([, gap, isBlank]) => (isBlank ? [] : gap)).sort((a, b) => b - a);
  const letters = item.str.filter((letter) => letter !== ' ');
  const pairs = letters.length - 1 - (inside.length - gaps.length);
  // A letter from another font stands by itself, within a word.
  if (pairs < 1) return before;
  const usual = gaps[pairs >> 1] ?? 0;
  const isLikeBefore = Math.abs(usual - before) < BLANK;
  // Without drawn blanks, such a gap may stand for one: TeX writes "1 2 3" so.
  const isSure =
    isLikeBefore || steps.some(([, , isBlank]) => isBlank) || letters.every((letter) => /^\p{L}+$/u.test(letter));
  const close = (index) => {
    item.str.splice(index, 1);
    const place = item.str.slice(0, index).join('').length;
    item.gaps = item.gaps?.flatMap(([at, ...ends]) => (at === place ? [] : [[at > place ? at - 1 : at, ...ends]]));
  };
  const isOpen = ([index, , isBlank]) => !isBlank && item.str[index] === ' ';
  if (usual < LEAST && inside.some(([, , isBlank]) => isBlank)) {
    // Where blanks are drawn, a gap narrower than they are is the place where a word may be divided: "Mitglie dern".
    const isInWord = (step) =>
      isOpen(step) && step[1] < DIVISION && /\p{Ll} [\p{Ll}-]/u.test(item.str.slice(step[0] - 1, step[0] + 2).join(''));
    for (const [index] of inside.filter(isInWord).reverse()) close(index);
  }
  if (usual < LEAST || usual > (isSure ? WIDEST : WIDEST_ALONE)) return 0;
  // Short words go by those before them.
  if (pairs < 3 && !isLikeBefore) return 0;
  // Rows of dots, as before page numbers, stand apart on purpose.
  if (/(?:\. *){4}/.test(item.str.join(''))) return 0;
  for (const step of inside.reverse()) if (isOpen(step) && step[1] <= usual + BLANK) close(step[0]);
  return usual;
}

/** The gaps between the letters of spaced text, as headings often have it, are no blanks: "Ta ge so rd nung". */
export function withSpacedWords(worker) {
  const [compared, advance, , item] = find(
    worker,
    pattern(
      'ID<=ID*ID.notASpace&&resetLastChars();if(ID<=ID*ID.trackingSpaceMin)if(shouldAddWhitepsace()){resetLastChars();flushTextContentItem();pushWhitespace({width:',
    ),
  );
  const [, , state] = find(worker, pattern('ID.prevTextRise=ID.textRise}'));
  const [flushed] = find(worker, pattern('function flushTextContentItem(){if(ID.initialized&&ID.str){'));
  const note = `const gap = ${advance} / ${state}.fontSize, isBlank = shouldAddWhitepsace();
    const isInWord = !${item}.initialized && !isBlank && ${item}.letterGap > 0 && gap < ${item}.letterGap + 0.102;
    if (${item}.initialized) (${item}.steps ??= []).push([${item}.str.length, gap, isBlank]);`;
  const [end, , text] = find(worker, pattern('fontName:ID.fontName,hasEOL:ID.hasEOL}'));
  const close = `${item}.letterGap = closeSpacedWords(${item}, ${item}.steps); ${item}.steps = undefined;`;
  const mended = worker
    .replace(compared, () => note + compared.replace(`if(${advance}<=`, `if(isInWord||${advance}<=`))
    .replace(flushed, () => flushed + close)
    .replace(end, () => `${end.slice(0, -1)}, ...(${text}.letterGap && { letterGap: ${text}.letterGap })}`);
  return `${mended}\n${closeSpacedWords}`;
}
