/*
 * Checks which entry of the key table a key press would pick, without running it. The events are
 * sent from real elements, because the answer depends on where the focus is: on a button, in a
 * text field or in a form field on a page. The last test holds the table against the keys that the
 * text editors pass on.
 */
import { expect, test } from 'vitest';
import { isWindowKey } from '../../../editing/text-editors/window-keys.ts';
import { bindingFor, SHORTCUTS } from './shortcuts.ts';

/** Sends the key from a fresh element of this kind and gives what it would run. */
function press(tag: 'input' | 'button', keys: KeyboardEventInit, documentId: string | null = 'doc') {
  const element: HTMLElement = document.body.appendChild(document.createElement(tag));
  let binding: ReturnType<typeof bindingFor> = null;
  element.addEventListener('keydown', (event) => {
    binding = bindingFor(event, documentId);
  });
  element.dispatchEvent(new KeyboardEvent('keydown', keys));
  element.remove();
  // TypeScript doesn't see the assignment inside the listener and still takes `binding` for null,
  // hence the cast.
  return (binding as { keys: string } | null)?.keys ?? null;
}

// With Shift held, `key` is the character that results, here '*' for plus and '_' for minus.
// 'Strg+/' has to match although Shift is down.
test.each([
  ['button', { key: 's', ctrlKey: true }, 'Strg+S'],
  ['input', { key: 's', ctrlKey: true }, 'Strg+S'],
  ['button', { key: 'z', ctrlKey: true }, 'Strg+Z'],
  ['input', { key: 'z', ctrlKey: true }, null],
  ['input', { key: 'PageDown' }, null],
  ['button', { key: '+', ctrlKey: true }, 'Strg+Plus'],
  ['button', { key: '*', ctrlKey: true, shiftKey: true }, 'Strg+Umschalt+Plus'],
  ['button', { key: '_', ctrlKey: true, shiftKey: true }, 'Strg+Umschalt+Minus'],
  ['button', { key: '/', ctrlKey: true, shiftKey: true }, 'Strg+/'],
] as const)('in a %s %j runs %s', (tag, keys, expected) => {
  expect(press(tag, keys)).toBe(expected);
});

test('in a form field on the page undo is that of the document, in other fields the browser’s', () => {
  const layer = document.body.appendChild(document.createElement('div'));
  const field = layer.appendChild(document.createElement('input'));
  const undo = () => {
    const event = new KeyboardEvent('keydown', { key: 'z', ctrlKey: true });
    // Dispatching sets the event's target, which stays afterwards, so `bindingFor` can be asked
    // once it is over.
    field.dispatchEvent(event);
    return bindingFor(event, 'doc')?.keys ?? null;
  };
  expect(undo()).toBeNull();
  // The same field now lies in a page's form layer, which is what `isPageField` looks for.
  layer.className = 'annotationLayer';
  expect(undo()).toBe('Strg+Z');
  layer.remove();
});

test('without a document only opening and the list of keys work', () => {
  expect(press('button', { key: 'o', ctrlKey: true }, null)).toBe('Strg+O');
  expect(press('button', { key: 's', ctrlKey: true }, null)).toBeNull();
});

test('the text editors on the pages leave the window every key that works while typing', () => {
  // 'Strg+Umschalt+S' becomes the key 'S' with Ctrl and Shift.
  const kept = SHORTCUTS.filter(({ keys, whileTyping }) => {
    const parts = keys.split('+');
    const key = parts.pop()!;
    const press = { key, ctrlKey: parts.includes('Strg'), shiftKey: parts.includes('Umschalt') };
    // Comparing with true leaves out undo and redo, whose `whileTyping` is a function.
    return whileTyping === true && !isWindowKey(new KeyboardEvent('keydown', press));
  });
  expect(kept).toEqual([]);
});
