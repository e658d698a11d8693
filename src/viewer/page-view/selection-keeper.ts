/** Carries the text selection of a view over to the new version of its document. */

import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { getPageView, pageViewAround, type ViewerEntry } from '../registry.ts';

/** A place in the text of a page, counted in characters, because an edit makes all elements anew. */
interface TextPlace {
  page: number;
  offset: number;
}

export interface KeptSelection {
  anchor: TextPlace;
  focus: TextPlace;
  text: string;
}

const textLayerOf = (entry: ViewerEntry, page: number) =>
  getPageView(entry, page)?.div.querySelector<HTMLElement>('.textLayer');

function placeOf(entry: ViewerEntry, node: Node | null, offset: number): TextPlace | null {
  const page = pageViewAround(entry, node instanceof Element ? node : (node?.parentElement ?? null));
  const layer = page && textLayerOf(entry, page.id);
  if (!page || !node || !layer?.contains(node)) return null;
  const before = document.createRange();
  before.setStart(layer, 0);
  before.setEnd(node, offset);
  return { page: page.id, offset: before.toString().length };
}

/** Null when nothing in the text of the view is selected. */
export function takeSelection(entry: ViewerEntry): KeptSelection | null {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return null;
  const anchor = placeOf(entry, selection.anchorNode, selection.anchorOffset);
  const focus = placeOf(entry, selection.focusNode, selection.focusOffset);
  return anchor && focus && { anchor, focus, text: selection.toString() };
}

function findPlace(entry: ViewerEntry, { page, offset }: TextPlace): [Text, number] | null {
  const layer = textLayerOf(entry, page);
  const walker = layer && document.createTreeWalker(layer, NodeFilter.SHOW_TEXT);
  for (let left = offset, node = walker?.nextNode() as Text | null; node; node = walker?.nextNode() as Text | null) {
    if (left <= node.length) return [node, left];
    left -= node.length;
  }
  return null;
}

/** Selects the same text again once its pages have their text, unless the edit changed it or something else is selected. */
export function restoreSelection(entry: ViewerEntry, { anchor, focus, text }: KeptSelection): void {
  const { eventBus } = entry;
  const waiting = new Set([anchor.page, focus.page]);
  const restoring = new AbortController();
  const { signal } = restoring;
  eventBus.on('pagesdestroy', () => restoring.abort(), { signal });
  eventBus.on(
    'textlayerrendered',
    ({ pageNumber }: { pageNumber: number }) => {
      waiting.delete(pageNumber);
      if (waiting.size > 0) return;
      restoring.abort();
      const selection = getSelection();
      const [from, to] = [findPlace(entry, anchor), findPlace(entry, focus)];
      // A text editor may have opened on the selected word meanwhile: it would lose its caret.
      if (!selection?.isCollapsed || isTextEntryTarget(document.activeElement) || !from || !to) return;
      selection.setBaseAndExtent(...from, ...to);
      if (selection.toString() !== text) selection.removeAllRanges();
    },
    { signal },
  );
}
