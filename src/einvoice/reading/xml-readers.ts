/** Reads e-invoice XML by local names: prefixes and namespaces never matter, missing elements give nothing. */

import type { InvoiceAttachment, InvoiceLine, InvoicePeriod, SchemedId } from '../invoice.ts';

type Node = Element | Document;
type Maybe<T> = T | null | undefined;

function firstDescendant(node: Node, name: string): Element | undefined {
  for (let child = node.firstElementChild; child; child = child.nextElementSibling) {
    if (child.localName === name) return child;
    const deeper = firstDescendant(child, name);
    if (deeper) return deeper;
  }
  return undefined;
}

/** "CategoryTradeTax/CategoryCode": each step is the first match at any depth below the one before. */
export function findByPath(start: Maybe<Node>, path: string): Element | undefined {
  let found: Maybe<Node> = start;
  for (const step of path.split('/')) {
    if (!found) return undefined;
    found = firstDescendant(found, step);
  }
  return found as Element | undefined;
}

export function findChildren(element: Maybe<Node>, name: string): Element[] {
  const found: Element[] = [];
  for (let child = element?.firstElementChild; child; child = child.nextElementSibling) {
    if (child.localName === name) found.push(child);
  }
  return found;
}

/** The first element at exactly this place: each step is a child of the one before, so no namesake deeper down counts. */
export function findAt(start: Maybe<Node>, path: string): Element | undefined {
  const [step, ...rest] = path.split('/');
  for (const child of findChildren(start, step)) {
    const found = rest.length === 0 ? child : findAt(child, rest.join('/'));
    if (found) return found;
  }
  return undefined;
}

export function findDescendants(element: Maybe<Node>, name: string): Element[] {
  return element ? Array.from(element.getElementsByTagNameNS('*', name)) : [];
}

export function readText(element: Maybe<Element>): string | undefined {
  return element?.textContent?.replace(/\s+/g, ' ').trim() || undefined;
}

export function textAt(start: Maybe<Node>, path: string): string | undefined {
  return readText(findAt(start, path));
}

/** Keeps inner line breaks. */
export function readMultilineText(element: Maybe<Element>): string | undefined {
  return element?.textContent?.replace(/\r\n?/g, '\n').trim() || undefined;
}

/** Keeps inner line breaks, but not the blanks that indent them. */
export function readParagraphs(element: Maybe<Element>): string | undefined {
  return readMultilineText(element)
    ?.replace(/[^\S\n]+/g, ' ')
    .replace(/ ?\n\s*/g, '\n');
}

/** The texts of all elements, one below the other. */
export function readLines(elements: readonly Element[]): string | undefined {
  return elements.flatMap((element) => readMultilineText(element) ?? []).join('\n') || undefined;
}

/** Only plain number literals: "1,5" or "12 EUR" is nothing. */
export function readNumber(element: Maybe<Element>): number | undefined {
  const text = readText(element);
  const value = text === undefined ? Number.NaN : Number(text);
  return Number.isFinite(value) ? value : undefined;
}

export function numberAt(start: Maybe<Node>, path: string): number | undefined {
  return readNumber(findAt(start, path));
}

/** What belongs to another tax says nothing about VAT. */
export function vatTextAt(tax: Maybe<Element>, scheme: string, path: string): string | undefined {
  return textAt(tax, scheme)?.toUpperCase() === 'VAT' ? textAt(tax, path) : undefined;
}

/** The total in the invoice's own currency, or one that names none. */
export function totalInCurrency(totals: readonly Element[], currency: string): Element | undefined {
  return totals.find((total) => (total.getAttribute('currencyID') ?? currency) === currency);
}

export function readSchemedId(element: Maybe<Element>): SchemedId | undefined {
  const value = readText(element);
  return value === undefined ? undefined : { value, scheme: element?.getAttribute('schemeID') ?? undefined };
}

export function sumAmounts(elements: readonly Element[]): number | undefined {
  if (elements.length === 0) return undefined;
  return elements.reduce((sum, element) => sum + (readNumber(element) ?? 0), 0);
}

/** "20260301" becomes "2026-03-01"; any other text stays. */
export function readCiiDate(element: Maybe<Element>): string | undefined {
  const text = readText(element);
  const digits = /^(\d{4})(\d{2})(\d{2})/.exec(text ?? '');
  return digits ? digits.slice(1).join('-') : text;
}

export function dateAt(start: Maybe<Node>, path: string): string | undefined {
  return readCiiDate(findAt(start, path));
}

export function readBoolean(element: Maybe<Element>): boolean {
  return ['true', '1'].includes(readText(element)?.toLowerCase() ?? '');
}

export function readCiiPeriod(element: Maybe<Element>): InvoicePeriod | undefined {
  if (!element) return undefined;
  return {
    start: readCiiDate(findByPath(element, 'StartDateTime/DateTimeString')),
    end: readCiiDate(findByPath(element, 'EndDateTime/DateTimeString')),
  };
}

export function readUblPeriod(element: Maybe<Element>): InvoicePeriod | undefined {
  if (!element) return undefined;
  return { start: readText(findChildren(element, 'StartDate')[0]), end: readText(findChildren(element, 'EndDate')[0]) };
}

export function readProperties(item: Maybe<Element>, entryName: string, label: string): InvoiceLine['properties'] {
  return findChildren(item, entryName).flatMap((entry) => {
    const [name, value] = [textAt(entry, label), textAt(entry, 'Value')];
    return name && value ? { name, value } : [];
  });
}

export function readEmbeddedFile(element: Maybe<Element>): Omit<InvoiceAttachment, 'id' | 'link'> {
  return { filename: element?.getAttribute('filename') ?? undefined, base64: element?.textContent ?? undefined };
}
