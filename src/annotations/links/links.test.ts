import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { loadPdf } from '../../pdf/document.ts';
import { blankPages } from '../comment-fixture.ts';
import { typedTarget } from './link-input.ts';
import { addLink, isLinkInPlace, listLinks, removeLink, setLinkTarget } from './links.ts';
import { normalizeUrl } from './normalize-url.ts';
import { addAutoLinks, findWebAddresses } from './web-addresses.ts';

const addressesIn = (str: string) =>
  findWebAddresses([{ str, transform: [10, 0, 0, 10, 10, 100], width: 200, height: 10, fontName: 'F' }]);

test.each([
  [' Firma.de ', 'https://firma.de/'],
  ['www.firma.de:8443/portal', 'https://www.firma.de:8443/portal'],
  ['localhost:3000', 'https://localhost:3000/'],
  ['tel:030123', 'tel:030123'],
  ['anna@firma.de', 'mailto:anna@firma.de'],
  ['anna@müller.de', 'mailto:anna@m%C3%BCller.de'],
  ['zwei Wörter<', 'https://zwei%20W%C3%B6rter%3C'],
])('the address "%s" is written as %s', (text, written) => expect(normalizeUrl(text)).toBe(written));

test('addresses end before the punctuation around them', () => {
  const found = addressesIn('Siehe www.a.de/x. Oder „https://b.de“ (c@d.de, c@köln.de), nicht e@f oder jürgen@g.de');
  expect(found.map(({ text }) => text)).toEqual(['www.a.de/x', 'https://b.de', 'c@d.de', 'c@köln.de']);
});

test.each([
  ['Siehe https://www.verein.', 'net/plan', 'https://www.verein.net/plan', 2],
  ['Siehe www.physik.uni-', 'hof.de/plan', 'www.physik.uni-hof.de/plan', 2],
  ['Siehe www.firma.de.', 'und dann', 'www.firma.de', 1],
  ['Siehe WWW.firma.de/', 'Mehr', 'WWW.firma.de/', 1],
])('after "%s" an address goes on only where it has to', (first, second, address, lines) => {
  const line = { width: 200, height: 10, fontName: 'F' };
  const found = findWebAddresses([
    { ...line, str: first, transform: [10, 0, 0, 10, 10, 100], hasEOL: true },
    { ...line, str: second, transform: [10, 0, 0, 10, 10, 88] },
  ]);
  expect(found.map(({ text, quads }) => [text, quads.length / 8])).toEqual([[address, lines]]);
});

test.each([
  ['web', 'a.d'],
  ['mail', 'a@b'],
  ['page', '0'],
  ['page', '1.5'],
  ['page', '3'],
] as const)('the dialog refuses as %s: %s', (kind, text) => expect(typedTarget({ kind, text }, 2)).toBeUndefined());

test('links are retargeted and removed by position, which only the listed link answers to', async () => {
  const { doc } = await changeSoundly(
    await blankPages(),
    (doc) => {
      for (const x of [0, 20, 40]) addLink(doc, 0, [x, 0, x + 10, 10], { kind: 'page', page: 1 });
      setLinkTarget(doc, 0, 2, { kind: 'uri', uri: 'a.de/(offen' });
      const [first] = listLinks(doc);
      expect(isLinkInPlace(doc, first)).toBe(true);
      removeLink(doc, 0, 0);
      expect(isLinkInPlace(doc, first)).toBe(false);
    },
    { pages: [0] },
  );
  expect(listLinks(doc).map(({ target }) => target)).toEqual([
    { kind: 'page', page: 1 },
    { kind: 'uri', uri: 'https://a.de/(offen' },
  ]);
});

test('an address is linked unless a link of its page overlaps it', async () => {
  const doc = await loadPdf(await blankPages());
  const [address] = addressesIn('www.a.de');
  const [, y1, x2, y2] = address.rect;
  addLink(doc, 0, [x2, y1, x2 + 10, y2], { kind: 'page', page: 0 });
  expect([0, 0, 1].map((page) => addAutoLinks(doc, [{ page, address }]))).toEqual([1, 0, 1]);
});
