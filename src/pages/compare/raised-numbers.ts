/** Programs raise the number of a footnote or the 2 of "m²" by small type, or write a raised sign. Here both are signs. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹';
/** Of the text beside it. */
const [LARGEST, LOWEST, HIGHEST] = [0.9, 0.15, 0.8];

export const asRaised = (digits: string) => digits.replace(/\d/g, (digit) => RAISED[Number(digit)]);

export function withRaisedNumbers(items: readonly PageTextItem[]): readonly PageTextItem[] {
  const isRaised = ({ transform }: PageTextItem, beside: PageTextItem | undefined) => {
    if (!beside?.transform || !(transform?.[3] > 0)) return false;
    const size = beside.transform[3];
    const rise = transform[5] - beside.transform[5];
    return transform[3] < LARGEST * size && rise > LOWEST * size && rise < HIGHEST * size;
  };
  const isText = ({ str }: PageTextItem) => /\S/.test(str);
  return items.map((item, index) => {
    if (!/^\s*\d{1,3}\s*$/.test(item.str)) return item;
    const before = items.slice(Math.max(0, index - 2), index).findLast(isText);
    const after = items.slice(index + 1, index + 3).find(isText);
    return isRaised(item, before) || isRaised(item, after) ? { ...item, str: asRaised(item.str) } : item;
  });
}
