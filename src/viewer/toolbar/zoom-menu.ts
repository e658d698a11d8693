/** What the toolbar's zoom menu offers. */

import { PERCENT_FORMAT } from '../../ui/formats.ts';

interface ZoomMenuEntry {
  /** A scale value as the page view takes it: a named one or a factor as text. */
  value: string;
  label: string;
  shortcut?: string;
}

export const ZOOM_MENU_PRESETS: ZoomMenuEntry[] = [
  { value: 'auto', label: 'Automatisch' },
  { value: 'page-width', label: 'Seitenbreite', shortcut: 'Strg+2' },
  { value: 'page-fit', label: 'Ganze Seite', shortcut: 'Strg+0' },
  { value: '1', label: 'Originalgröße', shortcut: 'Strg+1' },
];

const ZOOM_MENU_FACTORS = [0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4];

/** The presets, then the factors that are not among them. */
export const ZOOM_MENU_ENTRIES: ZoomMenuEntry[] = [
  ...ZOOM_MENU_PRESETS,
  ...ZOOM_MENU_FACTORS.map((factor) => ({ value: String(factor), label: PERCENT_FORMAT.format(factor) })).filter(
    ({ value }) => !ZOOM_MENU_PRESETS.some((preset) => preset.value === value),
  ),
];
