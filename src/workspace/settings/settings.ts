/** The person's settings: always complete and of the right types, whatever the stored record holds. */

import { onStoredElsewhere, readStoredJson, writeStoredJson } from '../../formats/stored-json.ts';
import { createStore } from '../../ui/create-store.ts';
import { ACCENTS, applyLook, type Look, MOTIONS, UI_SCALES } from '../../ui/look/look.ts';

const SETTINGS_KEY = 'parvela.settings';

export interface Settings extends Look {
  /** The scale a document opens with. */
  openZoom: 'auto' | 'page-width' | 'page-fit' | 'page-actual';
  openLayout: 'continuous' | 'single' | 'spread';
  /** The sidebar panel of a newly opened document. */
  openPanel: 'thumbnails' | 'outline' | 'none';
  /** The tool list stands beside a newly opened document. */
  openTools: boolean;
  /** The next six are for new text on a page. */
  textFamily: 'sans' | 'serif' | 'mono';
  /** Points, 6 to 36. */
  textSize: number;
  /** "#rrggbb" */
  textColor: string;
  /** New text takes the size of what stands beside it and shrinks until it fits. */
  autoSize: boolean;
  spellcheck: boolean;
  /** A click on a fillable place starts typing there. */
  clickToFill: boolean;
  /** Fillable places are highlighted. */
  showSlots: boolean;
  /** Unsaved documents are kept on the device for recovery. */
  keepLocal: boolean;
  /** Every saved state is kept as a version beyond the session. */
  keepVersions: boolean;
  showRecent: boolean;
  /** Empty for no name. */
  authorName: string;
  /** 0.5 to 2 */
  speechRate: number;
  /** Pixels, 14 to 30. */
  readerSize: number;
}

/** Offered for new text, beside a free colour. */
export const TEXT_COLORS = ['#182236', '#000000', '#3155e7', '#b8243c', '#1e7b4f', '#6b7280'];

const DEFAULTS: Settings = {
  accent: 'seal',
  uiScale: 1,
  motion: 'system',
  darkPages: false,
  openZoom: 'auto',
  openLayout: 'continuous',
  openPanel: 'thumbnails',
  openTools: true,
  textFamily: 'sans',
  textSize: 11,
  textColor: TEXT_COLORS[0],
  autoSize: true,
  spellcheck: true,
  clickToFill: true,
  showSlots: true,
  keepLocal: true,
  keepVersions: false,
  showRecent: true,
  authorName: '',
  speechRate: 1,
  readerSize: 18,
};

type Check = (value: unknown) => boolean;

const oneOf =
  (...values: unknown[]): Check =>
  (value) =>
    values.includes(value);
const between =
  (low: number, high: number): Check =>
  (value) =>
    typeof value === 'number' && value >= low && value <= high;
const isBoolean: Check = (value) => typeof value === 'boolean';

const CHECKS: Record<keyof Settings, Check> = {
  accent: oneOf(...ACCENTS.map(({ value }) => value)),
  uiScale: oneOf(...UI_SCALES.map(({ value }) => value)),
  motion: oneOf(...MOTIONS.map(({ value }) => value)),
  darkPages: isBoolean,
  openZoom: oneOf('auto', 'page-width', 'page-fit', 'page-actual'),
  openLayout: oneOf('continuous', 'single', 'spread'),
  openPanel: oneOf('thumbnails', 'outline', 'none'),
  openTools: isBoolean,
  textFamily: oneOf('sans', 'serif', 'mono'),
  textSize: between(6, 36),
  textColor: (value) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value),
  autoSize: isBoolean,
  spellcheck: isBoolean,
  clickToFill: isBoolean,
  showSlots: isBoolean,
  keepLocal: isBoolean,
  keepVersions: isBoolean,
  showRecent: isBoolean,
  authorName: (value) => typeof value === 'string',
  speechRate: between(0.5, 2),
  readerSize: between(14, 30),
};

const FIELDS = Object.keys(CHECKS) as (keyof Settings)[];

/** The fields of `record` that a setting can take; the rest is left out. */
function validFields(record: unknown): Partial<Settings> {
  if (typeof record !== 'object' || record === null) return {};
  const entries = FIELDS.map((field) => [field, (record as Partial<Settings>)[field]] as const);
  return Object.fromEntries(entries.filter(([field, value]) => CHECKS[field](value)));
}

function readSettings(): Settings {
  return { ...DEFAULTS, ...validFields(readStoredJson(SETTINGS_KEY)) };
}

function writeSettings(settings: Settings): void {
  writeStoredJson(SETTINGS_KEY, Object.fromEntries(FIELDS.map((field) => [field, settings[field]])));
}

interface SettingsState extends Settings {
  /** Values that a setting can't take are passed over. */
  update: (changes: Partial<Settings>) => void;
  /** Everything as on the first start, except the author's name. */
  reset: () => void;
}

export const settingsStore = createStore<SettingsState>((set, get) => {
  const change = (changes: Partial<Settings>) => {
    // Onto what is stored now, which another window may have changed, and before any subscriber can fail.
    writeSettings({ ...readSettings(), ...changes });
    set(changes);
  };
  // Whoever switches the copies on this device off means those of all windows.
  onStoredElsewhere(SETTINGS_KEY, () => set(readSettings()));
  return {
    ...readSettings(),
    update: (changes) => change(validFields(changes)),
    reset: () => change({ ...DEFAULTS, authorName: get().authorName }),
  };
});

/** The name on new comments and marks; empty for none. */
export function currentAuthor(): string {
  return settingsStore.getState().authorName.trim();
}

settingsStore.subscribe((settings) => {
  if (globalThis.document) applyLook(settings);
});
