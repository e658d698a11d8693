import { expect, test } from 'vitest';
import { isTextEntryTarget, isTypingTarget } from './shortcut.ts';

// What a key press on the element with the id "x" means: typing, and belonging to a text editor.
test.each([
  ['<input id="x">', true, true],
  ['<textarea id="x"></textarea>', true, true],
  ['<select id="x"></select>', true, true],
  ['<div contenteditable><b id="x">Text</b></div>', true, true],
  ['<div class="pv-text-edit"><button id="x"></button></div>', false, true],
  ['<input id="x" type="checkbox">', false, true],
  ['<button id="x"></button>', false, false],
  ['<div contenteditable="false" id="x"></div>', false, false],
])('%s', (html, typing, textEntry) => {
  document.body.innerHTML = html;
  const target = document.getElementById('x');
  expect(isTypingTarget({ target })).toBe(typing);
  expect(isTextEntryTarget(target)).toBe(textEntry);
});
