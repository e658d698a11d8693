/** Where an address may lead: into the program, to the system's own programs, or nowhere. */

import { APP_HOST, APP_SCHEME } from '../identity.ts';

type LinkDecision = { kind: 'internal' } | { kind: 'external'; url: string } | { kind: 'block' };

const EXTERNAL_SCHEMES = ['http:', 'https:', 'mailto:', 'tel:'];

function parse(address: string): URL | null {
  return URL.canParse(address) ? new URL(address) : null;
}

export function isAppUrl(address: string): boolean {
  const url = parse(address);
  return url?.protocol === `${APP_SCHEME}:` && url.host === APP_HOST;
}

export function decideLink(address: string): LinkDecision {
  if (isAppUrl(address)) return { kind: 'internal' };
  const url = parse(address);
  return url && EXTERNAL_SCHEMES.includes(url.protocol) ? { kind: 'external', url: url.href } : { kind: 'block' };
}
