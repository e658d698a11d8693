/** Gives the focus back to the line that somebody edits by keyboard. */

import { useEffect, useRef } from 'react';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { lineEditStore } from './line-edit.ts';

interface KeyboardLine {
  documentId: string;
  page: number;
  /** On the page, where the line begins. */
  origin: readonly number[];
}

/** The line that was last opened with the keyboard. Writing it draws the page's buttons anew, which drops the focus. */
let keyboardLine: KeyboardLine | undefined;

export function noteKeyboardLine(line: KeyboardLine): void {
  keyboardLine = line;
}

/** View hook: gives the focus back to where the keyboard left off, unless it has gone elsewhere. */
export function useKeyboardLine(documentId: string, page: number, lines: readonly TextLine[] = []) {
  const buttons = useRef<(HTMLButtonElement | null)[]>([]);
  const isTyping = lineEditStore(({ edit }) => edit !== null);
  useEffect(() => {
    if (isTyping || lines.length === 0 || keyboardLine?.documentId !== documentId || keyboardLine.page !== page) return;
    if (document.activeElement !== document.body) return;
    const [x, y] = keyboardLine.origin;
    const distances = lines.map(({ origin }) => Math.hypot(origin[0] - x, origin[1] - y));
    buttons.current[distances.indexOf(Math.min(...distances))]?.focus({ preventScroll: true });
  }, [isTyping, lines, documentId, page]);
  useEffect(() => {
    const forget = () => {
      keyboardLine = undefined;
    };
    window.addEventListener('pointerdown', forget, true);
    return () => window.removeEventListener('pointerdown', forget, true);
  }, []);
  return buttons.current;
}
