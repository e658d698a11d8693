import { expect, test } from 'vitest';
import { changedAddress } from './changed-address.ts';

test.each([
  ['mailto:info@alt.de', 'info@alt.de', 'verkauf@neu.de, Frau Öz', 'mailto:verkauf@neu.de'],
  ['https://www.alt.de/', 'www.alt.de', 'www.neu.de', 'https://www.neu.de/'],
  ['http://alt.de/a', 'http://alt.de/a', 'alt.de/b.', 'http://alt.de/b'],
  ['tel:+4983155123', '0831 55-123', '0831 99 877 (Büro)', 'tel:+4983199877'],
  ['tel:083155123', '+49 (0)831 55123', '+43 1 58858', 'tel:+43158858'],
  ['mailto:a@alt.de?subject=Frage', 'a@alt.de', 'b@alt.de', 'mailto:b@alt.de?subject=Frage'],
  ['https://www.xn--mller-kva.de/', 'müller.de', 'meier.de', 'https://meier.de/'],
  // The text says something else than the address, before or now.
  ['https://alt.de/lager', 'alt.de', 'neu.de', undefined],
  ['mailto:info@alt.de', 'info@alt.de', 'auf Anfrage', undefined],
  ['https://alt.de', 'alt.de', 'Alt.de', undefined],
  ['tel:110', 'Rufen Sie an', '0831 55200', undefined],
])('%s behind “%s” that becomes “%s”', (uri, before, now, changed) => {
  expect(changedAddress(uri, before, now)).toBe(changed);
});
