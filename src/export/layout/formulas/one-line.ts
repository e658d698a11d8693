/** Items of a formula as the text of one line. */

import { type MarkableItem, withMarksInLine, withRaisedNumbers } from '../../../pdf/text/raised-marks.ts';
import { itemSize } from '../seen-page.ts';

export const startOf = ({ transform }: MarkableItem) => transform[4];
export const endOf = ({ transform, width }: MarkableItem) => transform[4] + width;
export const baselineOf = ({ transform }: MarkableItem) => transform[5];

/** In text sizes. */
export const NARROWEST_BLANK = 0.15;

const OPENING = /^[([{]$/;
const CLOSING = /^[)\]}]$/;
/** How far a large bracket can begin above or below its text. */
const BRACKET_REACH = 1.6;

/** "(n−1)" in "2^(n−1)". */
export const asOne = (text: string) => (text.length > 1 ? `(${text})` : text);

/** Less is that of powers behind text. */
const LOWEST_LARGE_POWER = 0.6;

/** Brackets as high as a fraction stand on another line than what they hold, and so does the power behind them. */
export function withBracketsInLine<Item extends MarkableItem>(items: readonly Item[]): Item[] {
  const result = [...items];
  const texts = Array.from(items.keys()).filter((index) => items[index].str.trim());
  for (const [at, index] of texts.entries()) {
    const item = result[index];
    const isOpening = OPENING.test(item.str);
    const held = result[texts[isOpening ? at + 1 : at - 1]];
    if (!held || !(isOpening || CLOSING.test(item.str))) continue;
    const gap = isOpening ? startOf(held) - endOf(item) : startOf(item) - endOf(held);
    const rise = baselineOf(held) - baselineOf(item);
    const [size, heldSize] = [itemSize(item), itemSize(held)];
    if (Math.abs(gap) > 0.5 * heldSize || Math.abs(rise) > BRACKET_REACH * heldSize) continue;
    const isLarge = size > 1.1 * heldSize ? rise < 0.3 * size : Math.abs(rise) > 0.3 * size;
    if (isLarge) result[index] = { ...item, transform: held.transform.with(4, startOf(item)), height: held.height };
    if (!isOpening) settlePower(result, texts.slice(at), isLarge ? 0.3 : LOWEST_LARGE_POWER);
  }
  return result;
}

/** Changes the small items behind the bracket that `texts` begins with. */
function settlePower(items: MarkableItem[], [bracket, ...behind]: readonly number[], lowest: number): void {
  const base = items[bracket];
  const size = itemSize(base);
  const isPower = (item: MarkableItem) => {
    const rise = (baselineOf(item) - baselineOf(base)) / size;
    return itemSize(item) < 0.85 * size && rise > lowest && rise < BRACKET_REACH;
  };
  const end = behind.findIndex((index) => !isPower(items[index]));
  const power = end < 0 ? behind : behind.slice(0, end);
  if (power.length === 0 || startOf(items[power[0]]) - endOf(base) > 0.5 * size) return;
  const text = power
    .map((index) => items[index].str)
    .join('')
    .trim();
  const last = items[power[power.length - 1]];
  const joined = {
    ...last,
    str: /^\d+$/.test(text) ? text : `^${asOne(text)}`,
    transform: last.transform.with(4, startOf(items[power[0]])).with(5, baselineOf(base) + 0.4 * size),
    width: endOf(last) - startOf(items[power[0]]),
    letterStops: undefined,
  };
  for (let index = power[0]; index < power[power.length - 1]; index++) items[index] = { ...items[index], str: '' };
  items[power[power.length - 1]] = joined;
}

export function textInLine(items: readonly MarkableItem[]): string {
  const inLine = withRaisedNumbers(withMarksInLine(withBracketsInLine(items.filter(({ str }) => str.trim()))));
  return inLine
    .reduce((text, item, index) => {
      const isParted = index > 0 && startOf(item) - endOf(inLine[index - 1]) > NARROWEST_BLANK * itemSize(item);
      return `${text}${isParted && !/\s$/.test(text) ? ' ' : ''}${item.str}`;
    }, '')
    .trim();
}
