/** Recognises by a field's label or name which of the person's own data it asks for. */

import type { FormValues } from '../exchange/form-values.ts';
import { datePartOf, partOfDate } from '../fields/date-places.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import type { Profile, ProfileKey } from './profile-store.ts';

/** Put together from several entries, or a part of one. */
type MatchKey =
  ProfileKey | 'taxId' | 'name' | 'surnameFirst' | 'town' | 'address' | 'street' | 'houseNumber' | 'person';

/** The first that fits counts: "E-Mail-Adresse" is no address, "Vorname" not the whole name. */
const PROFILE_MATCHERS: readonly [MatchKey, RegExp][] = [
  ['ustid', /ust\W{0,2}id|umsatzsteuer\W?id|vat\W?(id|no|number)/],
  ['taxId', /steuer\W?id/],
  ['steuernummer', /steuer\W?(nr|nummer)|tax\W?(number|no|id)|\bstnr\b/],
  ['iban', /\biban\b/],
  ['bic', /\b(bic|swift)\b/],
  ['geburtsdatum', /geburtsdatum|geb\W?datum|\b(geb|dob)\b|date\W?of\W?birth|birth\W?date|geboren\W?am/],
  ['email', /e\W?mail/],
  ['telefon', /telefon|\btel\b|phone|\bmobil|handy/],
  // Before the single entries that these ask for together.
  ['surnameFirst', /name\s*(,|\/|und|u)\s*vorname/],
  ['name', /\bvor(name)?\s*-?\s*(,|\/|und|u)\s*(nach|zu|familien)?name\b|\bvorname (nach)?name\b/],
  ['town', /\b(plz|postleitzahl)\s*(,|\/|und|u|\+)?\s*(wohn)?ort\b/],
  ['vorname', /vorname|(first|given)\W?name|rufname/],
  ['nachname', /nachname|familienname|\bzuname|surname|(last|family)\W?name/],
  ['firma', /firma|unternehmen|company|organi[sz]ation|arbeitgeber|betrieb/],
  ['plz', /\bplz\b|postleitzahl|zip|postal\W?code|postcode/],
  ['ort', /\bort\b|wohnort|stadt(?!teil|werke)|city|town|gemeinde/],
  ['land', /\bland\b|staat\b|country/],
  ['strasse', /(strasse|straße|street|\bstr\b).*(nr|nummer|number|\bno\b)/],
  ['street', /strasse|straße|street|\bstr\b/],
  ['houseNumber', /haus\W?(nr|nummer)|house\W?(no|number)/],
  ['address', /anschrift|adresse|address|wohnsitz/],
  ['name', /\bname\b/],
  ['person', /antragsteller|unterzeichner/],
];

/** Forms ask for the data of others too, for those of a second person, and for earlier names and addresses. */
const SOMEONE_ELSE =
  /\b(geb\W+(name|ort|land)|kind|kindes|kinder|tochter|sohn|sohnes|schüler\w*|steuerberater\w*|ehegatt\w*|ehefrau|ehemann\w*|(ehe|lebens)?partner\w*|mutter|vaters?|eltern|vermieter\w*|(haus)?(arzt|arztes|ärztin)|arbeitgeber\w*|krankenkasse|abweichend\w*|notfall\w*|(zahlungs)?empfängers?|mit(antragsteller|mieter|reisende|versicherte)\w*|(miet)?objekts?|früher\w*|bisherig\w*|alter?|zweite\w*|person b|[2-9]\s*(person|antragsteller|mieter)\w*|(person|antragsteller|mieter|kontoinhaber)\w*\s*[2-9])\d*\b/;
/** Of those, the ones whose birth date forms ask for, too. */
const RELATIVE =
  /\b(kind|kindes|tochter|sohn|sohnes|schülers?|schülerin|ehegatt\w*|ehefrau|ehemann\w*|(ehe|lebens)?partner\w*)\d*\b/;
