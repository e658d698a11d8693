/** Where a link leads after the address that its text shows was changed. */

import { normalizeUrl } from './normalize-url.ts';

/** Other words may stand around the address. */
const MAIL = /[^\s@<(,;]+@[^\s@]+\.[^\s@.,;:)>]{2,}/;
const WEB = /(?:https?:\/\/)?[^\s@/(]+\.[^\s@]*[^\s@.,;:)]{2}/i;
const NUMBER = /[+(]?\d[\d\s()/.–-]{3,}\d/;

const shown = (address: string) =>
  address
    .trim()
    .replace(/^(?:mailto:|https?:\/\/)/i, '')
    .replace(/\/$/, '')
    .toLowerCase();

/** A number without the signs between its digits, with its country: "0831 55-123" is "+4983155123". */
const dialled = (number: string) =>
  number
    .replace(/^tel:|\(0\)|[^\d+]/gi, '')
    .replace(/^00/, '+')
    .replace(/^0/, '+49');

export const showsAddress = (uri: string, text: string): boolean =>
  /^tel:/i.test(uri) ? dialled(uri) === dialled(text) : shown(uri) === shown(text);

/** Undefined unless `uri` is what `before` shows, and `now` shows another address of the same kind. */
export function changedAddress(uri: string, before: string, now: string): string | undefined {
  const isNumber = /^tel:/i.test(uri);
  const address = (isNumber ? NUMBER : /^mailto:/i.test(uri) ? MAIL : WEB).exec(now)?.[0];
  if (!address || !showsAddress(uri, before) || showsAddress(uri, address)) return undefined;
  if (isNumber) return `tel:${dialled(address)}`;
  const scheme = /^https?:\/\//i.exec(uri)?.[0] ?? '';
  return normalizeUrl(/^https?:/i.test(address) ? address : scheme + address);
}
