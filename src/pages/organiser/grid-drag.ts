/** Dragging pages within the organiser's grid, and files into it. */

import type { DragEvent, HTMLAttributes } from 'react';
import type { Organiser, OrganiserPage } from './organiser-store.ts';
import { insertFiles, move } from './page-edits.ts';
import { selectedPages, selectOnly } from './selection.ts';

const PAGES_TYPE = 'application/x-parvela-pages';

const tileOf = ({ target }: DragEvent) =>
  target instanceof Element ? target.closest<HTMLElement>('[data-page]') : null;

/** The handlers for the area around the tiles. */
export function gridDragHandlers(organiser: Organiser): HTMLAttributes<HTMLElement> {
  const { store } = organiser;
  /** Not their indices: an edit may end in the middle of the drag. */
  let dragged: Set<OrganiserPage> | undefined;
  const end = () => {
    dragged = undefined;
    store.setState({ dropAt: undefined });
  };

  function placeOf(event: DragEvent): number {
    const tile = tileOf(event);
    if (!tile) return store.getState().pages.length;
    const { left, width } = tile.getBoundingClientRect();
    return Number(tile.dataset.page) + (event.clientX < left + width / 2 ? 0 : 1);
  }

  return {
    onDragStart(event) {
      const tile = tileOf(event);
      if (!tile) return;
      const index = Number(tile.dataset.page);
      if (!store.getState().selected.has(index)) store.setState(selectOnly([index]));
      const indices = selectedPages(store.getState());
      dragged = new Set(indices.map((at) => store.getState().pages[at]));
      event.dataTransfer.setData(PAGES_TYPE, indices.join());
      event.dataTransfer.effectAllowed = 'move';
    },
    onDragOver(event) {
      const { types } = event.dataTransfer;
      if (!types.includes(PAGES_TYPE) && !types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = types.includes(PAGES_TYPE) ? 'move' : 'copy';
      const dropAt = placeOf(event);
      if (dropAt !== store.getState().dropAt) store.setState({ dropAt });
    },
    onDragLeave({ currentTarget, relatedTarget }) {
      if (!currentTarget.contains(relatedTarget as Node | null)) store.setState({ dropAt: undefined });
    },
    onDrop(event) {
      event.preventDefault();
      const { files, types } = event.dataTransfer;
      const pages = store.getState().pages.flatMap((page, index) => (dragged?.has(page) ? index : []));
      if (types.includes(PAGES_TYPE) && pages.length > 0) void move(organiser, pages, placeOf(event));
      else if (files.length > 0) void insertFiles(organiser, [...files], placeOf(event));
      end();
    },
    onDragEnd: end,
  };
}
