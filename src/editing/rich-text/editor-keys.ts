/** The keys that an editing box takes itself. */

import type { RichTextHandle, ToggleCommand } from './editor-operations.ts';

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

export type BoxAlignment = 'left' | 'center' | 'right' | 'justify';

const TOGGLES: Record<string, ToggleCommand> = { b: 'bold', i: 'italic', u: 'underline' };
const ALIGNMENTS: Record<string, BoxAlignment> = { l: 'left', e: 'center', r: 'right', j: 'justify' };

/** What the key does, or null when the box leaves it to its owner. Without `align` the keys for alignment are left. */
export function editorKeyAction(
  { key, code, ctrlKey, metaKey, shiftKey, altKey }: KeyPress,
  editor: RichTextHandle,
  align?: (alignment: BoxAlignment) => void,
): (() => void) | null {
  // On many keyboards Strg and Alt together write letters.
  if (!(ctrlKey || metaKey) || altKey) return null;
  const letter = key.toLowerCase();
  if (letter === 'z') return shiftKey ? () => editor.redo() : () => editor.undo();
  if (!shiftKey) {
    if (letter === 'y') return () => editor.redo();
    const toggle = TOGGLES[letter];
    // Only what is typed next changes while nothing is selected.
    if (toggle) return () => document.execCommand(toggle);
    if (align && ALIGNMENTS[letter]) return () => align(ALIGNMENTS[letter]);
  }
  if (shiftKey && letter === 'l') return () => editor.list();
  if (key === '>' || key === ']' || (shiftKey && code === 'Period')) return () => editor.resize(1);
  if (key === '<' || key === '[' || (shiftKey && code === 'Comma')) return () => editor.resize(-1);
  // People also zoom with these, and would raise or lower the whole text.
  if (!shiftKey && (key === '+' || key === '=') && !editor.hasSelection()) return null;
  if (key === '+' || (shiftKey && (key === '=' || key === '*'))) return () => editor.script('super');
  if (!shiftKey && (key === '=' || key === '#')) return () => editor.script('sub');
  if (key === ' ') return () => editor.clear();
  if (shiftKey && letter === 'c') return () => editor.copyFormat();
  if (shiftKey && letter === 'v') return () => void editor.pasteFormat();
  return null;
}
