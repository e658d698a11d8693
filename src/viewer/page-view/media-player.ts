/** The engine puts its player in place of the play button and leaves it there. Here the player goes again. */

/** A player closes at its end, or with Escape, and the page shows its picture and the play button again. */
export function closeMediaPlayers(container: HTMLElement, signal: AbortSignal): void {
  const buttons = new WeakMap<Element, HTMLElement>();
  const close = (event: Event) => {
    const player = event.target;
    const button = player instanceof HTMLMediaElement && buttons.get(player.parentElement!);
    if (!button) return false;
    const hadFocus = document.activeElement === player;
    player.replaceWith(button);
    // The engine lets go of the file when its player loses it.
    player.removeAttribute('src');
    player.load();
    if (hadFocus) button.focus({ preventScroll: true });
    return true;
  };
  // The events of players don't bubble.
  const options = { capture: true, signal };
  container.addEventListener(
    'click',
    ({ target }) => {
      const button = target instanceof Element && target.closest<HTMLElement>('.mediaPlayButton');
      if (button) buttons.set(button.parentElement!, button);
    },
    options,
  );
  container.addEventListener('ended', close, options);
  container.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Escape' && close(event)) event.stopPropagation();
    },
    options,
  );
}
