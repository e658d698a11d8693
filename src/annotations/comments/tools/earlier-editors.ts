/** What the engine has on a page already, such as drawings, text boxes and highlights, and how a tap selects it. */

export const EARLIER = '.annotationEditorLayer > div';

/** Pixels that a finger moves while it only taps. */
const TAP_RANGE = 8;

interface Place {
  x: number;
  y: number;
}

export function isTap([first, ...others]: Place[]): boolean {
  return others.every(({ x, y }) => Math.hypot(x - first.x, y - first.y) < TAP_RANGE);
}

/** The engine selects it between these two events. */
export function selectEarlier(editor: HTMLElement, pointer: PointerEventInit): void {
  const send = (type: string) =>
    editor.dispatchEvent(new PointerEvent(type, { ...pointer, isPrimary: true, bubbles: true, cancelable: true }));
  send('pointerdown');
  editor.focus({ preventScroll: true });
  send('pointerup');
}
