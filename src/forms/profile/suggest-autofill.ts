/** Recognises by a field's label or name which of the person's own data it asks for. */

import type { FormValues } from '../exchange/form-values.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import type { Profile, ProfileKey } from './profile-store.ts';

/** The last four are put together from several entries. */
type MatchKey = ProfileKey | 'name' | 'surnameFirst' | 'town' | 'address';

/** The first that fits counts: "E-Mail-Adresse" is no address, "Vorname" not the whole name. */
const PROFILE_MATCHERS: readonly [MatchKey, RegExp][] = [
  ['ustid', /ust\W{0,2}id|umsatzsteuer\W?id|vat\W?(id|no|number)/],
  ['steuernummer', /steuer\W?(nr|nummer|id)|tax\W?(number|no|id)|\bstnr\b/],
  ['iban', /\biban\b/],
  ['bic', /\b(bic|swift)\b/],
  ['geburtsdatum', /geburtsdatum|geb\W?datum|\b(geb|dob)\b|date\W?of\W?birth|birth\W?date/],
  ['email', /e\W?mail/],
  ['telefon', /telefon|\btel\b|phone|mobil|handy/],
  // Before the single entries that these ask for together.
  ['name', /vor\W{0,2}und\W?nachname/],
  ['surnameFirst', /name\s*(,|\/|und)\s*vorname/],
  ['town', /\b(plz|postleitzahl)\s*(,|\/|und)?\s*(wohn)?ort\b/],
  ['vorname', /vorname|(first|given)\W?name|rufname/],
  ['nachname', /nachname|familienname|surname|(last|family)\W?name/],
  ['firma', /firma|unternehmen|company|organi[sz]ation|arbeitgeber|betrieb/],
  ['plz', /\bplz\b|postleitzahl|zip|postal\W?code|postcode/],
  ['ort', /\bort\b|wohnort|stadt|city|town|gemeinde/],
  ['land', /\bland\b|staat\b|country/],
  ['strasse', /strasse|straße|street|hausnummer/],
  ['address', /anschrift|adresse|address|wohnsitz/],
  ['name', /\bname\b|antragsteller|unterzeichner/],
];

export interface AutofillProposal {
  /** The field's full name. */
  field: string;
  label: string;
  value: string;
}

function normalizeFieldLabel(text: string): string {
  return text
    .replace(/([a-zäöü])([A-ZÄÖÜ])/g, '$1 $2')
    .toLowerCase()
    .replace(/[_.]+/g, ' ');
}

function matchProfileKey(name: string, label = ''): MatchKey | undefined {
  const keyIn = (text: string) => PROFILE_MATCHERS.find(([, pattern]) => pattern.test(text))?.[0];
  return keyIn(normalizeFieldLabel(label)) ?? keyIn(normalizeFieldLabel(name));
}

/** Empty when the person has stored nothing for it. */
function profileValue(key: MatchKey, profile: Profile, multiline = false): string {
  const entries = (...keys: ProfileKey[]) => keys.flatMap((one) => profile[one]?.trim() || []).join(' ');
  if (key === 'name') return entries('vorname', 'nachname');
  if (key === 'surnameFirst') return [entries('nachname'), entries('vorname')].filter(Boolean).join(', ');
  if (key === 'town') return entries('plz', 'ort');
  if (key !== 'address') return entries(key);
  return [entries('strasse'), entries('plz', 'ort')].filter(Boolean).join(multiline ? '\n' : ', ');
}

/** Only for text fields that are empty. */
export function suggestAutofill(
  fields: readonly FieldInfo[],
  values: FormValues,
  profile: Profile,
): AutofillProposal[] {
  return fields.flatMap(({ name, label, type, multiline }) => {
    const held = values.get(name);
    if (type !== 'text' || (typeof held === 'string' && held.trim())) return [];
    const key = matchProfileKey(name, label);
    const value = key && profileValue(key, profile, multiline);
    return value ? [{ field: name, label: label ?? name, value }] : [];
  });
}
