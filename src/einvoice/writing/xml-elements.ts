/** Elements and numbers as both syntaxes write them. What would be empty is left out, at any depth. */

import { escapeXml } from '../../formats/xml.ts';

type Attributes = Record<string, string>;
type Inner = string | readonly (string | false | undefined)[];

export const xmlAmount = (value = 0) => value.toFixed(2);
export const xmlQuantity = (value: number) => String(Number(value.toFixed(4)));
export const xmlRate = (value = 0) => String(Number(value.toFixed(2)));

/** Energy, fuel and single requests to a server cost parts of a cent. */
export const PRICE_DECIMALS = 10;

/** Numbers hold fifteen digits: more decimals of a price in the millions would be other ones than were typed. */
export function xmlPrice(value: number): string {
  const wholeDigits = Math.trunc(value).toString().length;
  const decimals = Math.max(2, Math.min(PRICE_DECIMALS, 15 - wholeDigits));
  return value.toFixed(decimals).replace(/(\.\d\d\d*?)0+$/, '$1');
}

/** `inner` is markup. */
export function xmlWrapper(tag: string, inner: Inner, attributes: Attributes = {}): string {
  const markup = typeof inner === 'string' ? inner : inner.filter(Boolean).join('');
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeXml(value)}"`);
  return markup && `<${tag}${written.join('')}>${markup}</${tag}>`;
}

export function xmlElement(tag: string, value: string | undefined, attributes?: Attributes): string {
  return xmlWrapper(tag, escapeXml(value ?? ''), attributes);
}

export function xmlDocument(tag: string, inner: Inner, namespaces: Attributes): string {
  const declarations = Object.entries(namespaces).map(([prefix, name]) => [`xmlns:${prefix}`, name]);
  return `<?xml version="1.0" encoding="UTF-8"?>\n${xmlWrapper(tag, inner, Object.fromEntries(declarations))}\n`;
}
