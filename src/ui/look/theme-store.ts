/** The colour scheme: what the person prefers and what that gives on this device right now. */

import { createStore } from '../create-store.ts';
import { THEME_COLORS, THEMES, type ThemePreference, type ThemeScheme } from './look.ts';

export const THEME_KEY = 'parvela.theme';

interface ThemeState {
  preference: ThemePreference;
  scheme: ThemeScheme;
  /** Which variant of an image fits. */
  resolved: 'light' | 'dark';
  set: (preference: ThemePreference) => void;
}

const systemIsDark = globalThis.matchMedia?.('(prefers-color-scheme: dark)');

function readThemePreference(): ThemePreference {
  try {
    const stored = localStorage.getItem(THEME_KEY);
    return THEMES.find(({ value }) => value === stored)?.value ?? 'system';
  } catch {
    return 'system';
  }
}

export function resolveThemeScheme(preference: ThemePreference): ThemeScheme {
  if (preference !== 'system') return preference;
  return systemIsDark?.matches ? 'dark' : 'light';
}

export function applyThemeScheme(scheme: ThemeScheme): void {
  document.documentElement.dataset.theme = scheme;
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', THEME_COLORS[scheme]);
}

function stateOf(preference: ThemePreference): Omit<ThemeState, 'set'> {
  const scheme = resolveThemeScheme(preference);
  return { preference, scheme, resolved: scheme === 'light' ? 'light' : 'dark' };
}

/** Applies nothing at first: `public/first-paint.js` has done that before the first frame. */
export const themeStore = createStore<ThemeState>((setState) => ({
  ...stateOf(readThemePreference()),
  set: (preference) => {
    try {
      localStorage.setItem(THEME_KEY, preference);
    } catch {
      // Without storage the choice holds until the program is closed.
    }
    const next = stateOf(preference);
    applyThemeScheme(next.scheme);
    setState(next);
  },
}));

systemIsDark?.addEventListener('change', () => {
  const { preference } = themeStore.getState();
  if (preference !== 'system') return;
  const next = stateOf(preference);
  applyThemeScheme(next.scheme);
  themeStore.setState(next);
});
