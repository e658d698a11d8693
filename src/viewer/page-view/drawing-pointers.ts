/**
 * Who may draw. The engine takes strokes only from the kind of pointer that made the first one, so a pen or a mouse would
 * draw nothing once a finger has. Here only fingers are left out, while a pen is near: a hand may rest on the page.
 */

/** Milliseconds without a pen on or above the page, after which a finger is meant to draw. */
const PEN_AWAY = 5000;
/** Pixels across: more than a fingertip covers. A hand is often put down before its pen. */
const HAND = 50;

/** As events count their time. */
let penSeenAt = Number.NEGATIVE_INFINITY;
let isPenDown = false;

const KINDS = ['touch', 'mouse', 'pen'];

const isHand = ({ timeStamp, width, height }: PointerEvent) =>
  timeStamp - penSeenAt < PEN_AWAY || (Number.isFinite(penSeenAt) && Math.max(width, height) > HAND);

/** Gives whether the engine has taken the stroke that begins with this event. */
export function beginStroke(event: PointerEvent, isTaken: () => boolean, begin: () => void): boolean {
  const { pointerType } = event;
  if (pointerType === 'touch' && isHand(event)) return false;
  begin();
  for (const kind of KINDS) {
    if (isTaken()) break;
    Object.defineProperty(event, 'pointerType', { value: kind, configurable: true });
    begin();
  }
  Reflect.deleteProperty(event, 'pointerType');
  isPenDown = pointerType === 'pen' && isTaken();
  return isTaken();
}

export function watchPointers(): void {
  const options = { capture: true };
  // The engine would take the hand for a second finger, which zooms, and drop the stroke.
  const leaveOutHand = (event: PointerEvent) => {
    if (isPenDown && event.pointerType === 'touch') event.stopImmediatePropagation();
  };
  const endStroke = ({ pointerType }: PointerEvent) => {
    if (pointerType === 'pen') isPenDown = false;
  };
  const notePen = ({ pointerType, timeStamp }: PointerEvent) => {
    if (pointerType === 'pen') penSeenAt = timeStamp;
  };
  for (const type of ['pointerdown', 'pointermove', 'pointerup'] as const)
    window.addEventListener(type, notePen, options);
  window.addEventListener('pointerdown', leaveOutHand, options);
  window.addEventListener('pointerup', endStroke, options);
  window.addEventListener('pointercancel', endStroke, options);
}
