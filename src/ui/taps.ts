/** Tells a finger's taps from its scrolling, zooming and holding. Mouse and pen press, and are left to pointer events. */

/** Fingers are what the device is mainly used with. */
export const isTouchScreen = () => globalThis.matchMedia?.('(pointer: coarse)').matches ?? false;

/** Chooses the words that name what works on this device. */
export const forPointer = (mouse: string, finger: string) => (isTouchScreen() ? finger : mouse);

/** Screen pixels that a finger moves without meaning to. */
export const FINGER_SLOP = 12;

/** Screen pixels that a finger hits safely. */
export const FINGER_TARGET = 32;

const HOLD_MS = 500;
/** A second tap comes within this time. */
export const DOUBLE_TAP_MS = 350;
/** Screen pixels. Boxes to tick often stand little further apart, and are tapped as quickly. */
const DOUBLE_TAP_SLOP = 24;

export interface Tap {
  clientX: number;
  clientY: number;
  /** Where the finger was put down. */
  target: EventTarget | null;
  /** The second of two quick taps on one place. */
  isDouble: boolean;
  /** The finger rested long enough for the platform's own answer: selecting text, or a menu. */
  isHeld: boolean;
  /** Somebody who was asked before has answered it. */
  isUsed: boolean;
}

/** `onTap` gives true for a tap that is used up: no click follows. */
export function listenForTaps(element: HTMLElement, onTap: (tap: Tap) => boolean, signal: AbortSignal): void {
  let isFinger = false;
  let start: { x: number; y: number; time: number; target: EventTarget | null } | null = null;
  let last = { x: 0, y: 0, time: Number.NEGATIVE_INFINITY };
  const drop = () => {
    start = null;
  };
  const end = (event: TouchEvent) => {
    if (!start || event.touches.length > 0) return drop();
    const { x, y, time, target } = start;
    drop();
    const isDouble = time - last.time < DOUBLE_TAP_MS && Math.hypot(x - last.x, y - last.y) < DOUBLE_TAP_SLOP;
    // A third tap begins anew.
    last = { x, y, time: isDouble ? Number.NEGATIVE_INFINITY : event.timeStamp };
    const isHeld = event.timeStamp - time >= HOLD_MS;
    const isUsed = event.defaultPrevented;
    const isAnswered = onTap({ clientX: x, clientY: y, target, isDouble, isHeld, isUsed });
    if (isAnswered && event.cancelable) event.preventDefault();
  };
  const options = { capture: true, signal };
  // It comes first, and knows what the touch events of pens don't tell.
  const noteKind = ({ pointerType }: PointerEvent) => {
    isFinger = pointerType === 'touch';
  };
  element.addEventListener('pointerdown', noteKind, options);
  element.addEventListener(
    'touchstart',
    ({ touches: [touch, second], target, timeStamp: time }) => {
      start = isFinger && !second ? { x: touch.clientX, y: touch.clientY, time, target } : null;
      // What is taken off the page under a finger hears of its moves and its end alone.
      const endThere = (event: Event) => {
        if (event.composedPath().includes(element)) return;
        const [{ clientX, clientY }] = (event as TouchEvent).changedTouches;
        if (Math.hypot(clientX - touch.clientX, clientY - touch.clientY) > FINGER_SLOP) drop();
        end(event as TouchEvent);
      };
      target?.addEventListener('touchend', endThere, { once: true, signal });
    },
    { ...options, passive: true },
  );
  element.addEventListener(
    'touchmove',
    ({ touches: [{ clientX, clientY }] }) => {
      if (start && Math.hypot(clientX - start.x, clientY - start.y) > FINGER_SLOP) drop();
    },
    { ...options, passive: true },
  );
  element.addEventListener('touchcancel', drop, options);
  // A platform that scrolls by itself may leave the touch events running.
  element.addEventListener('pointercancel', drop, options);
  element.addEventListener('touchend', end, { ...options, passive: false });
}

/** In milliseconds, how long a tap may take for its click. */
const CLICK_WAIT_MS = 350;

/**
 * Each tap still delivers a press and a click, to whatever lies under the finger by then. What moves the page or takes the
 * focus waits for them.
 */
export function clickOfTap(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      document.removeEventListener('click', end, true);
      resolve();
    };
    const timer = setTimeout(end, CLICK_WAIT_MS);
    document.addEventListener('click', end, true);
  });
}
