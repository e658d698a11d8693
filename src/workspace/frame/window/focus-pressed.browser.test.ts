/*
 * Presses buttons with made-up mouse events and checks where the focus is, both while a click is
 * handled and afterwards.
 */
import { expect, test } from 'vitest';
import { focusPressedControls } from './focus-pressed.ts';

/** Made by a script, it moves no focus by itself, as in Safari. */
function press(control: Element): void {
  for (const type of ['mousedown', 'mouseup', 'click']) {
    control.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
  }
}

test('a pressed button has the focus when it acts, except where a text keeps it', () => {
  focusPressedControls();
  document.body.innerHTML = '<input><button id="open"><b>Öffnen</b></button><button id="bold">Fett</button>';
  const [field, open, bold] = [...document.querySelectorAll<HTMLElement>('input, button')];
  let focused: Element | null = null;
  open.onclick = () => {
    focused = document.activeElement;
  };
  // The press lands on the element inside the button, yet the button itself has to get the focus.
  press(open.firstElementChild!);
  expect(focused).toBe(open);

  field.focus();
  // Preventing the default of `mousedown` is how a control leaves the focus in the text.
  bold.onmousedown = (event) => event.preventDefault();
  press(bold);
  expect(document.activeElement).toBe(field);
});
