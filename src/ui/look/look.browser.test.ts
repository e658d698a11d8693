/*
 * Checks that two ways of putting a look on the page agree: the script served at /first-paint.js,
 * which works from local storage, and applyLook together with applyThemeScheme. Both write to the
 * same root element and theme-color tag. A snapshot taken after the script is therefore the
 * expected value for the calls that follow on the same page.
 */
import { beforeEach, expect, test } from 'vitest';
import { ACCENTS, applyLook, type Look, MOTIONS, THEME_COLORS, THEMES, UI_SCALES } from './look.ts';
import { applyThemeScheme, resolveThemeScheme, THEME_KEY } from './theme-store.ts';

const root = document.documentElement;
/**
 * applyThemeScheme looks this tag up by its name and does nothing to the bar when there is none.
 */
const themeColor = document.head.appendChild(document.createElement('meta'));
themeColor.name = 'theme-color';

function clearLook() {
  // The attribute map is live: removing while walking it would skip entries, hence the copy.
  for (const { name } of [...root.attributes]) root.removeAttribute(name);
  themeColor.content = '';
}

/**
 * Empty values are left out, since resetting the font size can leave an empty style attribute
 * behind. Sorting makes the order of setting irrelevant.
 */
const attributes = () => ({
  bar: themeColor.content,
  root: [...root.attributes]
    .filter(({ value }) => value)
    .map(({ name, value }) => `${name}=${value}`)
    .sort(),
});

let runFirstPaint: () => void;
beforeEach(async () => {
  // As a function body the script can run many times, each time after the test has filled the
  // storage.
  runFirstPaint = new Function(await (await fetch('/first-paint.js')).text()) as () => void;
  localStorage.clear();
  clearLook();
});

test('a fresh start looks exactly as the page did after the last change', () => {
  const usual: Look = { accent: 'seal', uiScale: 1, motion: 'system', darkPages: false };
  // The last entry differs from the usual look in all four fields and must stay last, because the
  // loop takes it with at(-1).
  const looks: Look[] = [
    usual,
    ...ACCENTS.map(({ value: accent }) => ({ ...usual, accent })),
    ...UI_SCALES.map(({ value: uiScale }) => ({ ...usual, uiScale })),
    ...MOTIONS.map(({ value: motion }) => ({ ...usual, motion })),
    { accent: 'green', uiScale: 1.25, motion: 'reduce', darkPages: true },
  ];
  for (const { value: preference } of THEMES) {
    for (const look of looks) {
      localStorage.setItem(THEME_KEY, preference);
      localStorage.setItem('parvela.settings', JSON.stringify(look));
      clearLook();
      runFirstPaint();
      const started = attributes();

      // From the busiest look back, so that what a look doesn't have must be taken away.
      applyLook(looks.at(-1)!);
      applyThemeScheme(resolveThemeScheme(preference));
      applyLook(look);
      expect(attributes()).toEqual(started);
    }
  }
});

test('a damaged record costs the accent, not the scheme', () => {
  localStorage.setItem(THEME_KEY, 'gray');
  // The JSON breaks off, but the scheme lies under its own key and is still read.
  localStorage.setItem('parvela.settings', '{"accent":');
  runFirstPaint();
  expect(attributes()).toEqual({ bar: THEME_COLORS.gray, root: ['data-theme=gray'] });
});
