/** Where a person is in the text view: it begins at a page, and tells which one they have scrolled to. */

export interface ReadingPlace {
  /** Call it when sections were added. They are the elements with `data-page`. */
  watchSections: () => void;
  stop: () => void;
}

/** How long sections may still find their real height. They do so only once they are near the visible part. */
const SETTLING_FRAMES = 20;

/** `onPage` gets the page whose section has come into the upper part of the area. */
export function keepReadingPlace(area: HTMLElement, startPage: number, onPage: (page: number) => void): ReadingPlace {
  let frames = SETTLING_FRAMES;
  let request = 0;
  const settle = () => {
    area.querySelector(`[data-page="${startPage}"]`)?.scrollIntoView();
    request = --frames > 0 ? requestAnimationFrame(settle) : 0;
  };
  const letGo = () => {
    cancelAnimationFrame(request);
    frames = 0;
  };
  if (startPage > 1) settle();
  else letGo();
  const listening = new AbortController();
  for (const input of ['wheel', 'pointerdown', 'keydown', 'touchstart']) {
    area.addEventListener(input, letGo, { passive: true, signal: listening.signal });
  }

  // The first report of a section only tells where it is: several short ones may begin in the upper part.
  const known = new WeakSet<Element>();
  const observer = new IntersectionObserver(
    (entries) => {
      const entered = entries.filter(({ target, isIntersecting }) => isIntersecting && known.has(target));
      for (const { target } of entries) known.add(target);
      if (frames > 0 || !entered.length) return;
      const topmost = entered.reduce((a, b) => (b.boundingClientRect.top < a.boundingClientRect.top ? b : a));
      onPage(Number((topmost.target as HTMLElement).dataset.page));
    },
    { root: area, rootMargin: '0px 0px -70% 0px' },
  );

  return {
    watchSections: () => {
      for (const section of area.querySelectorAll('[data-page]')) observer.observe(section);
    },
    stop: () => {
      letGo();
      listening.abort();
      observer.disconnect();
    },
  };
}
