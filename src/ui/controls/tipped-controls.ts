/** When a control's tooltip shows and when it goes. Controls with a tooltip carry its text as `data-tip`. */

/** Milliseconds that the pointer rests before a tooltip shows. */
const DELAY = 400;
/** Within this time after a tooltip the neighbours' come without delay. */
const QUICK_AFTER = 200;

/** A control whose menu is open has none: it would cover the menu. */
function tipped(target: EventTarget | null): HTMLElement | null {
  const control = target instanceof Element ? target.closest<HTMLElement>('[data-tip]') : null;
  return control?.hasAttribute('data-popup-open') ? null : control;
}

/** Calls `show` with the control whose tooltip is due, and with null when it has to go. */
export function watchTippedControls(show: (control: HTMLElement | null) => void): () => void {
  const closing = new AbortController();
  const listen = <Name extends keyof DocumentEventMap>(name: Name, act: (event: DocumentEventMap[Name]) => void) =>
    document.addEventListener(name, act, { capture: true, passive: true, signal: closing.signal });
  let pointed: HTMLElement | null = null;
  let shown: HTMLElement | null = null;
  let hiddenAt = Number.NEGATIVE_INFINITY;
  let timer = 0;
  let byKeyboard = false;

  const set = (control: HTMLElement | null) => {
    clearTimeout(timer);
    if (control === shown) return;
    if (shown) hiddenAt = performance.now();
    shown = control;
    show(control);
  };

  listen('pointerover', ({ target, pointerType, buttons }) => {
    // Whoever drags something past a control isn't looking for its name.
    if (buttons) return set(null);
    const control = pointerType === 'touch' ? null : tipped(target);
    if (control === pointed) return;
    pointed = control;
    const quick = shown !== null || performance.now() - hiddenAt < QUICK_AFTER;
    set(null);
    if (control) timer = window.setTimeout(() => control.isConnected && set(control), quick ? 0 : DELAY);
  });
  listen('focusin', ({ target }) => {
    const control = tipped(target);
    if (control && control === target && byKeyboard) set(control);
  });
  for (const name of ['pointerdown', 'keydown'] as const) {
    listen(name, () => {
      byKeyboard = name === 'keydown';
      // What is used needs no explanation.
      set(null);
    });
  }
  for (const name of ['focusout', 'wheel'] as const) listen(name, () => set(null));
  // Outside the window no pointer event comes, and coming back to it gives the last control the focus again.
  const leave = () => {
    pointed = null;
    byKeyboard = false;
    set(null);
  };
  document.documentElement.addEventListener('pointerleave', leave, { signal: closing.signal });
  window.addEventListener('blur', leave, { signal: closing.signal });
  return () => {
    closing.abort();
    clearTimeout(timer);
  };
}
