/**
 * Word shows what its file keeps as data for a content control, not the text that was last written into it: programs that
 * fill in contracts change only the data.
 */

import { allBelow, attribute, child, type OfficePackage } from '../package/office-package.ts';

/** The file's own properties, which have no part of their own among its data. */
const PROPERTIES: Record<string, string> = {
  '{6C3C8BC8-F283-45AE-878A-BAB7291924A1}': 'docProps/core.xml',
  '{6668398D-A668-4E3E-A5EB-62B293D839F1}': 'docProps/app.xml',
};

/** Plain paths from the root, as Word writes them. Others could keep the window busy. */
const PLAIN_PATH = /^(?:\/@?[\w.:-]+(?:\[\d+\])?)+$/;

/** By the ids that controls name them with. */
function dataParts(opened: OfficePackage): Map<string, Element> {
  const parts = new Map<string, Element>();
  for (const [id, path] of Object.entries(PROPERTIES)) {
    const root = opened.part(path);
    if (root) parts.set(id, root);
  }
  for (const { type, target } of opened.relationships(opened.main).values()) {
    if (!type.endsWith('/customXml')) continue;
    const described = [...opened.relationships(target).values()].find((one) => one.type.endsWith('/customXmlProps'));
    const item = described && opened.part(described.target);
    const id = item?.getAttributeNS('http://schemas.openxmlformats.org/officeDocument/2006/customXml', 'itemID');
    const root = id && opened.part(target);
    if (root) parts.set(id.toUpperCase(), root);
  }
  return parts;
}

function boundValue(binding: Element, parts: ReadonlyMap<string, Element>): string | undefined {
  const root = parts.get((attribute(binding, 'w:storeItemID') ?? '').toUpperCase());
  const path = attribute(binding, 'w:xpath') ?? '';
  if (!root || !PLAIN_PATH.test(path)) return undefined;
  const mappings = attribute(binding, 'w:prefixMappings') ?? '';
  const namespaces = new Map(
    Array.from(mappings.matchAll(/xmlns:([\w.-]+)=["']([^"']*)["']/g), ([, ...one]) => one as [string, string]),
  );
  try {
    const found = root.ownerDocument.evaluate(
      path,
      root.ownerDocument,
      (prefix) => namespaces.get(prefix ?? '') ?? null,
      XPathResult.FIRST_ORDERED_NODE_TYPE,
    );
    return found.singleNodeValue?.textContent?.trim();
  } catch {
    // A prefix that nothing explains.
    return undefined;
  }
}

/** Files may name none, as "x-none", or one that nobody knows. */
function knownLanguage(language: string): string {
  try {
    return Intl.DateTimeFormat.supportedLocalesOf(language)[0] ?? 'de-DE';
  } catch {
    return 'de-DE';
  }
}

/** "d. MMMM yyyy" */
function dateText(value: string, format: string, language: string): string | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)(?:T|$)/.exec(value) ?? [];
  // A time of day would need more than the calendar.
  if (!year || /[Hhms]/.test(format.replace(/'[^']*'/g, ''))) return undefined;
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  const named = (part: 'month' | 'weekday', length: number) =>
    date.toLocaleDateString(language, { [part]: length > 3 ? 'long' : 'short', timeZone: 'UTC' }).replace('.', '');
  return format.replace(/'([^']*)'|y+|M+|d+/g, (piece, quoted) => {
    if (quoted !== undefined) return quoted;
    if (piece[0] === 'y') return piece.length > 2 ? year : year.slice(2);
    if (piece.length > 2) return named(piece[0] === 'M' ? 'month' : 'weekday', piece.length);
    return String(Number(piece[0] === 'M' ? month : day)).padStart(piece.length, '0');
  });
}

/** What the control shows for its value. Undefined for kinds that hold more than a text. */
function shownText(properties: Element, value: string): string | undefined {
  const date = child(properties, 'w:date');
  if (date) {
    const format = attribute(child(date, 'w:dateFormat'), 'w:val') ?? 'dd.MM.yyyy';
    return dateText(value, format, knownLanguage(attribute(child(date, 'w:lid'), 'w:val') ?? ''));
  }
  const choices = child(properties, 'w:dropDownList') ?? child(properties, 'w:comboBox');
  if (choices) {
    const chosen = allBelow(choices, 'w:listItem').find((item) => attribute(item, 'w:value') === value);
    return attribute(chosen, 'w:displayText') ?? (chosen || child(properties, 'w:comboBox') ? value : undefined);
  }
  return child(properties, 'w:text') ? value : undefined;
}

/** Writes the data into the controls of one part, so that it is read like any other text. */
export function fillBoundContents(opened: OfficePackage, root: Element | undefined): void {
  const bindings = allBelow(root, 'w:dataBinding');
  if (bindings.length === 0) return;
  const parts = dataParts(opened);
  for (const binding of bindings) {
    const properties = binding.parentElement!;
    const content = child(properties.parentElement, 'w:sdtContent');
    const value = boundValue(binding, parts);
    const [first, ...others] = allBelow(content, 'w:t');
    // Without data, the control goes on asking for it.
    const text = value && first && shownText(properties, value);
    if (
      !text ||
      [first, ...others]
        .map((one) => one.textContent)
        .join('')
        .trim() === text
    )
      continue;
    first.textContent = text;
    for (const other of others) other.textContent = '';
  }
}
