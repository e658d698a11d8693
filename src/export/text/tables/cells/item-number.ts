/** The numbers of items in offers and bills of quantities. Their amounts can stand beside the last line of a long text. */

import { isNumeric } from './numeric-text.ts';

/** As in "3", "01.002" or "0010", but no year and no date. */
const ITEM_NUMBER = /^(?:\d{1,3}|0\d{3})(?:\.\d{1,4}){0,4}\.?$/;
const DATE = /^\d{1,2}\.\d{1,2}\.(?:\d{2}|\d{4})?$/;

export const isItemNumber = (text: string): boolean => ITEM_NUMBER.test(text) && !DATE.test(text);

/** The columns of an item before its amounts: its number, that of the article, and the text. */
export const MOST_BEFORE_AMOUNTS = 3;
const QUANTITY = /^\d{1,4}$|,\d/;

/** Whether the texts of a line can be the beginning of an item, whose amounts stand beside or below a later line. */
export function beginsItem(texts: readonly string[]): boolean {
  const [number, ...others] = texts;
  const text = others.pop();
  return (
    text !== undefined &&
    texts.length <= MOST_BEFORE_AMOUNTS &&
    isItemNumber(number) &&
    !isNumeric(text) &&
    !others.some((article) => QUANTITY.test(article))
  );
}
