/** A double click selects a word, and a third click the line around it: whoever marks what is selected means only the last. */

import { CLICK_SLOP } from '../placing/placement-mode.ts';

/** Milliseconds after the second click. Whoever does anything else before has chosen the word. */
const LONGEST_PAUSE = 300;

/** Whether the click that has just ended is the second of three. */
export function isThirdClickNext({ detail, clientX, clientY }: MouseEvent): Promise<boolean> {
  if (detail !== 2) return Promise.resolve(false);
  return new Promise((resolve) => {
    const watching = new AbortController();
    const end = (isThird: boolean) => {
      watching.abort();
      clearTimeout(timer);
      resolve(isThird);
    };
    const timer = setTimeout(() => end(false), LONGEST_PAUSE);
    const options = { signal: watching.signal, capture: true };
    const move = (event: MouseEvent) =>
      Math.hypot(event.clientX - clientX, event.clientY - clientY) > CLICK_SLOP && end(false);
    window.addEventListener('mousedown', (event) => end(event.detail === 3), options);
    window.addEventListener('mousemove', move, options);
    for (const type of ['keydown', 'wheel', 'blur']) window.addEventListener(type, () => end(false), options);
  });
}
