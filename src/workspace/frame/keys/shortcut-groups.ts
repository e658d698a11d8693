/** The keys as the list "Tastenkürzel" shows them. The page organiser handles its own group itself. */

import type { ToolId } from '../../tools/tool-id.ts';

/**
 * In a group without `tool`, each key must also stand in `SHORTCUTS`, spelled the same, or the
 * browser test fails. A group with `tool` is free of that and may give a key a second meaning:
 * 'Strg+D' is the properties under "Datei" and duplicating under "Seiten organisieren".
 */
interface ShortcutGroup {
  title: string;
  /**
   * The dialog takes `keys` as the React key of a row, so a group may hold each combination only
   * once.
   */
  rows: readonly (readonly [keys: string, label: string])[];
  /** This tool handles the group's keys itself. */
  tool?: ToolId;
}

/**
 * Shown in this order. The list may leave out keys that are bound: 'Strg+Y' and 'Strg+/' work
 * without standing here.
 */
export const SHORTCUT_GROUPS: readonly ShortcutGroup[] = [
  {
    title: 'Datei',
    rows: [
      ['Strg+O', 'Öffnen'],
      ['Strg+S', 'Speichern'],
      ['Strg+Umschalt+S', 'Speichern unter'],
      ['Strg+P', 'Drucken'],
      ['Strg+D', 'Eigenschaften'],
    ],
  },
  {
    title: 'Bearbeiten',
    rows: [
      ['Strg+Z', 'Rückgängig'],
      ['Strg+Umschalt+Z', 'Wiederholen'],
      ['Strg+F', 'Suchen'],
      ['F3', 'Nächster Treffer'],
      ['Umschalt+F3', 'Vorheriger Treffer'],
    ],
  },
  {
    title: 'Ansicht',
    rows: [
      ['Strg+Plus', 'Vergrößern'],
      ['Strg+Minus', 'Verkleinern'],
      ['Strg+0', 'Ganze Seite'],
      ['Strg+1', 'Originalgröße'],
      ['Strg+2', 'Seitenbreite'],
      ['Strg+Umschalt+Plus', 'Ansicht im Uhrzeigersinn drehen'],
      ['Strg+Umschalt+Minus', 'Ansicht gegen den Uhrzeigersinn drehen'],
      ['Strg+L', 'Vollbild'],
      ['Strg+Umschalt+Y', 'Vorlesen ein und aus'],
      ['F4', 'Seitenleiste ein- und ausblenden'],
    ],
  },
  {
    title: 'Seiten organisieren',
    tool: 'organize',
    rows: [
      ['Strg+C', 'Seiten kopieren'],
      ['Strg+X', 'Seiten ausschneiden'],
      ['Strg+V', 'Seiten einfügen, auch in ein anderes Dokument'],
      ['Strg+D', 'Seiten duplizieren'],
      ['Strg+Umschalt+Plus', 'Seiten im Uhrzeigersinn drehen'],
      ['Alt+Pfeil', 'Seiten verschieben'],
      ['Entf', 'Seiten löschen'],
    ],
  },
  {
    title: 'Navigation',
    rows: [
      ['Bild_ab', 'Nächste Seite'],
      ['Bild_auf', 'Vorherige Seite'],
      ['Pos1', 'Erste Seite'],
      ['Ende', 'Letzte Seite'],
      ['Strg+G', 'Gehe zu Seite'],
    ],
  },
];
