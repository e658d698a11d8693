/** Elements by their place: an element's name, or the names of those around it before it. */

import type { Invoice } from '../invoice.ts';
import { findDescendants, readText } from './xml-readers.ts';

export type Syntax = Invoice['syntax'];

function ancestorOf(element: Element, level: number): Element | null {
  let found: Element | null = element;
  for (let step = 0; step < level; step++) found = found?.parentElement ?? null;
  return found;
}

export function elementsAt(root: Element, place: string): Element[] {
  // Reversed, "TaxTotal/TaxSubtotal/TaxAmount" gives the name TaxAmount and the parents
  // TaxSubtotal and TaxTotal, nearest first, as ancestorOf climbs. The place needn't begin at the
  // root.
  const [name, ...parents] = place.split('/').reverse();
  const isThere = (element: Element) => {
    const above = parents.map((_, level) => ancestorOf(element, level + 1)?.localName);
    return above.every((step, level) => step === parents[level]);
  };
  // findDescendants never returns the root itself, yet places such as "Invoice" mean just that.
  const named = root.localName === name ? [root] : findDescendants(root, name);
  return named.filter(isThere);
}

export const ownersAt = (root: Element, places: string) =>
  places.split(' ').flatMap((place) => elementsAt(root, place));

/**
 * Elements without text drop out, so the result can be shorter than the list of elements found.
 */
export const textsAt = (root: Element, places: readonly string[]) =>
  places.flatMap((place) => elementsAt(root, place)).flatMap((element) => readText(element) ?? []);
