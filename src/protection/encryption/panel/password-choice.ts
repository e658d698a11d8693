/** From what is typed into the protection panel to the record that saving applies. */

import { normalisedPassword } from '../../../pdf/encryption/password-forms.ts';
import {
  DEFAULT_PERMISSIONS,
  isCertificateProtection,
  type PasswordProtection,
  type Permissions,
  type Protection,
} from '../../../pdf/encryption/protection-record.ts';

export const SHORTEST_PASSWORD = 8;
export const PASSWORDS_DIFFER = 'Die beiden Kennwörter stimmen nicht überein.';

/** Without the letters and digits that look alike. */
const ALPHABET = 'abcdefghijkmnpqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ23456789-_.';
/**
 * Without the "u" flag these know only ASCII letters, so "ü" falls to the last class, as a sign.
 * Underscores and spaces belong to none.
 */
const CHARACTER_CLASSES = [/[a-z]/, /[A-Z]/, /\d/, /[^\w\s]/];

export function ratePassword(password: string): { ok: boolean; text: string } {
  // An empty password is not ok either, but its text is empty, so an untouched field shows no
  // complaint.
  if (password.length < SHORTEST_PASSWORD) return { ok: false, text: password && 'Zu kurz. Mindestens 8 Zeichen.' };
  // Length alone isn't enough: twenty lower-case letters are one class of the three that are
  // needed and stay "Brauchbar".
  const isStrong = password.length >= 12 && CHARACTER_CLASSES.filter((kind) => kind.test(password)).length >= 3;
  return { ok: true, text: isStrong ? 'Starkes Kennwort.' : 'Brauchbar. Länger und gemischter ist sicherer.' };
}

/** Some programs turn "²" into "2" before they try a password, others don't: whichever is stored, half of them fail. */
export function unsureSignError(password: string): string | undefined {
  // A character is taken together with the combining marks after it, so the message shows what the
  // user sees as one sign. An empty password has no match and gives undefined.
  const sign = password.match(/\P{M}\p{M}*/gu)?.find((each) => normalisedPassword(each) !== each);
  return (
    sign &&
    `Nimm im Kennwort ein anderes Zeichen statt „${sign}“: Manche Programme lesen es anders und öffnen die Datei dann nicht.`
  );
}

export function generatePassword(): string {
  // One byte gives one character: 60 % 59 is 1, which picks "b".
  return Array.from(crypto.getRandomValues(new Uint8Array(20)), (byte) => ALPHABET[byte % ALPHABET.length]).join('');
}

/**
 * The state of the form. Text stays in its field when the box above it is unticked, so readers
 * must look at toOpen and restricted before they use a password.
 */
export interface PasswordChoice {
  toOpen: boolean;
  password: string;
  repeated: string;
  restricted: boolean;
  ownerPassword: string;
  permissions: Permissions;
}

/**
 * Changing the content starts forbidden, so ticking the restrictions has an effect before any
 * right is touched.
 */
export const FIRST_CHOICE: PasswordChoice = {
  toOpen: true,
  password: '',
  repeated: '',
  restricted: false,
  ownerPassword: '',
  permissions: { ...DEFAULT_PERMISSIONS, modifying: false },
};

/** The first thing that is wrong with it. */
export function choiceError({
  toOpen,
  password,
  repeated,
  restricted,
  ownerPassword,
}: PasswordChoice): string | undefined {
  // The order decides which message appears, as only the first is returned. With neither box
  // ticked there would be nothing to protect.
  if (!toOpen && !restricted) return 'Wähle ein Kennwort zum Öffnen, Einschränkungen oder beides.';
  if (toOpen && !ratePassword(password).ok) return 'Das Kennwort zum Öffnen braucht mindestens 8 Zeichen.';
  if (toOpen && password !== repeated) return PASSWORDS_DIFFER;
  // Only passwords in use are searched; a doubtful sign in a hidden field must not block the form.
  const unsure = unsureSignError((toOpen ? password : '') + (restricted ? ownerPassword : ''));
  if (unsure) return unsure;
  if (restricted && !ratePassword(ownerPassword).ok) return 'Das Berechtigungskennwort braucht mindestens 8 Zeichen.';
  // With the same password for both, whoever may open the document would also hold the one that
  // lifts the restrictions.
  if (toOpen && restricted && ownerPassword === password) {
    return 'Das Berechtigungskennwort muss sich vom Kennwort zum Öffnen unterscheiden.';
  }
}

/**
 * Expects a choice that choiceError has passed. Without restrictions the opening password serves
 * as owner password too: "abcdefgh" to open gives "abcdefgh" for both, with DEFAULT_PERMISSIONS.
 */
export function protectionOf({
  toOpen,
  password,
  restricted,
  ownerPassword,
  permissions,
}: PasswordChoice): PasswordProtection {
  return {
    ...(toOpen && { userPassword: password }),
    ownerPassword: restricted ? ownerPassword : password,
    permissions: restricted ? permissions : DEFAULT_PERMISSIONS,
  };
}

export function describeProtection(protection: Protection): string {
  if (isCertificateProtection(protection)) {
    const { length } = protection.names;
    return length === 1 ? 'Verschlüsselt für einen Empfänger.' : `Verschlüsselt für ${length} Empfänger.`;
  }
  const opening = protection.userPassword ? 'Öffnen nur mit Kennwort.' : 'Öffnen ohne Kennwort.';
  // Compared by reference, which works because protectionOf hands on DEFAULT_PERMISSIONS itself. A
  // copy with equal values would be described as restricted.
  return `${opening} ${protection.permissions === DEFAULT_PERMISSIONS ? 'Keine Einschränkungen.' : 'Mit eingeschränkten Rechten.'}`;
}
