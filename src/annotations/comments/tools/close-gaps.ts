/**
 * The engine's marker colours each piece of a line by itself. Between pieces, as after a full stop in justified text, the
 * paper would show through.
 */

import type { AnnotationEditorUIManager } from 'pdfjs-dist';

/** As shares of the page. */
type Boxes = NonNullable<ReturnType<AnnotationEditorUIManager['getSelectionBoxes']>>;

/** Boxes come in the order of the text. A gap wider than the line is high leads to another column. */
export function closeGaps(boxes: Boxes): Boxes {
  return boxes.map((box, index) => {
    const next = boxes[index + 1];
    if (!next) return box;
    const gap = next.x - box.x - box.width;
    const overlap = Math.min(box.y + box.height, next.y + next.height) - Math.max(box.y, next.y);
    const goesOn = overlap >= Math.min(box.height, next.height) / 2 && gap > 0 && gap <= box.height;
    return goesOn ? { ...box, width: next.x - box.x } : box;
  });
}
