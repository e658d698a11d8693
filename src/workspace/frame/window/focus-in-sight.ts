/**
 * When the window changes its size, as the browser's zoom does too, what one was typing into or about to press may come
 * to lie below its edge. It is scrolled back into sight, unless it had been scrolled away before.
 */

const CONTROLS = 'input, textarea, select, button, a[href], [contenteditable]';
const FRAMES_TO_SETTLE = 6;

/** Panels give way to the new size, and the pages are fitted to what room that leaves, each some frames later. */
async function untilStill(element: Element): Promise<void> {
  let place = '';
  for (let frames = 0; frames < FRAMES_TO_SETTLE; frames++) {
    await new Promise(requestAnimationFrame);
    const { x, y, width } = element.getBoundingClientRect();
    const now = [x, y, width, innerWidth, innerHeight].join();
    if (now !== place) frames = 0;
    place = now;
  }
}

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
    await untilStill(focused);
    waiting = null;
    if (document.activeElement !== focused) return;
    // At the very edge, a tool that comes from below would cover it.
    focused.scrollIntoView({ block: isCovered(focused) ? 'center' : 'nearest', inline: 'nearest' });
  });
}
