/**
 * A patch of the engine's worker for letters that the chosen font lacks. Programs draw these from another font once the rest
 * of the line stands, each at its place: "Nguyễn Th Hằng … ị". Here they take their places in the line's text as well, for
 * all who read it: search, marking, redaction, exports and editors.
 */

import { find, pattern } from './engine-patterns.mjs';

/**
 * Puts late letters into the gaps that were left for them. The engine notes the `gaps` within an item: for each the position
 * of its blank in the text, and where on the page it begins and ends. Runs in the worker, so it may use nothing from outside.
 */
function placeLateLetters(items) {
  /** As shares of the text size: the least gap that is a blank, the widest blank beside a late letter, and what may overlap. */
  const [LEAST_BLANK, WIDEST_BLANK, OVERLAP] = [0.102, 1.2, 0.15];

  /** Where the text stands along its own direction, and how far beside the page's corner. */
  const measure = ({ transform: [a, b, c, d, x, y], width }) => {
    const length = Math.hypot(a, b) || 1;
    const start = (x * a + y * b) / length;
    return {
      start,
      end: start + width,
      across: (y * a - x * b) / length,
      turn: Math.atan2(b, a),
      size: Math.hypot(c, d),
    };
  };
  const isText = (item) => item?.str?.trim() && item.width > 0;
  const areOnOneLine = (one, other) =>
    Math.abs(one.across - other.across) < 0.05 * one.size &&
    Math.abs(one.turn - other.turn) < 0.01 &&
    Math.abs(one.size - other.size) < 0.1 * one.size;

  /** The part of an item between two positions of its text and two places on the line. */
  const part = (item, from, to, start, end, gaps) => {
    const [a, b, c, d, x, y] = item.transform;
    const length = Math.hypot(a, b) || 1;
    const shift = start - measure(item).start;
    const transform = [a, b, c, d, x + (shift * a) / length, y + (shift * b) / length];
    return { ...item, str: item.str.slice(from, to), transform, width: end - start, hasEOL: false, gaps };
  };
  const along = (item, [, , , , x, y]) => {
    const [a, b] = item.transform;
    return (x * a + y * b) / (Math.hypot(a, b) || 1);
  };
  /** What stands before and behind one of an item's gaps. */
  const splitAt = (item, gap) => {
    const { start, end } = measure(item);
    const [position, from, to] = gap;
    const index = item.gaps.indexOf(gap);
    const later = item.gaps.slice(index + 1).map(([at, ...places]) => [at - position - 1, ...places]);
    return [
      part(item, 0, position, start, along(item, from), item.gaps.slice(0, index)),
      part(item, position + 1, item.str.length, along(item, to), end, later),
    ];
  };

  /** With the blanks that the places of the texts leave between them. */
  const joined = (texts) =>
    texts.flatMap((text, index) => {
      if (!index) return [text];
      const before = texts[index - 1];
      const { start } = measure(text);
      const { end, size } = measure(before);
      if (start - end < LEAST_BLANK * size) return [text];
      return [{ ...part(before, 0, 0, end, start), str: ' ', dir: 'ltr', height: 0 }, text];
    });

  /** The line with the letter in its place; `undefined` where no gap fits it. */
  const withLetter = (line, letter) => {
    const at = measure(letter);
    const fits = (from, to) =>
      at.start > from - OVERLAP * at.size &&
      at.end < to + OVERLAP * at.size &&
      Math.min(at.start - from, to - at.end) < WIDEST_BLANK * at.size;
    let before = -1;
    for (let index = 0; index < line.length; index++) {
      const item = line[index];
      if (!isText(item)) continue;
      const place = measure(item);
      if (!areOnOneLine(at, place)) continue;
      const last = line[before];
      if (item.fontName !== letter.fontName || (last && last.fontName !== letter.fontName)) {
        if (fits(last ? measure(last).end : -Infinity, place.start)) {
          const marks = line.slice(before + 1, index).filter(({ str }) => str === undefined);
          const texts = joined(last ? [last, letter, item] : [letter, item]);
          return [
            ...line.slice(0, Math.max(before, 0)),
            ...texts.slice(0, -1),
            ...marks,
            item,
            ...line.slice(index + 1),
          ];
        }
      }
      const gap =
        item.dir === 'ltr' &&
        item.fontName !== letter.fontName &&
        item.gaps?.find(([, from, to]) => fits(along(item, from), along(item, to)));
      if (gap) {
        const [head, tail] = splitAt(item, gap);
        return [...line.slice(0, index), ...joined([head, letter, tail]), ...line.slice(index + 1)];
      }
      before = index;
    }
    return undefined;
  };
  const withLast = (line, letter) => {
    const index = line.findLastIndex(isText);
    const isBehind = measure(letter).start > measure(line[index]).end - OVERLAP * measure(letter).size;
    return isBehind ? [...line.slice(0, index), ...joined([line[index], letter]), ...line.slice(index + 1)] : undefined;
  };
  /** An item may hold several letters with text of the line between them. */
  const withLetters = (line, item, isRest = false) => {
    const letter = { ...item, hasEOL: false };
    const whole = withLetter(line, letter) ?? (isRest ? withLast(line, letter) : undefined);
    if (whole || item.dir !== 'ltr' || !item.gaps?.length) return whole;
    const [head, tail] = splitAt(letter, item.gaps[0]);
    const next = withLetter(line, head);
    return next && withLetters(next, tail, true);
  };

  const placed = [];
  let line = [];
  /** The text that reaches furthest on the line. */
  let reach;
  let wasMoved = false;
  const endLine = () => {
    for (const { gaps, ...item } of line) placed.push(item);
    line = [];
    reach = undefined;
    wasMoved = false;
  };
  for (const item of items) {
    const place = isText(item) && measure(item);
    const isOnLine = place && reach && areOnOneLine(place, measure(reach));
    const isBack = isOnLine && place.start < measure(reach).end - OVERLAP * place.size;
    const next = isBack && withLetters(line, item);
    if (next) line = next;
    else if (wasMoved && isOnLine && !isBack) line.push(...joined([reach, item]).slice(1));
    // The engine takes the way from the late letter to what comes next for a blank.
    else if (!wasMoved || item.str !== ' ') line.push(item);
    if (place) wasMoved = !!next;
    const isNewLine = place && (!reach || Math.abs(place.across - measure(reach).across) > 0.5 * place.size);
    if (isNewLine || (isOnLine && place.end > measure(reach).end)) reach = item;
    if (!item.hasEOL) continue;
    const last = line.findLastIndex(({ str }) => str !== undefined);
    if (last >= 0) line[last] = { ...line[last], hasEOL: true };
    endLine();
  }
  endLine();
  return placed;
}

