/** Dragging pages within the organiser's grid with the mouse, and files into it. */

import type { DragEvent, HTMLAttributes } from 'react';
import type { Organiser } from './organiser-store.ts';
import { createPageDrag, gapBeside, tileAround } from './page-drag.ts';
import { insertFiles } from './page-edits.ts';

const PAGES_TYPE = 'application/x-parvela-pages';

/** The handlers for the area around the tiles. */
export function gridDragHandlers(organiser: Organiser): HTMLAttributes<HTMLElement> {
  const drag = createPageDrag(organiser);
  let byFinger = false;
  const placeOf = ({ target, clientX }: DragEvent) => {
    const tile = tileAround(target);
    return tile ? gapBeside(tile, clientX) : organiser.store.getState().pages.length;
  };
  const onDragOver = (event: DragEvent) => {
    const { types } = event.dataTransfer;
    if (!types.includes(PAGES_TYPE) && !types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = types.includes(PAGES_TYPE) ? 'move' : 'copy';
    drag.over(placeOf(event));
  };

  return {
    onPointerDownCapture({ pointerType }) {
      byFinger = pointerType === 'touch';
    },
    onDragStart(event) {
      const tile = tileAround(event.target);
      // Some platforms begin a drag of their own under a resting finger.
      if (byFinger) event.preventDefault();
      if (!tile || byFinger) return;
      event.dataTransfer.setData(PAGES_TYPE, drag.start(tile).join());
      event.dataTransfer.effectAllowed = 'move';
    },
    // Where the pointer rests right after it came, some browsers never tell that it is over something.
    onDragEnter: onDragOver,
    onDragOver,
    onDragLeave({ currentTarget, relatedTarget }) {
      if (!currentTarget.contains(relatedTarget as Node | null)) drag.over(undefined);
    },
    onDrop(event) {
      event.preventDefault();
      const { files, types } = event.dataTransfer;
      const isMove = types.includes(PAGES_TYPE) && drag.drop(placeOf(event));
      if (!isMove && files.length > 0) void insertFiles(organiser, [...files], placeOf(event));
      drag.end();
    },
    onDragEnd: drag.end,
  };
}
