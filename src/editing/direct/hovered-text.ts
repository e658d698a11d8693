/** Shows what lies beneath the pointer and can be opened: a text of the page, or a place to write. */

import { delay } from '../../pdf/pause.ts';
import { offsetInContainer } from '../../viewer/overlays/overlay-root.ts';
import type { ViewerEntry } from '../../viewer/registry.ts';
import { pageHitAt } from '../../viewer/selection/page-hit.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { lineEditStore } from '../line-editor/line-edit.ts';
import { type LineBox, linesScreenBox } from '../line-editor/line-screen-box.ts';
import { placementForSlot, type TextPlacement, textPlacementStore } from '../placement/text-placement.ts';
import { isOnText, type LineHit, lineAtHit, openSlotAt } from './direct-edit-hits.ts';

export type Hover = { version: number } & ({ box: LineBox; isTapped?: boolean } | { place: TextPlacement });

/** A view that is worked on directly. Its listeners go with the signal. */
export interface DirectView {
  documentId: string;
  viewId: string;
  viewer: ViewerEntry;
  signal: AbortSignal;
  /** A double click or a second tap opens the text beneath it. */
  opensText: boolean;
}

export interface HoveredText {
  clear(): void;
  follow(event: PointerEvent): void;
  /** What a first tap chooses and a second one opens. */
  tapped: Promise<LineHit | null> | null;
  showTapped(found: LineHit): void;
}

/** In milliseconds. A page takes long to read, so those that only pass beneath the pointer while one scrolls aren't. */
const REST = 100;

export const isTextOpen = () => textPlacementStore.getState().open !== null || lineEditStore.getState().edit !== null;

export function hoveredText(view: DirectView, setHover: (hover: Hover | null) => void): HoveredText {
  const { documentId, opensText, signal } = view;
  const { container } = view.viewer;
  let frame = 0;
  /** Answers to an older move don't count. */
  let moves = 0;
  /** The last page on which the pointer has rested. */
  let restedOn = 0;
  const version = () => getDocument(documentId)?.version ?? 0;
  const boxOf = ({ view: { viewport, div }, paragraph }: LineHit) =>
    linesScreenBox(viewport, paragraph, offsetInContainer(container, div));

  const show = async (event: PointerEvent, move: number) => {
    const isOnPage = event.target instanceof Element && event.target.closest('.page');
    const hit = isOnPage ? pageHitAt(container, event.clientX, event.clientY, event.target) : null;
    if (!hit || isTextOpen()) return hovered.clear();
    if (hit.page !== restedOn) {
      await delay(REST);
      if (move !== moves) return;
      restedOn = hit.page;
    }
    const slot = settingsStore.getState().clickToFill ? await openSlotAt(documentId, hit) : null;
    if (move !== moves) return;
    if (slot) return setHover({ place: placementForSlot(documentId, hit.page, slot), version: version() });
    const found = opensText && isOnText(event.target) ? await lineAtHit(documentId, hit) : null;
    if (move !== moves) return;
    setHover(found && { box: boxOf(found), version: version() });
  };

  const hovered: HoveredText = {
    tapped: null,
    clear() {
      moves++;
      hovered.tapped = null;
      cancelAnimationFrame(frame);
      setHover(null);
    },
    follow(event) {
      moves++;
      const move = moves;
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => void show(event, move).catch(console.error));
    },
    showTapped: (found) => setHover({ box: boxOf(found), isTapped: true, version: version() }),
  };
  signal.addEventListener('abort', () => cancelAnimationFrame(frame));
  return hovered;
}
