/**
 * The one way to ask the user for a place on a page. A tool files a request for its document; the next click, drag or
 * series of clicks on a page of the document answers it. Who listens to the pointer is `placement-mode-controller.tsx`.
 */

import { createStore } from '../../ui/create-store.ts';

/** [x, y] in PDF user space of a page. */
export type PagePoint = [number, number];

/** An unfinished series of points. */
export interface PlacedPoints {
  /** 1-based. */
  page: number;
  points: PagePoint[];
}

export interface PlacementMode {
  /** `click`: the press is the answer; `drag`: press, drag, release; `points`: a series of clicks. */
  mode: 'drag' | 'points' | 'click';
  /** What is drawn meanwhile; a box when absent. In points mode `polygon` is closed and filled, all else an open path. */
  preview?: 'rect' | 'ellipse' | 'line' | 'arrow' | 'field' | 'redact' | 'polyline' | 'polygon' | 'none';
  /** CSS colour of the preview, the focus colour when absent. */
  color?: string;
  /** What the user should do, shown above the pages with a button that ends the request. */
  hint?: string;
  /** The request stays after an answer, so that several things can be placed in a row. */
  sticky?: boolean;
  /** A drag that a click answers as well, with a frame of the thing's own size. A finger then taps, and its swipe scrolls. */
  fitsClick?: boolean;
  /** A press on a form field goes into it: what is placed there would lie beneath, and not in the form's data. */
  leavesFields?: boolean;
  /** Text beside the pointer for the points so far, for measurements. */
  readout?: (points: PagePoint[], pageNumber: number) => string;
  /** Points mode only: holds the points so far, so that a series goes on after the view was left, or after a crash. */
  series?: { read: () => PlacedPoints | undefined; write: (placed: PlacedPoints | undefined) => void };
  /** The answer opens a box to type in, which gets what is typed before it is there (`replayTypeAhead`). */
  opensText?: boolean;
  onPlace: (pick: PlacePick) => void | Promise<void>;
}

export interface PlacePick {
  /** 1-based number of the page on which the gesture began. */
  page: number;
  /** [x1, y1, x2, y2] around start and end, or around all points; smaller values first. */
  rect: [number, number, number, number];
  start: PagePoint;
  end: PagePoint;
  /** Screen pixels per PDF unit. */
  scale: number;
  /** The pointer hardly moved between press and release. */
  click: boolean;
  /** Given without a pointer, for the middle of what is shown: whoever did it may not see what lies there. */
  byKey?: true;
  /** Points mode only: every point in the order set. */
  points?: PagePoint[];
}

/** Screen pixels; a shorter drag is a click. */
export const CLICK_SLOP = 4;

/** False for a click, and for a drag along a line, which leaves no room for anything to be seen in. */
export function isFrame({ rect: [x1, y1, x2, y2], scale }: PlacePick): boolean {
  return Math.min(x2 - x1, y2 - y1) * scale >= CLICK_SLOP;
}

interface PlacementModeStore {
  byDoc: Record<string, PlacementMode | null>;
  set: (documentId: string, mode: PlacementMode | null) => void;
}

export const placementModeStore = createStore<PlacementModeStore>((set) => ({
  byDoc: {},
  set: (documentId, mode) => set(({ byDoc }) => ({ byDoc: { ...byDoc, [documentId]: mode } })),
}));

/** Files a request in place of a pending one; null ends it. */
export function setPlacementMode(documentId: string, mode: PlacementMode | null): void {
  placementModeStore.getState().set(documentId, mode);
}

/** For the person, who wants none of what was begun. */
export function cancelPlacement(documentId: string): void {
  placementModeStore.getState().byDoc[documentId]?.series?.write(undefined);
  setPlacementMode(documentId, null);
}
