/** Safari doesn't focus the buttons that are pressed, so that a dialog has no opener to give the focus back to. */

const CONTROLS = 'button, a[href], input:is([type=checkbox], [type=radio], [type=range], [type=color])';

export function focusPressedControls(): void {
  let unfocused: HTMLElement | null | undefined;
  const listen = <Name extends keyof WindowEventMap>(name: Name, act: (event: WindowEventMap[Name]) => void) =>
    window.addEventListener(name, act, { capture: true });
  listen('mousedown', () => {
    unfocused = null;
  });
  // Last of all: controls beside a text that is being written prevent the press from taking its focus.
  window.addEventListener('mousedown', ({ target, defaultPrevented }) => {
    const control = target instanceof Element ? target.closest<HTMLElement>(CONTROLS) : null;
    if (!defaultPrevented && control !== document.activeElement) unfocused = control;
  });
  listen('focusin', ({ target }) => {
    if (target === unfocused) unfocused = null;
  });
  // Not with the click: a box has changed by then, and the focus would have its owner set it back.
  listen('mouseup', ({ target }) => {
    if (unfocused?.contains(target as Node)) unfocused.focus({ preventScroll: true });
    unfocused = null;
  });
}
