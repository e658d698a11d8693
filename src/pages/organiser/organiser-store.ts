/**
 * The state of one organiser. Pages have ids that they keep through its edits: the selection and the pictures follow
 * them at once, and a command given while an edit still runs hits the pages it was meant for.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type FileState, stateOf } from '../../formats/copied-ranges.ts';
import { createStore } from '../../ui/create-store.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { documentTaskQueue } from '../../workspace/documents/document-task.ts';
import { pendingInputKey } from '../../workspace/documents/pending-input.ts';
import { runInOrder } from '../../workspace/documents/waiting-commands.ts';
import { pageRun } from '../page-range.ts';
import { type PageOrigins, type PageStep, type PageStepWatch, redrawnPages, writePageStep } from './page-steps.ts';
import { actedOnPages, type Selection } from './selection.ts';

/** The object is the page's id. */
export interface OrganiserPage {
  /** Another object once the page looks different, so that the one before holds again after undo. */
  look: PageLook;
}

/** What is known of a page's look. */
interface PageLook {
  /** Height by width, as seen. */
  ratio?: number;
  /** The one last drawn. Not its address, which ends with the engine document. */
  picture?: HTMLImageElement;
  /** The tile width that the picture was drawn for; absent while it shows an earlier look. */
  drawnWidth?: number;
}

const outdated = ({ look }: OrganiserPage): PageLook => ({ ...look, drawnWidth: undefined });

/** The pages of one state of the document, with the looks they had in it. */
interface KnownState {
  /** What was typed and isn't in its bytes. */
  input: string;
  pages: readonly (readonly [page: OrganiserPage, look: PageLook])[];
}

interface OrganiserState extends Selection {
  /** The engine document that `pages` belongs to. */
  proxy: PDFDocumentProxy;
  pages: readonly OrganiserPage[];
  /** The gap that something is dragged over: 0 before the first page, the page count behind the last. */
  dropAt: number | undefined;
}

/** Pages and a gap between pages, by their indices. */
interface Aim {
  pages: number[];
  place: number;
}

/** What an edit is about to do to the pages. */
interface ComingStep {
  /** The engine document that it replaces. */
  from: PDFDocumentProxy | undefined;
  origins: PageOrigins;
  redrawn: readonly number[];
}

/** By document: the edits of an organiser that was closed go on beside the one that was opened since. */
const comingSteps = new Map<string, ComingStep>();

const isUndoOrRedo = (before: Pick<OpenDocument, 'redo'>, now: OpenDocument) =>
  now.redo.length > before.redo.length || (before.redo.length > 0 && now.undo.at(-1)?.at === before.redo.at(-1)?.at);

export type Organiser = ReturnType<typeof createOrganiser>;

