/** The schemes, accents and sizes a person can choose, and how they are put on the page. */

/** A palette is, in order: window, bars and panels, divider lines, text, document area. */
export const THEMES = [
  {
    value: 'system',
    label: 'Wie das System',
    hint: 'Hell am Tag, dunkel, wenn dein Gerät dunkel ist',
    palette: null,
  },
  {
    value: 'light',
    label: 'Hell',
    hint: 'Tessel Light, die Farben der Halvern',
    palette: ['#f5f7fb', '#ffffff', '#dfe4ed', '#182236', '#e9edf4'],
  },
  {
    value: 'dark',
    label: 'Dunkel',
    hint: 'Tessel Dark, ein tiefes Nachtblau',
    palette: ['#0c1220', '#111827', '#29354b', '#e9edf5', '#070b14'],
  },
  {
    value: 'gray',
    label: 'Grau',
    hint: 'Neutrales Anthrazit, ohne Farbstich',
    palette: ['#1f1f24', '#24242a', '#3f3f46', '#f4f4f5', '#141418'],
  },
] as const;

export type ThemePreference = (typeof THEMES)[number]['value'];
export type ThemeScheme = Exclude<ThemePreference, 'system'>;

/** The colour of the browser's own bar. */
export const THEME_COLORS: Record<ThemeScheme, string> = { light: '#f5f7fb', dark: '#0c1220', gray: '#1f1f24' };

export const ACCENTS = [
  { value: 'seal', label: 'Siegelrot', color: '#b8243c' },
  { value: 'logo', label: 'Logorot', color: '#dc392a' },
  { value: 'blue', label: 'Blau', color: '#087bc4' },
  { value: 'green', label: 'Grün', color: '#067647' },
  { value: 'violet', label: 'Violett', color: '#6d3fd0' },
  { value: 'graphite', label: 'Graphit', color: '#3b4a63' },
] as const;

type Accent = (typeof ACCENTS)[number]['value'];

export const UI_SCALES = [
  { value: 0.9, label: 'Kompakt' },
  { value: 1, label: 'Normal' },
  { value: 1.1, label: 'Groß' },
  { value: 1.25, label: 'Sehr groß' },
] as const;

type UiScale = (typeof UI_SCALES)[number]['value'];

export const MOTIONS = [
  { value: 'system', label: 'Wie das System' },
  { value: 'reduce', label: 'Weniger' },
  { value: 'full', label: 'Normal' },
] as const;

export type Motion = (typeof MOTIONS)[number]['value'];

export interface Look {
  accent: Accent;
  uiScale: UiScale;
  motion: Motion;
  darkPages: boolean;
}

/** Leaves the page as `public/first-paint.js` would on a fresh start with the same look. */
export function applyLook({ accent, uiScale, motion, darkPages }: Look): void {
  const root = document.documentElement;
  setMark(root, 'accent', accent === 'seal' ? null : accent);
  setMark(root, 'motion', motion === 'reduce' ? 'reduce' : null);
  setMark(root, 'darkPages', darkPages ? 'on' : null);
  root.style.fontSize = uiScale === 1 ? '' : `${16 * uiScale}px`;
}

function setMark(root: HTMLElement, name: string, value: string | null): void {
  if (value === null) delete root.dataset[name];
  else root.dataset[name] = value;
}
