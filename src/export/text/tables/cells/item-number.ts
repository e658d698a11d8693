/** The numbers of items in offers and bills of quantities. Their amounts can stand beside the last line of a long text. */

/** As in "3", "01.002" or "0010", but no year and no date. */
const ITEM_NUMBER = /^(?:\d{1,3}|0\d{3})(?:\.\d{1,4}){0,4}\.?$/;
const DATE = /^\d{1,2}\.\d{1,2}\.(?:\d{2}|\d{4})?$/;

export const isItemNumber = (text: string): boolean => ITEM_NUMBER.test(text) && !DATE.test(text);