export function withLateLetters(worker) {
  const [blank, , item] = find(worker, pattern('if(ID.initialized){resetLastChars();ID.str.push(" ")'));
  const [flushed, content] = find(worker, pattern('ID.items.push(runBidiTransform(ID))'));
  const [sent, length, , , batch, , sink] = find(
    worker,
    pattern('const ID=ID.items.length;if(0!==ID&&!(ID&&ID<10)){ID.enqueue(ID,ID);ID.items=[];'),
  );
  const note = `(${item}.gaps ??= []).push([${item}.str.join('').length, ${item}.prevTransform, getCurrentTextTransform()]);`;
  // A line stays together until it ends.
  const send = `const late = ${batch} ? ${content}.items.splice(${content}.items.findLastIndex((item) => item.hasEOL) + 1) : [];
    const ${length} = ${content}.items.length;
    if (${length} === 0 || (${batch} && ${length} < 10)) ${content}.items.push(...late);
    else {
      ${content}.items = placeLateLetters(${content}.items);
      ${sink}.enqueue(${content}, ${content}.items.length);
      ${content}.items = late;`;
  return `${worker
    .replace(blank, () => blank.replace('resetLastChars();', `resetLastChars();${note}`))
    .replace(
      flushed,
      () => `${content}.items.push({ ...runBidiTransform(${item}), gaps: ${item}.gaps });${item}.gaps = undefined`,
    )
    .replace(sent, () => send)}\n${placeLateLetters}`;
}

/**
 * A letter with two marks, such as "ễ", may be drawn from two glyphs of which the first has the whole letter's text. Where a
 * font numbers its glyphs, the number of the second says nothing: it isn't the "*" that has this number elsewhere.
 */
export function withUnnamedParts(worker) {
  const [asked, , code] = find(worker, pattern('let ID=this.toUnicode.get(ID)||ID;'));
  const [named, font] = find(worker, pattern('(ID.fallbackToUnicode=this._simpleFontToUnicode(ID));'));
  const [spaced, glyph, gap, state] = find(worker, pattern('ID.isSpace&&(ID+=ID.wordSpacing);'));
  const [, , , , , width] = find(worker, pattern('if(!ID&&ID.isWhitespace){if(ID.vertical){ID+=-ID;'));
  const [, item] = find(worker, pattern('if(ID.initialized){resetLastChars();'));
  const note = `${font}.toUnicode.isNumbered = !${font}.composite && !${font}.hasEncoding &&
    [1, 2].some((code) => ${font}.toUnicode.get(code) > ' ');`;
  const pass = `if (!${glyph}.unicode) {
      ${state}.translateTextMatrix(${width} * ${state}.textHScale, 0);
      if (${width} && ${item}.initialized) {
        ${item}.width += ${width} * ${state}.textHScale;
        ${item}.prevTransform = getCurrentTextTransform();
      }
      ${state}.translateTextMatrix(${gap} * ${state}.textHScale, 0);
      continue;
    }`;
  return worker
    .replace(asked, () => asked.replace(`||${code};`, `||(this.toUnicode.isNumbered ? '' : ${code});`))
    .replace(named, () => named + note)
    .replace(spaced, () => spaced + pass);
}