const BANK = /\b(bank|(kredit|geld)instituts?)\b/;
/** "Ort der Veranstaltung", "Anschrift des Betriebs", but not "IBAN des Kontoinhabers". */
const SOMETHING_NAMED =
  /\b(der|des)\s+(?!antragst|unterz|kontoinh|mitglied|versichert|versicherungsn|teilnehm|bewerb|mieter|patient|reisend|auftragg|bestell|käufer|wohn)/;
/** Where a company is, not how it is called. */
const PLACE_OF_COMPANY = /(anschrift|adresse|sitz)\b.*(firma|arbeitgeber|unternehmen|betrieb)/;
/** "Betriebsnummer", "Rechtsform des Unternehmens" */
const ABOUT_COMPANY =
  /(betriebs|unternehmens|firmen)\W?(nummer|nr|form|größe|stätte|rat|ausgabe|einnahme)|rechtsform|anzahl/;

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

const textsOf = ({ name, label = '' }: FieldInfo) => [label, name].map(normalizeFieldLabel);
const asksForName = (field: FieldInfo) => textsOf(field).some((text) => /name\b/.test(text));
const isAboutRelative = (field: FieldInfo) => textsOf(field).some((text) => RELATIVE.test(text));

function matchProfileKey(name: string, label = ''): MatchKey | undefined {
  const texts = [label, name].map(normalizeFieldLabel);
  const keyIn = (text: string) => PROFILE_MATCHERS.find(([, pattern]) => pattern.test(text))?.[0];
  const key = keyIn(texts[0]) ?? keyIn(texts[1]);
  const says = (pattern: RegExp) => texts.some((text) => pattern.test(text));
  if (key === 'firma') return says(PLACE_OF_COMPANY) || says(ABOUT_COMPANY) ? undefined : key;
  // Of accounts, the bank is no stranger.
  if (says(SOMEONE_ELSE) || (key !== 'iban' && key !== 'bic' && (says(BANK) || says(SOMETHING_NAMED))))
    return undefined;
  return key;
}

/** A field means less when its neighbour asks for the rest. */
const PARTS: Partial<Record<MatchKey, { neighbour: MatchKey; part: MatchKey; whole: MatchKey }>> = {
  name: { neighbour: 'vorname', part: 'nachname', whole: 'name' },
  street: { neighbour: 'houseNumber', part: 'street', whole: 'strasse' },
};
/** Fields between the two, such as a title. */
const NEAR = 2;

const REST_OF_NAME: Partial<Record<MatchKey, MatchKey>> = { vorname: 'nachname', nachname: 'vorname' };

/** "Vorname" behind "Familienname des Kindes" is the child's, unless a "Nachname" follows and begins another person. */
function isRestOfRelative(fields: readonly FieldInfo[], keys: readonly (MatchKey | undefined)[], index: number) {
  const key = keys[index];
  const rest = key && REST_OF_NAME[key];
  const before = fields[index - 1];
  return !!rest && keys[index + 1] !== rest && !!before && asksForName(before) && isAboutRelative(before);
}

/** "Geburtsdatum" behind "Name des Kindes" is the child's. */
function isOfRelativeNamedBefore(
  fields: readonly FieldInfo[],
  keys: readonly (MatchKey | undefined)[],
  index: number,
): boolean {
  const named = fields.findLastIndex((field, at) => at < index && at >= index - NEAR && asksForName(field));
  return named >= 0 && (isAboutRelative(fields[named]) || isRestOfRelative(fields, keys, named));
}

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
  // The profile has one entry for both numbers; only the one for a lifetime is eleven digits without a slash.
  if (key === 'taxId') return /^(\d\s?){11}$/.test(entries('steuernummer')) ? entries('steuernummer') : '';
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
    if (key === 'geburtsdatum' && isOfRelativeNamedBefore(fields, keys, index)) return [];
    if (isRestOfRelative(fields, keys, index)) return [];
    const whole = key && profileValue(key, profile, multiline);
    const value = whole && (partOfDate(whole, datePartOf(fields, index)) ?? whole);
    return value ? [{ field: name, label: label ?? name, value }] : [];
  });
}
