/**
 * What is drawn on the pages waits in the engine until the next edit writes it, often several things at once. Each is a
 * step of its own all the same: undo takes back one after another.
 */

import { openRenderDocument } from '../../pdf/render-document.ts';
import type { OpenDocument, UndoEntry } from './document-store.ts';
import { wholeBytes } from './earlier-bytes.ts';
import { bytesWithInput, currentInput, type InputState, isDrawingKey, storageOf } from './pending-input.ts';
import { withoutCaches } from './undo-history.ts';

/** By the engine's codes of its editors, as the tools are called. */
const LABELS: Record<number, string> = { 3: 'Textfeld', 9: 'Markieren', 15: 'Zeichnen' };

/** A drawing as the engine would save it. */
interface Drawing {
  annotationType?: number;
  /** Names an annotation that the file already has. */
  id?: string;
  deleted?: boolean;
}

function labelOf({ annotationType = 0, id, deleted }: Drawing): string {
  if (deleted) return 'Kommentar löschen';
  return id ? 'Kommentar ändern' : (LABELS[annotationType] ?? 'Kommentar');
}

export function hasDrawings({ proxy }: Pick<OpenDocument, 'proxy'>): boolean {
  return [...storageOf(proxy)].some(([key]) => isDrawingKey(key));
}

/** The states before each of the drawings in `input`, oldest first. They hold what was typed into fields. */
export function drawingSteps({ proxy, bytes }: Pick<OpenDocument, 'proxy' | 'bytes'>, input: InputState): UndoEntry[] {
  if (![...input.keys()].some(isDrawingKey)) return [];
  const written = [...(storageOf(proxy).serializable.map ?? [])].filter(([key]) => input.has(key));
  const fields = written.filter(([key]) => !isDrawingKey(key));
  const drawings = written.filter(([key]) => isDrawingKey(key));
  const now = Date.now();
  return drawings.map(([, drawing], index) => ({
    bytes: withoutCaches(bytes),
    input: [...fields, ...drawings.slice(0, index)],
    label: labelOf(drawing),
    // Every state has a time of its own.
    at: now - drawings.length + index,
  }));
}

/** What is drawn now, as the state to which the last thing done on the pages has led. `before` is the input without it. */
export function drawnState({ proxy, bytes }: Pick<OpenDocument, 'proxy' | 'bytes'>, before: InputState): UndoEntry {
  const now = currentInput(proxy);
  const written = storageOf(proxy).serializable.map ?? new Map<string, Drawing>();
  const changed = [...now.keys()].find((key) => isDrawingKey(key) && now.get(key) !== before.get(key));
  return {
    bytes: withoutCaches(bytes),
    input: [...written].filter(([key]) => now.has(key)),
    label: labelOf(changed ? written.get(changed)! : { deleted: true }),
    at: Date.now(),
  };
}

/** The whole PDF of an earlier state. */
export async function bytesOfState(
  { bytes: kept, input }: Pick<UndoEntry, 'bytes' | 'input'>,
  password?: string,
): Promise<Uint8Array> {
  const bytes = await wholeBytes(kept);
  if (!input?.length) return bytes;
  const proxy = await openRenderDocument(bytes, { password });
  try {
    for (const [key, value] of input) storageOf(proxy).setValue(key, value);
    // As another object, since the input is no news to whoever installs these bytes.
    return withoutCaches(await bytesWithInput({ bytes, proxy, password }));
  } finally {
    void proxy.loadingTask.destroy();
  }
}
