/** "Meine Daten": what the person has stored about themselves on this device, for forms and letterheads. */

import { onStoredElsewhere, readStoredJson, writeStoredJson } from '../../formats/stored-json.ts';
import { createStore } from '../../ui/create-store.ts';

const STORAGE_KEY = 'parvela.profile';

export type ProfileKey =
  | 'vorname'
  | 'nachname'
  | 'firma'
  | 'strasse'
  | 'plz'
  | 'ort'
  | 'land'
  | 'email'
  | 'telefon'
  | 'geburtsdatum'
  | 'iban'
  | 'bic'
  | 'steuernummer'
  | 'ustid';

/** In the order of the dialog. */
export const PROFILE_FIELDS: readonly { key: ProfileKey; label: string; placeholder?: string }[] = [
  { key: 'vorname', label: 'Vorname' },
  { key: 'nachname', label: 'Nachname' },
  { key: 'firma', label: 'Firma oder Organisation' },
  { key: 'strasse', label: 'Straße und Hausnummer' },
  { key: 'plz', label: 'Postleitzahl' },
  { key: 'ort', label: 'Ort' },
  { key: 'land', label: 'Land', placeholder: 'Deutschland' },
  { key: 'email', label: 'E-Mail-Adresse' },
  { key: 'telefon', label: 'Telefon' },
  { key: 'geburtsdatum', label: 'Geburtsdatum', placeholder: 'TT.MM.JJJJ' },
  { key: 'iban', label: 'IBAN' },
  { key: 'bic', label: 'BIC' },
  { key: 'steuernummer', label: 'Steuernummer' },
  { key: 'ustid', label: 'USt-IdNr.' },
];

/** Only what was entered. */
export type Profile = Partial<Record<ProfileKey, string>>;

function keepFilled(values: object): Profile {
  const filled = PROFILE_FIELDS.map(({ key }) => [key, (values as Profile)[key]] as const);
  return Object.fromEntries(filled.filter(([, value]) => typeof value === 'string' && value.trim()));
}

/** Empty when nothing readable is stored. */
function readProfile(): Profile {
  return keepFilled(readStoredJson(STORAGE_KEY) ?? {});
}

interface ProfileState {
  profile: Profile;
  /** Takes the place of the whole profile; blank values are left out. */
  save: (values: Profile) => void;
}

export const profileStore = createStore<ProfileState>((set) => {
  onStoredElsewhere(STORAGE_KEY, () => set({ profile: readProfile() }));
  return {
    profile: readProfile(),
    save: (values) => {
      const profile = keepFilled(values);
      set({ profile });
      writeStoredJson(STORAGE_KEY, profile);
    },
  };
});
