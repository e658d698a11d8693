/**
 * What every document view shows right now: page, zoom, layout, search state. The page view writes it from the engine's
 * events; everybody else reads it and acts through `view-commands.ts`.
 */

import { createStore } from '../ui/create-store.ts';
import { EDITOR_MODE_NONE, type FindStateName, type ScrollModeName, type SpreadModeName } from './engine-codes.ts';

export interface ViewState {
  /** 1-based. */
  page: number;
  /** 0 until the pages are set up. */
  pages: number;
  /** 1 = 100 %. */
  scale: number;
  /** The zoom as it was set: a keyword such as `page-width`, or a number as text. */
  scaleValue: string;
  /** Turn of the whole view in degrees, on top of each page's own rotation. */
  rotation: number;
  scroll: ScrollModeName;
  spread: SpreadModeName;
  /** The engine's code of the annotation editor that is on, 0 for none. */
  editorMode: number;
  /** That editor can take back its last step by itself, or bring it again. */
  editorUndo: boolean;
  editorRedo: boolean;
  /** Something that was entered into form fields can be taken back, or brought again. */
  fieldUndo: boolean;
  fieldRedo: boolean;
  /** Brings back typed text that was given up, as long as the document is as it was then. */
  givenUp: { state: string; bringBack: () => void } | null;
  find: { current: number; total: number; state: FindStateName };
  /** The pages of the document are set up. Stays true while edits swap the document. */
  ready: boolean;
}

const DEFAULT_VIEW_STATE: ViewState = {
  page: 1,
  pages: 0,
  scale: 1,
  scaleValue: 'auto',
  rotation: 0,
  scroll: 'vertical',
  spread: 'none',
  editorMode: EDITOR_MODE_NONE,
  editorUndo: false,
  editorRedo: false,
  fieldUndo: false,
  fieldRedo: false,
  givenUp: null,
  find: { current: 0, total: 0, state: 'idle' },
  ready: false,
};

interface ViewStore {
  /** By view id: the document's id for its main view, see `splitViewId` for the second one. */
  views: Record<string, ViewState>;
  set: (viewId: string, patch: Partial<ViewState>) => void;
  drop: (viewId: string) => void;
}

export const viewStore = createStore<ViewStore>((set) => ({
  views: {},
  set: (viewId, patch) =>
    set(({ views }) => ({ views: { ...views, [viewId]: { ...(views[viewId] ?? DEFAULT_VIEW_STATE), ...patch } } })),
  drop: (viewId) =>
    set(({ views }) => {
      const { [viewId]: _gone, ...others } = views;
      return { views: others };
    }),
}));

/** The state of a view outside of React. */
export function readViewState(viewId: string | null | undefined): ViewState {
  return (viewId && viewStore.getState().views[viewId]) || DEFAULT_VIEW_STATE;
}

const wholeState = (state: ViewState): unknown => state;

/**
 * View hook: the state of a view. Give a selector for the one field you show, or every page change draws you again:
 * `viewStateOf(viewId, (view) => view.page)`.
 */
export function viewStateOf(viewId: string | null | undefined): ViewState;
export function viewStateOf<T>(viewId: string | null | undefined, select: (state: ViewState) => T): T;
export function viewStateOf(viewId: string | null | undefined, select = wholeState) {
  return viewStore(({ views }) => select((viewId && views[viewId]) || DEFAULT_VIEW_STATE));
}

/** The id of the second view that a document shows beside its main one. */
export function splitViewId(documentId: string): string {
  return `${documentId}:split`;
}
