/** Recognises by a field's label or name which of the person's own data it asks for. */

import type { FormValues } from '../exchange/form-values.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import type { Profile, ProfileKey } from './profile-store.ts';

/** Put together from several entries, or a part of one. */
type MatchKey = ProfileKey | 'name' | 'surnameFirst' | 'town' | 'address' | 'street' | 'houseNumber' | 'person';

/** The first that fits counts: "E-Mail-Adresse" is no address, "Vorname" not the whole name. */
const PROFILE_MATCHERS: readonly [MatchKey, RegExp][] = [
  ['ustid', /ust\W{0,2}id|umsatzsteuer\W?id|vat\W?(id|no|number)/],
  ['steuernummer', /steuer\W?(nr|nummer|id)|tax\W?(number|no|id)|\bstnr\b/],
  ['iban', /\biban\b/],
  ['bic', /\b(bic|swift)\b/],
  ['geburtsdatum', /geburtsdatum|geb\W?datum|\b(geb|dob)\b|date\W?of\W?birth|birth\W?date/],
  ['email', /e\W?mail/],
  ['telefon', /telefon|\btel\b|phone|\bmobil|handy/],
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
  ['strasse', /(strasse|straße|street).*(nr|nummer|number|\bno\b)/],
  ['street', /strasse|straße|street/],
  ['houseNumber', /haus\W?(nr|nummer)|house\W?(no|number)/],
  ['address', /anschrift|adresse|address|wohnsitz/],
  ['person', /antragsteller|unterzeichner/],
  ['name', /\bname\b/],
];

/** Forms ask for the data of others too. */
const SOMEONE_ELSE =
  /\b(kind|kindes|kinder|bank|(kredit|geld)instituts?|ehegatt\w*|ehefrau|ehemann\w*|(ehe)?partner\w*|mutter|vaters?|eltern|vermieter\w*|(haus)?(arzt|arztes|ärztin)|arbeitgeber\w*|krankenkasse|abweichend\w*|notfall\w*)\b/;
/** "Ort der Veranstaltung", "Anschrift des Betriebs", but not "IBAN des Kontoinhabers". */
const SOMETHING_NAMED =
  /\b(der|des)\s+(?!antragst|unterz|kontoinh|mitglied|versichert|versicherungsn|teilnehm|bewerb|mieter|patient|reisend|auftragg|bestell|käufer|wohn)/;
/** Where a company is, not how it is called. */
const PLACE_OF_COMPANY = /(anschrift|adresse|sitz)\b.*(firma|arbeitgeber|unternehmen|betrieb)/;
const OF_ACCOUNT: readonly (MatchKey | undefined)[] = ['iban', 'bic', 'firma'];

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
  const texts = [label, name].map(normalizeFieldLabel);
  const keyIn = (text: string) => PROFILE_MATCHERS.find(([, pattern]) => pattern.test(text))?.[0];
  const key = keyIn(texts[0]) ?? keyIn(texts[1]);
  if (key === 'firma' && texts.some((text) => PLACE_OF_COMPANY.test(text))) return undefined;
  const isOther = texts.some((text) => SOMEONE_ELSE.test(text) || SOMETHING_NAMED.test(text));
  return isOther && !OF_ACCOUNT.includes(key) ? undefined : key;
}

/** A field means less when its neighbour asks for the rest. */
const PARTS: Partial<Record<MatchKey, { neighbour: MatchKey; part: MatchKey; whole: MatchKey }>> = {
  name: { neighbour: 'vorname', part: 'nachname', whole: 'name' },
  street: { neighbour: 'houseNumber', part: 'street', whole: 'strasse' },
};
/** Fields between the two, such as a title. */
const NEAR = 2;

function keyAmong(keys: readonly (MatchKey | undefined)[], index: number): MatchKey | undefined {
  const key = keys[index];
  const parts = key && PARTS[key];
  if (!parts) return key;
  const around = keys.slice(Math.max(0, index - NEAR), index + NEAR + 1);
  return around.includes(parts.neighbour) ? parts.part : parts.whole;
}

/** "Hauptstr. 5a" as its name and its number. */
function splitStreet(street = ''): [name: string, houseNumber: string] {
  const [, name, houseNumber] = /^(.*\D)\s+(\d+\s?[a-z]?(?:\s?[-/]\s?\d+\s?[a-z]?)?)$/i.exec(street.trim()) ?? [];
  return name ? [name, houseNumber] : [street.trim(), ''];
}

/** Empty when the person has stored nothing for it. */
function profileValue(key: MatchKey, profile: Profile, multiline = false): string {
  const entries = (...keys: ProfileKey[]) => keys.flatMap((one) => profile[one]?.trim() || []).join(' ');
  if (key === 'street' || key === 'houseNumber') return splitStreet(profile.strasse)[key === 'street' ? 0 : 1];
  if (key === 'name' || key === 'person') return entries('vorname', 'nachname');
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
  const keys = fields.map(({ name, label }) => matchProfileKey(name, label));
  return fields.flatMap(({ name, label, type, multiline }, index) => {
    const held = values.get(name);
    if (type !== 'text' || (typeof held === 'string' && held.trim())) return [];
    const key = keyAmong(keys, index);
    const value = key && profileValue(key, profile, multiline);
    return value ? [{ field: name, label: label ?? name, value }] : [];
  });
}
