/** Compresses an open document as one step to undo, and only when it gets smaller. */

import { savePdf } from '../../pdf/document.ts';
import { pluralCount } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { confirmSignedChange, currentBytes, replaceDocumentBytes } from '../../workspace/documents/edit-document.ts';
import { loadForRewriting } from '../../workspace/documents/write-change.ts';
import { compressDocument } from './compress-document.ts';
import type { CompressionLevel } from './compression-levels.ts';
import { describeLargeParts } from './large-parts.ts';
import { resampleImage } from './resample-image.ts';

const LABEL = 'Komprimieren';

export interface CompressionOutcome {
  /** In bytes; equal when the document stayed as it was. */
  before: number;
  after: number;
  images: number;
  /** What keeps the file large, as a sentence; empty when nothing stands out. */
  largeParts: string;
}

/**
 * Resolves to undefined when the change to a signed document isn't confirmed; nothing has been
 * read or changed by then. Otherwise the work is done on a copy loaded from the bytes, and the
 * open document is touched only by the last step, once the result has proved smaller.
 */
export async function compressOpenDocument(
  id: string,
  level: CompressionLevel,
): Promise<CompressionOutcome | undefined> {
  if (!(await confirmSignedChange(id))) return undefined;
  return runDocumentTask(id, LABEL, async (record, { signal, onProgress }) => {
    const previous = await currentBytes(record);
    const doc = await loadForRewriting(previous, record.password);
    const { images, atLevel } = await compressDocument(doc, level, resampleImage, onProgress);
    const bytes = await savePdf(doc);
    // A cancelled run ends here, before any message appears and before the document is replaced.
    signal.throwIfAborted();
    const largeParts = describeLargeParts(doc, bytes.length, atLevel);
    // Equal size counts as no gain. The new bytes are dropped together with their pictures, so
    // `images` is 0 here, whatever was recomputed.
    if (bytes.length >= previous.length) {
      notify.info('Kleiner geht es mit dieser Stufe nicht. Das Dokument bleibt, wie es ist.');
      return { before: previous.length, after: previous.length, images: 0, largeParts };
    }
    await replaceDocumentBytes(id, bytes, LABEL, previous);
    return { before: previous.length, after: bytes.length, images, largeParts };
  });
}

/**
 * The first test also keeps an empty `before` away from the division.
 */
export function describeSaving({ before, after, images }: CompressionOutcome): string {
  if (after >= before) return 'Keine Ersparnis.';
  const recomputed = images > 0 ? `, ${pluralCount(images, 'Bild', 'Bilder')} neu berechnet` : '';
  // A saving that rounds to 0 is falsy and becomes words: from 1000 to 996 bytes is 0.4, so
  // "Weniger als 1".
  const percent = Math.round((1 - after / before) * 100) || 'Weniger als 1';
  return `${percent} % kleiner${recomputed}.${forPointer(' Rückgängig mit Strg+Z.', '')}`;
}
