/*
 * Compares the zoom menu's labels in order: four presets, then the factors except 1, which
 * 'Originalgröße' already covers.
 */
import { expect, test } from 'vitest';
import { ZOOM_MENU_ENTRIES } from './zoom-menu.ts';

test('each zoom stands once in the menu, 100 % as the original size', () => {
  expect(ZOOM_MENU_ENTRIES.map(({ label }) => label.replace('\u00a0', ' '))).toEqual([
    ...['Automatisch', 'Seitenbreite', 'Ganze Seite', 'Originalgröße'],
    ...['50 %', '75 %', '125 %', '150 %', '200 %', '300 %', '400 %'],
  ]);
});
