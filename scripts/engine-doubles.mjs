/**
 * A patch of the engine's worker for bold letters that are each drawn twice, a little apart: "ZZeeuuggee" for "Zeuge" is
 * found by no search, and copied and exported so.
 */

import { find, pattern } from './engine-patterns.mjs';

/**
 * Whether a letter lies on the one before it, which is the same and ends at `[a, b, , , x, y]`. `width` is a share of the
 * text size. Runs in the worker, so it may use nothing from outside.
 */
function isStruckAgain([a, b, , , x, y], [, , , , nextX, nextY], width) {
  const apart = Math.hypot(nextX - x + width * a, nextY - y + width * b);
  return apart < 0.25 * width * Math.hypot(a, b);
}

export function withoutStruckLetters(worker) {
  const [, item] = find(worker, pattern('function flushTextContentItem(){if(ID.initialized&&ID.str){'));
  const [compared, , width, vertical, state] = find(
    worker,
    pattern('if(!ID.isZeroWidthDiacritic&&!compareWithLastPosition(ID)){ID.vertical?ID.translateTextMatrix('),
  );
  const [, gap] = find(
    worker,
    pattern('ID&&(ID.vertical?ID.translateTextMatrix(0,-ID):ID.translateTextMatrix(ID*ID.textHScale,0))}}'),
  );
  const [saved, letter, glyph] = find(worker, pattern('const ID=ID.unicode;if(saveLastChar(ID)){'));
  const skip = `if (${glyph}.unicode === ${item}.lastLetter && !${vertical}.vertical && ${item}.prevTransform &&
    isStruckAgain(${item}.prevTransform, getCurrentTextTransform(), ${width} / ${state}.fontSize)) {
    ${state}.translateTextMatrix((${width} + ${gap}) * ${state}.textHScale, 0);
    continue;
  }`;
  const mended = worker
    .replace(compared, () => skip + compared)
    .replace(saved, () => saved.replace(';', `;${item}.lastLetter=${letter};`));
  return `${mended}\n${isStruckAgain}`;
}
