/** Where a link leads after the address that its text shows was changed. */

import { normalizeUrl } from './normalize-url.ts';

/** Other words may stand around the address. */
const MAIL = /[^\s@<(,;]+@[^\s@]+\.[^\s@.,;:)>]{2,}/;
const WEB = /(?:https?:\/\/)?[^\s@/(]+\.[^\s@]*[^\s@.,;:)]{2}/i;
const NUMBER = /[+(]?\d[\d\s()/.–-]{3,}\d/;

/** What most texts of a link leave out goes: how it is reached, "www.", and what is asked there. */
const bare = (address: string) =>
  address
    .trim()
    .replace(/^(?:mailto:|https?:\/\/)?(?:www\.)?/i, '')
    .replace(/\/?(?:\?.*)?$/, '')
    .toLowerCase();

/** A number without the signs between its digits, with its country: "0831 55-123" is "+4983155123". */
const dialled = (number: string) =>
  number
    .replace(/^tel:|\(0\)|[^\d+]/gi, '')
    .replace(/^00/, '+')
    .replace(/^0/, '+49');

export function showsAddress(uri: string, text: string): boolean {
  if (/^tel:/i.test(uri)) return dialled(uri) === dialled(text);
  // The file may spell umlauts in other letters.
  return [text, normalizeUrl(text)].some((address) => bare(address) === bare(uri));
}

/** Undefined unless `uri` is what `before` shows, and `now` shows another address of the same kind. */
export function changedAddress(uri: string, before: string, now: string): string | undefined {
  const [scheme] = /^(?:tel:|mailto:|https?:\/\/)/i.exec(uri) ?? [''];
  const address = { 'tel:': NUMBER, 'mailto:': MAIL }[scheme.toLowerCase()] ?? WEB;
  const found = scheme && address.exec(now)?.[0];
  if (!found || !showsAddress(uri, before) || showsAddress(uri, found)) return undefined;
  if (address === NUMBER) return `tel:${dialled(found)}`;
  // A mail may come with a subject.
  if (address === MAIL) return normalizeUrl(found) + (/\?.*/.exec(uri) ?? '');
  return normalizeUrl(/^https?:/i.test(found) ? found : scheme + found);
}
