/** An address as typed or found, made into one that a link can open. */

const MAIL_ADDRESS = /^[\w.+-]+@[\p{L}\d_-]+(?:\.[\p{L}\d_-]+)+$/u;
const SCHEME = /^[a-z][a-z\d+.-]*:/i;
/** Looks like a scheme, but is none: "www.firma.de:8443". */
const HOST_AND_PORT = /^(?:localhost|[^:/.]+\.[^:/]+):\d/i;

export function normalizeUrl(text: string): string {
  const trimmed = text.trim();
  if (MAIL_ADDRESS.test(trimmed)) return `mailto:${encodeURI(trimmed)}`;
  const address = SCHEME.test(trimmed) && !HOST_AND_PORT.test(trimmed) ? trimmed : `https://${trimmed}`;
  return URL.canParse(address) ? new URL(address).href : encodeURI(address.replace(/\p{Surrogate}/gu, '\ufffd'));
}
