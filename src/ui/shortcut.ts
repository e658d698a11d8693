/**
 * Keyboard shortcuts are written once, as German key combinations ("Strg+Umschalt+Z", "Bild_ab"): here they become
 * the label a person reads and the test whether a key press fits.
 */

const APPLE_LABELS: Record<string, string> = { Strg: '⌘', Umschalt: '⇧', Alt: '⌥' };

const KEY_LABELS: Record<string, string> = { Plus: '+', Minus: '−', Bild_ab: 'Bild ab', Bild_auf: 'Bild auf' };

const EVENT_KEYS: Record<string, string> = {
  Plus: '+',
  Minus: '-',
  Bild_ab: 'PageDown',
  Bild_auf: 'PageUp',
  Entf: 'Delete',
  Pos1: 'Home',
  Ende: 'End',
  Esc: 'Escape',
  Leertaste: ' ',
};

/** What the key gives besides its own sign; with Umschalt that depends on the keyboard's language. */
const OTHER_SIGNS: Record<string, string[]> = { '+': ['='] };
const OTHER_SHIFTED_SIGNS: Record<string, string[]> = { '+': ['=', '*'], '-': ['_'] };

const isApplePlatform = /Mac|iPhone|iPad/.test(globalThis.navigator?.platform ?? '');

export function formatShortcut(combination: string, apple = isApplePlatform): string {
  const parts = combination.split('+').map((part) => (apple && APPLE_LABELS[part]) || KEY_LABELS[part] || part);
  return parts.join(apple ? '' : '+');
}

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>;

/**
 * A combination with Umschalt and a sign also fits presses that the one without it takes on some keyboards
 * ("Strg+Umschalt+Plus", "Strg+Plus"): test the one with Umschalt first.
 */
export function matchesShortcut(event: KeyPress, combination: string, apple = isApplePlatform): boolean {
  const modifiers = combination.split('+');
  const name = modifiers.pop()!;
  if ((apple ? event.metaKey : event.ctrlKey) !== modifiers.includes('Strg')) return false;
  if (event.altKey !== modifiers.includes('Alt')) return false;

  const withShift = modifiers.includes('Umschalt');
  const key = (EVENT_KEYS[name] ?? name).toLowerCase();
  const pressed = event.key.toLowerCase();
  const isSign = /^[^\p{L}\p{N}\s]$/u.test(key);
  if (!isSign) return event.shiftKey === withShift && pressed === key;
  // Which signs need Umschalt differs between keyboards ("/" is Umschalt+7 on a German one), so the sign decides.
  if (withShift && !event.shiftKey) return false;
  const others = withShift ? OTHER_SHIFTED_SIGNS : OTHER_SIGNS;
  return pressed === key || (others[key]?.includes(pressed) ?? false);
}

/** Inputs that are pressed, not written into. */
const PRESSED_INPUTS = new Set(['button', 'checkbox', 'file', 'image', 'radio', 'reset', 'submit']);

/** Whether the key goes into a text, so that single-key shortcuts must keep out. */
export function isTypingTarget(event: Pick<Event, 'target'>): boolean {
  const target = event.target as Partial<HTMLInputElement> | null;
  if (!target) return false;
  if (target.isContentEditable) return true;
  if (target.tagName === 'INPUT') return !PRESSED_INPUTS.has(target.type ?? 'text');
  return target.tagName === 'TEXTAREA' || target.tagName === 'SELECT';
}

/** Whether the element lies in something that keeps its own keys and clicks, the program's text editors included. */
export function isTextEntryTarget(element: Element | null): boolean {
  return Boolean(
    element?.closest('input, textarea, select, [contenteditable]:not([contenteditable="false" i]), .pv-text-edit'),
  );
}

/** By the system's setting or the program's own. */
export function prefersReducedMotion(): boolean {
  return document.documentElement.dataset.motion === 'reduce' || matchMedia('(prefers-reduced-motion: reduce)').matches;
}

/** Keys then belong to the dialog, not to the window behind it. */
export function isDialogOpen(): boolean {
  return document.querySelector('[data-modal][data-open]') !== null;
}