export function createOrganiser(documentId: string, first: PDFDocumentProxy) {
  const store = createStore<OrganiserState>(() => ({
    proxy: first,
    pages: pageRun(0, first.numPages).map(() => ({ look: {} })),
    selected: new Set(),
    anchor: undefined,
    focus: 0,
    dropAt: undefined,
  }));
  /** Held as long as undo or redo can lead there. */
  const knownStates = new WeakMap<FileState, KnownState>();
  let present = stateNow();

  function stateNow() {
    const record = getDocument(documentId);
    return record && { file: stateOf(record.bytes), input: pendingInputKey(record.proxy), redo: record.redo };
  }

  function announce(origins: PageOrigins, redrawn: readonly number[]): void {
    // Another tool may have come first, and a closed organiser hears of nothing.
    followDocument();
    comingSteps.set(documentId, { from: getDocument(documentId)?.proxy, origins, redrawn });
  }

  /**
   * Takes over the document's newest version. Undo and redo bring back the pages of that state; when it isn't known, all
   * pages count as new. Other tools, such as numbering, leave the pages where they are.
   */
  function followDocument(): void {
    const record = getDocument(documentId);
    const before = store.getState();
    if (!record || record.proxy === before.proxy) return;
    const { proxy } = record;
    const mayBeMoved = before.pages.length !== proxy.numPages || !present || isUndoOrRedo(present, record);
    if (present) {
      knownStates.set(present.file, { input: present.input, pages: before.pages.map((page) => [page, page.look]) });
    }
    present = stateNow()!;
    const indices = pageRun(0, proxy.numPages);
    const step = comingSteps.get(documentId);
    const coming = step?.from === before.proxy && step.origins.length === proxy.numPages ? step : undefined;
    const own = coming?.origins;
    for (const index of coming?.redrawn ?? []) before.pages[index].look = outdated(before.pages[index]);
    const known = knownStates.get(present.file);
    const earlier = !own && known?.input === present.input ? known.pages : undefined;
    for (const [page, look] of earlier ?? []) page.look = look;
    const pages =
      earlier?.map(([page]) => page) ??
      own?.map((origin) => before.pages[origin ?? -1] ?? { look: {} }) ??
      indices.map((index) => {
        const page = before.pages[index];
        const look = page ? outdated(page) : {};
        return page && !mayBeMoved ? Object.assign(page, { look }) : { look };
      });
    const indexBefore = new Map(before.pages.map((page, index) => [page, index]));
    const origins = own ?? (earlier ? pages.map((page) => indexBefore.get(page)) : indices);
    const places = new Map(origins.map((origin, index) => [origin, index]));
    const selected = [...before.selected].flatMap((index) => places.get(index) ?? []);
    const isSame = selected.length === before.selected.size && selected.every((index) => before.selected.has(index));
    store.setState({
      proxy,
      pages,
      selected: isSame ? before.selected : new Set(selected),
      anchor: before.anchor === undefined ? undefined : places.get(before.anchor),
      focus: places.get(before.focus) ?? Math.min(before.focus, pages.length - 1),
    });
  }

  function chosenPages(): Set<OrganiserPage> {
    const state = store.getState();
    return new Set(actedOnPages(state).map((index) => state.pages[index]));
  }

  /**
   * Runs the command when the document is idle, with the pages and the place where they are by then. It is dropped when
   * its pages are gone. `isStillChosen` is false once the person has chosen other pages: these have to stay chosen, or the
   * next key would hit the wrong ones.
   */
  function inTurn(
    aim: { pages?: readonly number[]; place?: number },
    command: (aim: Aim, pageCount: number, isStillChosen: () => boolean) => unknown,
  ): Promise<unknown> {
    const { pages } = store.getState();
    const chosen = chosenPages();
    const isStillChosen = () => {
      const now = chosenPages();
      return now.size === chosen.size && [...now].every((page) => chosen.has(page));
    };
    const meant = (aim.pages ?? []).map((index) => pages[index]);
    const behindPlace = pages.slice(aim.place ?? pages.length);
    const run = async () => {
      await documentTaskQueue.get(documentId);
      followDocument();
      const indexOf = new Map(store.getState().pages.map((page, index) => [page, index]));
      const present = meant.flatMap((page) => indexOf.get(page) ?? []).sort((a, b) => a - b);
      if (meant.length > 0 && present.length === 0) return;
      const next = behindPlace.find((page) => indexOf.has(page));
      await command({ pages: present, place: next ? indexOf.get(next)! : indexOf.size }, indexOf.size, isStillChosen);
    };
    return runInOrder(documentId, run);
  }

  /** For work that changes how pages look and leaves them where they are. What is done to them meanwhile waits for it. */
  function reshape(pages: readonly number[], work: (pages: number[]) => Promise<unknown>): Promise<unknown> {
    return inTurn({ pages }, async ({ pages }, pageCount) => {
      announce(pageRun(0, pageCount), pages);
      await work(pages);
      followDocument();
      comingSteps.delete(documentId);
    });
  }

  /** One step to undo. */
  async function edit(label: string, step: PageStep, { after, ...watch }: PageStepWatch = {}) {
    const done = await writePageStep(
      documentId,
      { label, step },
      {
        ...watch,
        after: (doc, taken) => {
          after?.(doc, taken);
          announce(taken.origins, redrawnPages(step));
        },
      },
    );
    followDocument();
    comingSteps.delete(documentId);
    return done;
  }

  return { documentId, store, followDocument, inTurn, reshape, edit };
}
