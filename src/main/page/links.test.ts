/*
 * Checks two separate rules: where `decideLink` sends an address, and which answers
 * `appRequestRules` opens to the interface. The first runs as a table of addresses with the whole
 * decision expected for each. The second plays two requests through one set of rules, which
 * remembers by id who asked.
 */
import { expect, test } from 'vitest';
import { appRequestRules } from './cors.ts';
import { decideLink } from './links.ts';

test.each([
  ['app://parvela/index.html', { kind: 'internal' }],
  ['app://parvela.evil.example/', { kind: 'block' }],
  ['HTTPS://Example.org', { kind: 'external', url: 'https://example.org/' }],
  ['mailto:a@example.org', { kind: 'external', url: 'mailto:a@example.org' }],
  ['file:///etc/passwd', { kind: 'block' }],
  ['javascript:alert(1)', { kind: 'block' }],
  ['blob:app://parvela/1', { kind: 'block' }],
  ['no address', { kind: 'block' }],
])('the link %s', (address, decision) => {
  expect(decideLink(address)).toEqual(decision);
});

test('answers to the interface may be read by it, answers to others stay as they are', () => {
  const rules = appRequestRules();
  const answer = { 'access-control-allow-origin': ['https://other.example'], DAV: ['1'] };
  rules.sending(1, { origin: 'app://parvela' });
  rules.sending(2, { Origin: 'https://other.example' });
  expect(rules.received(2, 'GET', answer)).toBeNull();
  const changed = rules.received(1, 'OPTIONS', answer)!;
  expect(changed.statusLine).toBe('HTTP/1.1 204 No Content');
  expect(changed.headers).toMatchObject({ DAV: ['1'], 'Access-Control-Allow-Origin': 'app://parvela' });
  expect(changed.headers).not.toHaveProperty('access-control-allow-origin');
  // The first `received` took id 1 out of the set, so the same id now counts as a stranger's.
  expect(rules.received(1, 'GET', answer)).toBeNull();
});
