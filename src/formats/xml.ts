/** XML from other people's files, and text on its way into XML. */

const NOT_IN_XML = /[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

/** For content and for attributes in double quotes. Characters that XML forbids are dropped. */
export function escapeXml(text: string): string {
  return text
    .replace(NOT_IN_XML, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

/** Text that was decoded no longer is what its declaration says. The line break stays, so that lines keep their number. */
export function withoutXmlDeclaration(text: string): string {
  return text.replace(/^<\?xml\s[^>]*>/, '');
}

/** The root element; undefined for text that isn't well-formed or declares entities. Needs a window's `DOMParser`. */
export function parseXml(text: string): Element | undefined {
  // Entities may stand for endless text, and none of the formats read here needs them.
  if (text.includes('<!ENTITY')) return undefined;
  const xml = new DOMParser().parseFromString(withoutXmlDeclaration(text.trimStart()), 'application/xml');
  // A file that breaks off keeps its root and everything up to the break, with the report somewhere inside.
  const isBroken = xml.getElementsByTagNameNS('*', 'parsererror').length > 0;
  return isBroken ? undefined : (xml.documentElement ?? undefined);
}

/** The children of that name in any namespace. */
export function childrenNamed(parent: Element, name: string): Element[] {
  return Array.from(parent.children).filter(({ localName }) => localName === name);
}

/** For text that has to come back as it is: parsers turn a bare carriage return into a line feed. */
export const escapeXmlText = (text: string) => escapeXml(text).replaceAll('\r', '&#13;');

/** Of all elements of that name, however deep. */
export const textsBelow = (element: Element, name: string) =>
  Array.from(element.getElementsByTagNameNS('*', name), ({ textContent }) => textContent ?? '');

/** The plain text of formatted text, a line for each paragraph. */
export const richTextOf = (element: Element) =>
  (textsBelow(element, 'p').join('\n') || (element.textContent ?? '')).trim();
