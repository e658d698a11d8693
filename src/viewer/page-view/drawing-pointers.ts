/**
 * Who may draw. The engine takes strokes only from the kind of pointer that made the first one, so a pen or a mouse would
 * draw nothing once a finger has. Here only fingers are left out, once there is a pen: a hand may rest on the page.
 */

import { AnnotationEditorUIManager } from 'pdfjs-dist';

/** Since the person has chosen the tool. */
let isPenInUse = false;
let isPenDown = false;

const KINDS = ['touch', 'mouse', 'pen'];

/** Gives whether the engine has taken the stroke that begins with this event. */
export function beginStroke(event: PointerEvent, isTaken: () => boolean, begin: () => void): boolean {
  const { pointerType } = event;
  const isPen = pointerType === 'pen';
  if (pointerType === 'touch' && isPenInUse) return false;
  begin();
  for (const kind of KINDS) {
    if (isTaken()) break;
    Object.defineProperty(event, 'pointerType', { value: kind, configurable: true });
    begin();
  }
  Reflect.deleteProperty(event, 'pointerType');
  isPenInUse ||= isPen;
  isPenDown = isPen && isTaken();
  return isTaken();
}

export function watchPointers(): void {
  const { prototype } = AnnotationEditorUIManager;
  const { updateMode } = prototype;
  prototype.updateMode = function (...mode: Parameters<typeof updateMode>) {
    if (mode[0] !== this.getMode()) isPenInUse = false;
    return updateMode.apply(this, mode);
  };
  const options = { capture: true };
  // The engine would take the hand for a second finger, which zooms, and drop the stroke.
  const leaveOutHand = (event: PointerEvent) => {
    if (isPenDown && event.pointerType === 'touch') event.stopImmediatePropagation();
  };
  const endStroke = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'pen') isPenDown = false;
  };
  window.addEventListener('pointerdown', leaveOutHand, options);
  window.addEventListener('pointerup', endStroke, options);
  window.addEventListener('pointercancel', endStroke, options);
}
