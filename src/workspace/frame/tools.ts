/** The catalogue of tools as people see them, and the groups that order and colour them. What a tool shows lies in its folder's `contributions.ts`. */

import {
  Accessibility,
  Columns2,
  Combine,
  FileOutput,
  FilePlus2,
  Info,
  LayoutGrid,
  ListChecks,
  Lock,
  type LucideIcon,
  MessageSquareText,
  ReceiptText,
  Ruler,
  ScanLine,
  ScanText,
  Sheet,
  Shrink,
  Signature,
  SquareDashed,
  SquarePen,
  TextCursorInput,
} from 'lucide-react';
import { type DialogId, dialogStore } from '../../ui/dialog-store.ts';
import type { ToolId } from '../tools/tool-id.ts';

/**
 * One entry of the catalogue. Its `id` is what the groups refer to and what `findTool` searches
 * by, and it is independent of the id in `dialog`: the tool `create-invoice` opens the dialog
 * `invoice`, while the tool `invoice` has no dialog at all.
 */
export interface ToolEntry {
  id: ToolId;
  label: string;
  description: string;
  icon: LucideIcon;
  /** Choosing the tool opens this dialog; it never becomes the document's tool. */
  dialog?: DialogId;
}

/**
 * A new entry also needs its id in one group of `TOOL_GROUPS`. Without that, `toolSections` never
 * reaches it and `toolTint` falls back to the neutral colours. The order here has no effect on the
 * sections, which follow the ids of the groups.
 */
export const TOOLS: readonly ToolEntry[] = [
  { id: 'edit', label: 'Bearbeiten', description: 'Text ändern, Bilder, Kopfzeilen, Wasserzeichen', icon: SquarePen },
  {
    id: 'sign',
    label: 'Ausfüllen & Unterschreiben',
    description: 'Formulare ausfüllen, Unterschrift setzen',
    icon: Signature,
  },
  {
    id: 'forms',
    label: 'Formular erstellen',
    description: 'Felder anlegen, erkennen, Daten verwalten',
    icon: TextCursorInput,
  },
  {
    id: 'responses',
    label: 'Antworten sammeln',
    description: 'Ausgefüllte Formulare zu einer Tabelle',
    icon: Sheet,
    dialog: 'responses',
  },
  {
    id: 'comment',
    label: 'Kommentieren',
    description: 'Markieren, Notizen, Zeichnen, Stempel',
    icon: MessageSquareText,
  },
  { id: 'measure', label: 'Messen', description: 'Strecken, Umfänge und Flächen im Maßstab', icon: Ruler },
  { id: 'redact', label: 'Schwärzen', description: 'Inhalte endgültig entfernen, Muster finden', icon: SquareDashed },
  { id: 'protect', label: 'Schützen', description: 'Kennwort und Rechte, AES-256', icon: Lock },
  { id: 'ocr', label: 'Texterkennung', description: 'Scans durchsuchbar machen, lokal', icon: ScanText },
  {
    id: 'organize',
    label: 'Seiten organisieren',
    description: 'Sortieren, drehen, löschen, einfügen, teilen',
    icon: LayoutGrid,
  },
  {
    id: 'merge',
    label: 'Zusammenführen',
    description: 'Mehrere Dateien zu einem PDF',
    icon: Combine,
    dialog: 'merge',
  },
  {
    id: 'scan',
    label: 'Scannen',
    description: 'Seiten mit Handy oder Kamera erfassen',
    icon: ScanLine,
    dialog: 'scan',
  },
  {
    id: 'actions',
    label: 'Aktionen',
    description: 'Schritte auf viele Dateien anwenden',
    icon: ListChecks,
    dialog: 'actions',
  },
  { id: 'optimize', label: 'Komprimieren', description: 'Dateigröße verringern', icon: Shrink },
  { id: 'compare', label: 'Vergleichen', description: 'Zwei Fassungen gegenüberstellen', icon: Columns2 },
  { id: 'invoice', label: 'E-Rechnung', description: 'ZUGFeRD, Factur-X, XRechnung lesen', icon: ReceiptText },
  {
    id: 'create-invoice',
    label: 'E-Rechnung erstellen',
    description: 'ZUGFeRD-PDF oder XRechnung schreiben',
    icon: FilePlus2,
    dialog: 'invoice',
  },
  { id: 'export', label: 'Exportieren', description: 'Als Bild, Text oder PDF/A speichern', icon: FileOutput },
  { id: 'a11y', label: 'Barrierefreiheit', description: 'Nach PDF/UA prüfen und verbessern', icon: Accessibility },
  { id: 'properties', label: 'Eigenschaften', description: 'Titel, Autor, Sprache, Schriften', icon: Info },
];

