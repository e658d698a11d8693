/**
 * The keyboard of a touch screen lies over the window, which keeps its size. The style sheet needs to know which part of
 * it is still in sight, to keep dialogs and the panel that is typed into above the keyboard.
 */

import './above-keyboard.css';

/** Pixels. Bars of the browser, which come and go too, are lower. */
const LEAST_KEYBOARD = 120;
/** Pixels. Below it, nothing would be left between the title and the buttons of a dialog. */
const LOW = 320;
/** Rounded by some browsers. */
const MOST_SCALE = 1.05;

const FIELDS = ':is(.pv-dialog, .pv-side-panel, .pv-tool-panel) :is(input, textarea, select)';

export function keepAboveKeyboard(): void {
  const view = window.visualViewport;
  if (!view) return;
  const root = document.documentElement;
  const follow = () => {
    const { height, offsetTop, scale } = view;
    const wasOpen = 'keyboard' in root.dataset;
    // Where somebody has zoomed the window, it isn't the keyboard that hides the rest.
    if (scale > MOST_SCALE || root.clientHeight - height < LEAST_KEYBOARD) {
      delete root.dataset.keyboard;
      return;
    }
    root.dataset.keyboard = height < LOW ? 'low' : 'open';
    root.style.setProperty('--seen-top', `${offsetTop}px`);
    root.style.setProperty('--covered', `${Math.max(0, root.clientHeight - offsetTop - height)}px`);
    // The browser has brought the field into view where it stood before.
    const field = document.activeElement;
    if (!wasOpen && field?.matches(FIELDS)) field.scrollIntoView({ block: 'nearest' });
  };
  view.addEventListener('resize', follow);
  view.addEventListener('scroll', follow);
}
