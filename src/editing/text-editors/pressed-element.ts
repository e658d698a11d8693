/** What a press meant that is answered later: a text may have opened there meanwhile. */

/** They come with an open text and reach over what lies beside it. */
const CONTROLS = '.pv-text-handle, .pv-text-bar';

export function pressedElement({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Element | null {
  return document.elementsFromPoint(clientX, clientY).find((element) => !element.closest(CONTROLS)) ?? null;
}
