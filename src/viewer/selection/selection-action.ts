/**
 * What the chosen tool does with text that gets selected. The release of a mouse or pen ends the selection and does it. A
 * finger goes on with the platform's handles, which nobody hears of: it gets a button beside the selection.
 */

import type { LucideIcon } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { createStore } from '../../ui/create-store.ts';
import { runInOrder } from '../../workspace/documents/waiting-commands.ts';
import { type EditorManager, getViewer } from '../registry.ts';
import { stepsAskedFor } from '../undo-commands.ts';
import { dropLateSelection } from './late-selection.ts';
import { beginPress, isNear, type MarkingPress, pressedText } from './marking-press.ts';
import { type PageQuads, selectionQuads } from './selection-quads.ts';
import { isThirdClickNext } from './third-click.ts';

export interface SelectionAction {
  label: string;
  Icon: LucideIcon;
  run: (parts: PageQuads[]) => unknown;
  /** The engine does it by itself. What it leaves selected is for `run`: text over several pages, or of a moment too early. */
  isEngines?: boolean;
}

interface SelectionActionStore {
  byDoc: Record<string, SelectionAction | undefined>;
}

export const selectionActionStore = createStore<SelectionActionStore>(() => ({ byDoc: {} }));

function offer(documentId: string, action: SelectionAction | undefined): void {
  selectionActionStore.setState(({ byDoc }) => ({ byDoc: { ...byDoc, [documentId]: action } }));
}

let engineMarks = 0;

/** To be told whenever the engine has marked selected text by itself. */
export const countEngineMark = () => {
  engineMarks++;
};

interface Press extends MarkingPress {
  /** How often the engine had marked when it began, and when the next one did. */
  marksBefore: number;
  marksAfter?: number;
  editor: EditorManager | null | undefined;
}

const isMarkedByEngine = ({ marksBefore, marksAfter = engineMarks }: Press) => marksAfter !== marksBefore;

export function useSelectionAction(documentId: string, action: SelectionAction | undefined): void {
  const inHand = useEffectEvent(() => action);
  const { label, Icon, isEngines } = action ?? {};
  useEffect(() => {
    if (!label || !Icon) return;
    const take = (parts: PageQuads[]) => {
      if (parts.length === 0) return;
      getSelection()?.removeAllRanges();
      inHand()?.run(parts);
    };
    if (!isEngines) offer(documentId, { label, Icon, run: take });
    let press: Press | null = null;
    let earlier: Press | null = null;

    const begin = (event: PointerEvent) => {
      if (press) press.marksAfter = engineMarks;
      earlier = press;
      const begun = beginPress(documentId, event);
      press = begun && { ...begun, marksBefore: engineMarks, editor: getViewer(documentId)?.editor };
    };
    const beginSelecting = (event: MouseEvent) => {
      // The browser would select text of another page, and the engine mark that.
      if (press?.isEarly) event.preventDefault();
      // The line is marked instead of the word.
      const isThird = event.detail === 3 && press && earlier && isNear(press.event, earlier.event);
      if (isThird && isMarkedByEngine(earlier!) && press!.editor === earlier!.editor) press!.editor?.undo();
    };

    /** The tool may be put down before its text is marked: `run` is that of the tool which was in hand. */
    const mark = async (release: MouseEvent, own: Press, run: SelectionAction['run']) => {
      const stepsBefore = stepsAskedFor(documentId);
      const isDrag = !isNear(release, own.event);
      const isThirdNext = !isDrag && isThirdClickNext(release);
      const isSelecting = isDrag || release.detail > 1;
      // It marks once the Shift key is up.
      const isLeftToEngine = isEngines && release.shiftKey;
      const text = String(getSelection());
      // A busy window hears of the next press, or swaps the pages, before any timer: either takes the selection away.
      const pressed = isSelecting && pressedText(documentId, own, release, !!isEngines);
      // A click on selected text ends the selection only after the event, and the engine marks after a quick press.
      await new Promise((resolve) => setTimeout(resolve));
      if (isEngines && isMarkedByEngine(own)) return;
      // At once: the next edit would carry it over to the new pages, and the next tool mark it, too.
      if (isSelecting && !isLeftToEngine && text === String(getSelection())) getSelection()?.removeAllRanges();
      // On a busy device the engine hears of the selection later still.
      if ((await isThirdNext) || (isEngines && isMarkedByEngine(own))) return;
      const parts = (await pressed) || (press === own ? selectionQuads(documentId) : []);
      if (parts.length === 0 || (isLeftToEngine && parts.length < 2)) return;
      if (!isSelecting || isLeftToEngine) getSelection()?.removeAllRanges();
      await stepsBefore;
      await run(parts);
    };

    const end = (release: MouseEvent) => {
      const entry = getViewer(documentId);
      const run = inHand()?.run;
      if (!entry || !press || !run || release.button !== 0) return;
      dropLateSelection(entry.container);
      // Whoever saves, closes or takes back the last step means this mark, too.
      const marking = mark(release, press, run);
      void runInOrder(documentId, () => marking);
    };
    // On the window: the view may be set up later than the tool, and a drag may end beside it.
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('pointerdown', begin, { capture: true, signal });
    window.addEventListener('mousedown', beginSelecting, { capture: true, signal });
    window.addEventListener('mouseup', end, { signal });
    return () => {
      listening.abort();
      offer(documentId, undefined);
    };
  }, [documentId, label, Icon, isEngines]);
}
