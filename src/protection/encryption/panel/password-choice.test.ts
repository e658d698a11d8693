/*
 * Checks the way of a typed choice from its rating through its refusal to the rights in an
 * encrypted file. Rows name only what differs from FIRST_CHOICE and are spread over it, so a
 * changed default can change what a row tests. The last test encrypts a real document and lets
 * qpdf, run through runJudge, say which rights it finds.
 */
import { expect, test } from 'vitest';
import { runJudge } from '../../../../scripts/judges/judge.ts';
import { savePdf } from '../../../pdf/document.ts';
import { encryptWithPassword } from '../../../pdf/encryption/password-encryption.ts';
import { rawDocument } from '../../secrets-fixture.ts';
import {
  choiceError,
  describeProtection,
  FIRST_CHOICE,
  generatePassword,
  protectionOf,
  ratePassword,
} from './password-choice.ts';

// The rows sit on the limits. Seven characters are too short although three classes are mixed.
// "abcd_1234_ab" has twelve, but the underscore counts for no class, which leaves two. In
// "abcdü1234abc" the "ü" counts as a sign and makes the third.
test.each([
  ['', ''],
  ['aB3-aB3', 'Zu kurz'],
  ['abcdefgh', 'Brauchbar'],
  ['abcd_1234_ab', 'Brauchbar'],
  ['abcdü1234abc', 'Starkes Kennwort'],
])('"%s" is rated "%s"', (password, rating) => {
  // Only the first sentence is compared. An empty text splits into one empty string, so the first
  // row works too.
  expect(ratePassword(password).text.split('.')[0]).toBe(rating);
});

test('made passwords differ and hold nothing to misread', () => {
  const made = Array.from({ length: 50 }, generatePassword);
  expect(new Set(made).size).toBe(50);
  // Pins the length and bars the six characters that are easily mistaken for one another.
  for (const password of made) expect(password).toMatch(/^[^loIO01]{20}$/);
});

const OPEN = { password: 'zum Öffnen', repeated: 'zum Öffnen' };
const RESTRICTED = { restricted: true, ownerPassword: 'für Rechte' };

// Each row passes the checks that come before the one it is meant to fail, so the rows also pin
// the order of the checks in choiceError.
test.each([
  [{ toOpen: false }, 'Wähle ein Kennwort'],
  [{ password: 'kurz', repeated: 'kurz' }, 'zum Öffnen braucht mindestens'],
  [{ ...OPEN, repeated: 'zum Offnen' }, 'stimmen nicht überein'],
  [{ password: '85 m² in Köln', repeated: '85 m² in Köln' }, 'statt „²“'],
  [{ ...OPEN, restricted: true }, 'Berechtigungskennwort braucht'],
  [{ ...OPEN, restricted: true, ownerPassword: OPEN.password }, 'unterscheiden'],
])('%j is refused', (changes, message) => {
  expect(choiceError({ ...FIRST_CHOICE, ...changes })).toContain(message);
});

// Switching off "modifying" alone shows up as two lines in qpdf, which is why the second row
// expects two rights. The last row keeps its typed password while toOpen is off, and so proves
// that protectionOf leaves it out.
test.each([
  [OPEN, 'Öffnen nur mit Kennwort. Keine Einschränkungen.', []],
  [
    { ...OPEN, ...RESTRICTED },
    'Öffnen nur mit Kennwort. Mit eingeschränkten Rechten.',
    ['modify other', 'modify anything'],
  ],
  [
    {
      ...OPEN,
      ...RESTRICTED,
      toOpen: false,
      permissions: { ...FIRST_CHOICE.permissions, printing: 'lowResolution' as const, copying: false },
    },
    'Öffnen ohne Kennwort. Mit eingeschränkten Rechten.',
    ['extract for any purpose', 'print high resolution', 'modify other', 'modify anything'],
  ],
])('qpdf finds the rights of choice %#', async (changes, description, forbidden) => {
  const choice = { ...FIRST_CHOICE, ...changes };
  const protection = protectionOf(choice);
  expect([choiceError(choice), describeProtection(protection)]).toEqual([undefined, description]);
  const { doc, page } = await rawDocument();
  page('');
  const bytes = await encryptWithPassword(await savePdf(doc), protection);
  // A file without a password to open is tried with the empty one, which qpdf must then accept as
  // the user password.
  const args = ['--show-encryption', `--password=${choice.toOpen ? choice.password : ''}`, 'a.pdf'];
  const { stdout } = await runJudge('qpdf', args, { 'a.pdf': bytes });
  expect(stdout).toContain('Supplied password is user password');
  // The order counts as well: the rights are listed as qpdf prints them.
  expect(Array.from(stdout.matchAll(/^(.*): not allowed/gm), ([, right]) => right)).toEqual(forbidden);
});
