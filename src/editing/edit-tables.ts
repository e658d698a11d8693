/** What the edit panel offers. */

import type { EditToolValues } from './edit-tool-store.ts';

export interface EditMode {
  id: EditToolValues['mode'];
  label: string;
  hint: string;
}

/** In the order of the panel. */
export const TEXT_EDIT_TOOLS: readonly EditMode[] = [
  {
    id: 'text',
    label: 'Text bearbeiten',
    hint: 'Auf eine Zeile klicken und überschreiben. Enter übernimmt, Esc bricht ab. Der alte Text wird aus der Seite entfernt, nicht überdeckt.',
  },
  {
    id: 'add',
    label: 'Text hinzufügen',
    hint: 'Auf die Stelle klicken, an der der Text beginnen soll, und schreiben. Umschalt und Enter beginnt eine neue Zeile.',
  },
  {
    id: 'image',
    label: 'Bilder bearbeiten',
    hint: 'Ein Bild anklicken und ziehen, an der Ecke die Größe ändern. Drehen, Zuschneiden, Ausrichten, Ersetzen und Löschen stehen am Bild; Pfeiltasten verschieben um einen Punkt.',
  },
];

export const EDIT_TEXT_COLORS: readonly { value: string; name: string }[] = [
  { value: '#182236', name: 'Tinte' },
  { value: '#475366', name: 'Grau' },
  { value: '#B8243C', name: 'Rot' },
  { value: '#2341C4', name: 'Blau' },
  { value: '#067647', name: 'Grün' },
];

/** Points. */
export const SMALLEST_NEW_TEXT = 4;
export const LARGEST_NEW_TEXT = 144;
const USUAL_SIZE = 11;

/** The size of new text that was typed: inside what is offered, and 11 for what is no size. */
export function typedTextSize(text: string): number {
  const size = Number(text.trim().replace(',', '.')) || USUAL_SIZE;
  return Math.min(LARGEST_NEW_TEXT, Math.max(SMALLEST_NEW_TEXT, size));
}
