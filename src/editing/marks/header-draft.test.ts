import { expect, test } from 'vitest';
import { textLoss } from '../../ui/close-after-asking.ts';
import { addedTexts } from './header-draft.ts';

const NONE = { left: '', center: '', right: '' };

test.each([
  ['pageNumbers', 'Seite {seite} von {seiten}', false],
  ['pageNumbers', 'S. {seite} von {seiten}', false],
  ['pageNumbers', 'Seite {seite} von {seiten}, Mietvertrag Lindenweg', true],
  ['headerFooter', 'Klein GmbH', false],
  ['headerFooter', 'Klein GmbH, Lindenweg 8', true],
] as const)('%s: closing "%s" asks only where much was written', (kind, center, asks) => {
  expect(!!textLoss(addedTexts({ kind, header: NONE, footer: { ...NONE, center } }))).toBe(asks);
});
