/** What dragging pages means, whether by mouse or by finger. */

import type { Organiser, OrganiserPage } from './organiser-store.ts';
import { move } from './page-edits.ts';
import { selectedPages, selectOnly } from './selection.ts';

export function tileAround(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-page]') : null;
}

/** The gap beside a tile that lies nearer to the pointer. */
export function gapBeside(tile: HTMLElement, clientX: number): number {
  const { left, width } = tile.getBoundingClientRect();
  return Number(tile.dataset.page) + (clientX < left + width / 2 ? 0 : 1);
}

export function createPageDrag(organiser: Organiser, byFinger = false) {
  const { store } = organiser;
  /** On a phone a tick adds to what is ticked: a page that was only moved must not be deleted along with the next one. */
  let staysTicked = true;
  /** Not their indices: an edit may end in the middle of the drag. */
  let dragged: Set<OrganiserPage> | undefined;
  return {
    /** Takes up the tile, with the whole selection when it belongs to that. Gives the indices. */
    start(tile: HTMLElement): number[] {
      const index = Number(tile.dataset.page);
      const isTicked = store.getState().selected.has(index);
      staysTicked = isTicked || !byFinger;
      if (!isTicked) store.setState(selectOnly([index]));
      const indices = selectedPages(store.getState());
      dragged = new Set(indices.map((at) => store.getState().pages[at]));
      return indices;
    },
    over(dropAt: number | undefined): void {
      if (dropAt !== store.getState().dropAt) store.setState({ dropAt });
    },
    /** False when no pages of this grid are on their way. */
    drop(place: number): boolean {
      const pages = store.getState().pages.flatMap((page, index) => (dragged?.has(page) ? index : []));
      if (pages.length === 0) return false;
      const moved = dragged;
      const untick = () =>
        store.setState(({ pages, selected }) => ({
          selected: new Set([...selected].filter((index) => !moved?.has(pages[index]))),
        }));
      void move(organiser, pages, place).then(staysTicked ? undefined : untick);
      return true;
    },
    end(): void {
      dragged = undefined;
      store.setState({ dropAt: undefined });
    },
  };
}
