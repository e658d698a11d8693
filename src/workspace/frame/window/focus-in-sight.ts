/**
 * When the window changes its size, as the browser's zoom does too, what one was typing into or about to press may come
 * to lie below its edge. It is scrolled back into sight, unless it had been scrolled away before.
 */

const CONTROLS = 'input, textarea, select, button, a[href], [contenteditable]';
/** The pages are fitted to a new width one frame after they have it. */
const FRAMES_TO_SETTLE = 4;

const settled = async () => {
  for (let frame = 0; frame < FRAMES_TO_SETTLE; frame++) await new Promise(requestAnimationFrame);
};

function isCovered(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return !element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}

export function keepFocusInSight(): void {
  let isInSight = false;
  const watching = new IntersectionObserver((changes) => {
    isInSight = changes.at(-1)!.isIntersecting;
  });
  document.addEventListener('focusin', ({ target }) => {
    watching.disconnect();
    isInSight = false;
    if ((target as Element).matches(CONTROLS)) watching.observe(target as Element);
  });

  let waiting: Element | null = null;
  window.addEventListener('resize', async () => {
    const focused = document.activeElement;
    // The observer hears of the new size later than this.
    if (!focused || !isInSight || waiting === focused) return;
    waiting = focused;
    await settled();
    waiting = null;
    if (document.activeElement !== focused) return;
    // At the very edge, a tool that comes from below would cover it.
    focused.scrollIntoView({ block: isCovered(focused) ? 'center' : 'nearest', inline: 'nearest' });
  });
}
