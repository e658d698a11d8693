/** The toolbar's plain commands: buttons where there is room, and entries of its menu where there is not. */

import {
  ChevronDown,
  ChevronUp,
  type LucideIcon,
  Maximize,
  Printer,
  Redo2,
  RotateCw,
  TextInitial,
  Undo2,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { type OpenDocument, toggleTool } from '../../workspace/documents/document-store.ts';
import { printDocument } from '../../workspace/files/saving/print-pdf.ts';
import { canRedoLast, canUndoLast, redoLast, undoLast } from '../undo-commands.ts';
import { rotateView, turnPage, zoomStep } from '../view-commands.ts';
import { enterFullscreen } from './fullscreen.ts';

export interface ToolbarCommand {
  label: string;
  shortcut?: string;
  Icon: LucideIcon;
  /**
   * Takes the id of a view. The result may be anything, such as the promise of enterFullscreen,
   * and is not part of the contract.
   */
  run(viewId: string): unknown;
  /**
   * Gets the document's record, not an id, because the answer depends on its state. A command
   * without this method has no disabled state of its own.
   */
  isDisabled?(doc: OpenDocument): boolean;
}

/**
 * "satisfies" gives the arrow functions their parameter types and still keeps the exact keys, from
 * which the type of COMMANDS is derived.
 */
const TABLE = {
  undo: {
    label: 'Rückgängig',
    shortcut: 'Strg+Z',
    Icon: Undo2,
    run: undoLast,
    // The command is run by id but checked by record, hence the negated check next to the plain
    // function.
    isDisabled: (doc) => !canUndoLast(doc),
  },
  redo: {
    label: 'Wiederholen',
    shortcut: 'Strg+Umschalt+Z',
    Icon: Redo2,
    run: redoLast,
    isDisabled: (doc) => !canRedoLast(doc),
  },
  previousPage: { label: 'Vorherige Seite', shortcut: 'Bild_auf', Icon: ChevronUp, run: (id) => turnPage(id, -1) },
  nextPage: { label: 'Nächste Seite', shortcut: 'Bild_ab', Icon: ChevronDown, run: (id) => turnPage(id, 1) },
  zoomOut: { label: 'Verkleinern', shortcut: 'Strg+Minus', Icon: ZoomOut, run: (id) => zoomStep(id, -1) },
  zoomIn: { label: 'Vergrößern', shortcut: 'Strg+Plus', Icon: ZoomIn, run: (id) => zoomStep(id, 1) },
  rotate: { label: 'Ansicht drehen', shortcut: 'Strg+Umschalt+Plus', Icon: RotateCw, run: (id) => rotateView(id, 90) },
  fullscreen: { label: 'Vollbild', shortcut: 'Strg+L', Icon: Maximize, run: enterFullscreen },
  reflow: { label: 'Textansicht', Icon: TextInitial, run: (id) => toggleTool(id, 'reflow') },
  print: { label: 'Drucken', shortcut: 'Strg+P', Icon: Printer, run: printDocument },
} satisfies Record<string, ToolbarCommand>;

/**
 * The same object under a wider type: with the exact one, reading isDisabled or shortcut from an
 * entry without it would be a type error. Unknown command names still don't compile.
 */
export const COMMANDS: Record<keyof typeof TABLE, ToolbarCommand> = TABLE;
