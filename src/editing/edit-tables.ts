/** What the edit panel offers. */

import { forPointer } from '../ui/taps.ts';
import type { EditToolValues } from './edit-tool-store.ts';

/**
 * `id` takes its type from the store, so an entry whose mode the union lacks doesn't compile. A
 * mode added to the union raises no error here and has no entry until one is written.
 */
export interface EditMode {
  id: EditToolValues['mode'];
  label: string;
  /**
   * Already the wording for one kind of pointer: `forPointer` is called while the module loads, so
   * a hint doesn't change afterwards.
   */
  hint: string;
}

/** In the order of the panel. */
export const TEXT_EDIT_TOOLS: readonly EditMode[] = [
  {
    id: 'text',
    label: 'Text bearbeiten',
    hint: forPointer(
      'Auf eine Zeile klicken und überschreiben. Enter übernimmt, Esc bricht ab. Der alte Text wird aus der Seite entfernt, nicht überdeckt.',
      'Auf eine Zeile tippen und überschreiben. Der Haken übernimmt, das Kreuz bricht ab. Der alte Text wird aus der Seite entfernt, nicht überdeckt.',
    ),
  },
  {
    id: 'add',
    label: 'Text hinzufügen',
    hint: forPointer(
      'Auf die Stelle klicken, an der der Text beginnen soll, und schreiben. Umschalt und Enter beginnt eine neue Zeile.',
      'Auf die Stelle tippen, an der der Text beginnen soll, und schreiben.',
    ),
  },
  {
    id: 'image',
    label: 'Bilder bearbeiten',
    hint: forPointer(
      'Ein Bild anklicken und ziehen, an der Ecke die Größe ändern. Drehen, Zuschneiden, Ausrichten, Ersetzen und Löschen stehen am Bild; Pfeiltasten verschieben um einen Punkt.',
      'Ein Bild antippen, dann ziehen oder an der Ecke die Größe ändern. Drehen, Zuschneiden, Ausrichten, Ersetzen und Löschen stehen am Bild.',
    ),
  },
];

/**
 * The store's `color` is a plain string filled from the settings, so it can hold a value that is
 * missing from this list.
 */
export const EDIT_TEXT_COLORS: readonly { value: string; label: string }[] = [
  { value: '#182236', label: 'Tinte' },
  { value: '#475366', label: 'Grau' },
  { value: '#B8243C', label: 'Rot' },
  { value: '#2341C4', label: 'Blau' },
  { value: '#067647', label: 'Grün' },
];

/** Points. */
export const SMALLEST_NEW_TEXT = 4;
export const LARGEST_NEW_TEXT = 144;
/**
 * The edit tool's store starts with the size from the settings, not with this one.
 */
export const USUAL_NEW_TEXT = 11;
