/** What the start page offers and how it greets. */

import { pickDocuments } from '../../files/pick-files.ts';
import type { ToolId } from '../../tools/tool-id.ts';
import { openPicked } from '../opening.ts';
import { openToolDialog, type ToolEntry } from '../tools.ts';
import type { QuickActionKind } from './home-art.tsx';

interface QuickAction {
  id: ToolId;
  art: QuickActionKind;
  /** Class that gives the drawing its colour. */
  tint: string;
  title: string;
  text: string;
}

export const QUICK_ACTIONS: readonly QuickAction[] = [
  {
    id: 'edit',
    art: 'edit',
    tint: 'text-accent',
    title: 'Text bearbeiten',
    text: 'Direkt auf der Seite ändern, wie in der Textverarbeitung',
  },
  {
    id: 'sign',
    art: 'fill',
    tint: 'text-focus',
    title: 'Ausfüllen',
    text: 'Tabellen, Linien und Kästchen erkennt Parvela von selbst',
  },
  {
    id: 'merge',
    art: 'merge',
    tint: 'text-ok',
    title: 'PDFs kombinieren',
    text: 'Mehrere Dateien zu einem PDF, in deiner Reihenfolge',
  },
  {
    id: 'optimize',
    art: 'compress',
    tint: 'text-warn',
    title: 'Verkleinern',
    text: 'Für E-Mail und Upload, ohne sichtbaren Verlust',
  },
];

export function chooseGreeting(moment = new Date()): string {
  const hour = moment.getHours();
  if (hour < 5 || hour >= 18) return 'Guten Abend';
  return hour < 11 ? 'Guten Morgen' : 'Guten Tag';
}

/** Starts a tool without a document: in its dialog, or on a PDF that the person picks. */
export async function startTool(tool: ToolEntry): Promise<void> {
  if (openToolDialog(tool)) return;
  const files = await pickDocuments({ multiple: false, kinds: ['pdf'] });
  if (files.length) await openPicked(files, tool.id);
}