interface ToolGroup {
  title: string;
  /** Classes for the tile behind a tool's icon. */
  tint: string;
  /**
   * Gives the order of the tools within the section.
   */
  ids: readonly ToolId[];
}

/**
 * The order of the groups is the order of the sections. An id belongs in one group only:
 * `toolTint` takes the first group that holds it, whereas `toolSections` would list the tool in
 * both.
 */
export const TOOL_GROUPS: readonly ToolGroup[] = [
  {
    title: 'Bearbeiten und Gestalten',
    tint: 'bg-accent-soft text-accent',
    ids: ['edit', 'comment', 'forms', 'responses', 'measure'],
  },
  {
    title: 'Seiten und Dateien',
    tint: 'bg-select text-select-ink',
    ids: ['organize', 'merge', 'scan', 'optimize', 'export', 'compare', 'actions'],
  },
  { title: 'Unterschreiben und Schützen', tint: 'bg-ok-soft text-ok', ids: ['sign', 'protect', 'redact'] },
  {
    title: 'Prüfen und Erkennen',
    tint: 'bg-warn-soft text-warn',
    ids: ['ocr', 'a11y', 'invoice', 'create-invoice', 'properties'],
  },
];

/**
 * Used for an id that stands in no group.
 */
const NEUTRAL_TINT = 'bg-sunken text-ink';

/**
 * Takes any string, so an id that isn't known to be a tool can be looked up too; it gives
 * undefined then. The result is the entry of `TOOLS` itself, not a copy.
 */
export function findTool(id: string): ToolEntry | undefined {
  return TOOLS.find((tool) => tool.id === id);
}

/**
 * The colour belongs to the group, not to the tool: `merge` is found in the second group and gets
 * `bg-select text-select-ink`, as do its neighbours there.
 */
export function toolTint(id: ToolId): string {
  return TOOL_GROUPS.find((group) => group.ids.includes(id))?.tint ?? NEUTRAL_TINT;
}

export interface ToolSection {
  title: string;
  tint: string;
  tools: ToolEntry[];
}

/** The groups with the tools that `accept` lets through; groups without any are left out. */
export function toolSections(accept: (tool: ToolEntry) => boolean = () => true): ToolSection[] {
  // An id without an entry gives an empty array, which `flatMap` drops, so `accept` only sees real
  // entries. Groups are emptied first and left out afterwards: if only `create-invoice` is
  // accepted, the first three end with no tools and one section with one tool remains.
  return TOOL_GROUPS.map(({ title, tint, ids }) => ({
    title,
    tint,
    tools: ids.flatMap((id) => findTool(id) ?? []).filter(accept),
  })).filter(({ tools }) => tools.length > 0);
}

/** Runs a tool that lives in a dialog of its own; gives false for a tool that works on a document. */
export function openToolDialog(tool: ToolEntry): boolean {
  // False means that nothing has been done, and the caller has to bring up the tool in the
  // document itself. True says that the dialog was asked for, not that somebody has finished with
  // it.
  if (!tool.dialog) return false;
  dialogStore.getState().open(tool.dialog);
  return true;
}
