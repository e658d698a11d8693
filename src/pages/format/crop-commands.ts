/** Crops pages of an open document, as one step to undo. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import { runThrottled } from '../../viewer/sidebar/thumbnails.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { type CropMargins, cropByMargins, cropToBox } from './page-boxes.ts';
import { detectContentBox } from './page-detection.ts';

const LABEL = 'Seiten zuschneiden';

interface MarginCrop {
  pageIndices: readonly number[];
  margins: CropMargins;
}

export const cropMargins = lastingEdit('crop', (id, { pageIndices, margins }: MarginCrop) =>
  editDocument(id, LABEL, (doc) => cropByMargins(doc, pageIndices, margins)),
);

/** `version` is the one that the boxes were found in. After a crash the document is that one again. */
const cropToContents = lastingEdit('contentCrop', (id, boxes: readonly [number, Rect][], version?: number) =>
  editDocument(id, LABEL, (doc) => {
    if (version !== undefined && getDocument(id)?.version !== version)
      throw new Error('Das Dokument hat sich inzwischen geändert.');
    for (const [index, box] of boxes) cropToBox(doc, index, box);
  }),
);

export async function cropAutomatically(id: string, pageIndices: readonly number[]): Promise<void> {
  const found = await runReadingTask(id, 'Ränder suchen', async ({ proxy, version }, { onProgress }) => {
    const boxes = new Map<number, Rect | null>();
    // Two at a time: the pictures of all pages together wouldn't fit into memory.
    const waiting = pageIndices.values();
    const detect = async () => {
      for (const index of waiting) {
        boxes.set(index, await runThrottled(() => detectContentBox(proxy, index + 1)));
        onProgress(boxes.size, pageIndices.length);
      }
    };
    await Promise.all([detect(), detect()]);
    return { boxes, version };
  });
  if (!found) return;
  const boxes = [...found.boxes].flatMap(([index, box]): [number, Rect][] => (box ? [[index, box]] : []));
  await cropToContents(id, boxes, found.version);
}
