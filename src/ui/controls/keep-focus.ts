/**
 * For panels with lists: whoever deletes a row by key goes on from the row that takes its place. Without this the focus
 * leaves with the row, and with every button that is disabled for a moment.
 */

const ROW = '[role=listitem], [role=treeitem], li';
const CONTROL = 'button:enabled, input:enabled, select:enabled, textarea:enabled';

/** As the `ref` of the panel. */
export function keepFocus(panel: HTMLElement): () => void {
  let last: { element: HTMLElement; row: number } | undefined;
  const rows = () => [...panel.querySelectorAll<HTMLElement>(ROW)];
  const isUsable = (element: Element) => element.isConnected && !element.matches(':disabled');

  const note = ({ target }: FocusEvent) => {
    const element = target as HTMLElement;
    last = { element, row: rows().indexOf(element.closest<HTMLElement>(ROW)!) };
  };
  const leave = ({ target }: FocusEvent) => {
    // A control that goes loses the focus just before: only one that is still there was left on purpose.
    queueMicrotask(() => {
      if (last?.element === target && isUsable(last.element)) last = undefined;
    });
  };
  /** Of several controls that were in no row, the browser goes on by itself from where the one was. */
  const waitThere = (element: HTMLElement, changes: MutationRecord[]) => {
    const gone = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(element)));
    if (!(gone?.target instanceof HTMLElement)) return;
    const { target: left, nextSibling: next } = gone;
    // With none before it, Tab goes on alike from what held it, and the focus needn't leave the panel.
    const first = left.querySelector('button, input, select, textarea');
    const isBefore = (place: Node) => place.compareDocumentPosition(first!) & Node.DOCUMENT_POSITION_PRECEDING;
    if (first && (!next || !left.contains(next) || isBefore(next))) return;
    left.tabIndex = -1;
    // Outside, the panel's edge would cut the ring off.
    left.style.outlineOffset = '-2px';
    left.focus({ preventScroll: true });
  };
  const restore = (changes: MutationRecord[]) => {
    if (!last || document.activeElement !== document.body) return;
    const { element, row } = last;
    if (element.isConnected && !isUsable(element)) return;
    if (!element.isConnected && row < 0) return waitThere(element, changes);
    const next = rows()[row] ?? rows().at(-1);
    if (element.isConnected) element.focus();
    else if (next?.hasAttribute('tabindex')) next.focus();
    else (next ?? panel).querySelector<HTMLElement>(CONTROL)?.focus();
  };
  panel.addEventListener('focusin', note);
  panel.addEventListener('focusout', leave);
  const watching = new MutationObserver(restore);
  watching.observe(panel, { subtree: true, childList: true, attributeFilter: ['disabled'] });
  return () => {
    watching.disconnect();
    panel.removeEventListener('focusin', note);
    panel.removeEventListener('focusout', leave);
  };
}
