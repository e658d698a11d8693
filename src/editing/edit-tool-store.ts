/** What the edit tool does with a click on a page, and how new text looks. One state for all documents. */

import type { FontFamily, FontStyle } from '../pdf/fonts/standard-fonts.ts';
import { createStore } from '../ui/create-store.ts';
import { isTextEntryTarget } from '../ui/shortcut.ts';
import { settingsStore } from '../workspace/settings/settings.ts';

export interface EditToolValues {
  /** Change existing text, add new text, or change images. */
  mode: 'text' | 'add' | 'image';
  /** A click on a line edits its whole paragraph. */
  paragraph: boolean;
  /** `auto`: existing text keeps its own font, new text is sans serif. */
  family: 'auto' | FontFamily;
  bold: boolean;
  italic: boolean;
  /** Points. */
  size: number;
  /** New text takes the size of its surroundings. */
  autoSize: boolean;
  /** "#rrggbb" */
  color: string;
  /** The image to select next: page (1-based) and a point on it. */
  imageFocus: { page: number; at: readonly [x: number, y: number] } | null;
  /** The document with a picture that was just placed: that one can be moved at once, whatever tool is open. */
  placedIn: string | null;
}

interface EditToolState extends EditToolValues {
  set: (changes: Partial<EditToolValues>) => void;
}

type FromSettings = Pick<EditToolValues, 'family' | 'size' | 'color' | 'autoSize'>;

function valuesFromSettings(): FromSettings {
  const { textFamily, textSize, textColor, autoSize } = settingsStore.getState();
  return { family: textFamily === 'sans' ? 'auto' : textFamily, size: textSize, color: textColor, autoSize };
}

export const editToolStore = createStore<EditToolState>((set) => ({
  mode: 'text',
  paragraph: false,
  bold: false,
  italic: false,
  imageFocus: null,
  placedIn: null,
  ...valuesFromSettings(),
  set: (changes) => set(changes),
}));

settingsStore.subscribe((now, before) => {
  const fields = ['textFamily', 'textSize', 'textColor', 'autoSize'] as const;
  if (fields.some((field) => now[field] !== before[field])) editToolStore.setState(valuesFromSettings());
});

/** Call it once the picture is in the document. `rect` is where it was placed. */
export function selectPlacedImage(documentId: string, page: number, [x1, y1, x2, y2]: readonly number[]): void {
  // It would take the keys from whoever has gone on to a field.
  if (isTextEntryTarget(document.activeElement)) return;
  editToolStore.setState({ placedIn: documentId, imageFocus: { page, at: [(x1 + x2) / 2, (y1 + y2) / 2] } });
}

/** The font that the tool gives to existing text; empty when that keeps its own. */
export function toolFontOverride(): { font?: FontStyle } {
  const { family, bold, italic } = editToolStore.getState();
  return family === 'auto' ? {} : { font: { family, bold, italic } };
}
