/*
 * Checks in a real browser that a paste holding only a picture is stopped before an editor hears
 * it, while one with plain text arrives. The handler is installed once on the window for all
 * tries. Each try then builds a fresh editor and collects the paste events that reach it.
 */
import { afterEach, expect, test } from 'vitest';
import { keepTextFromPictures } from './paste-text.ts';

keepTextFromPictures();
afterEach(() => document.body.replaceChildren());

/** What an editor in the page would be given to paste. */
function pasted(clipboard: DataTransfer): ClipboardEvent[] {
  document.body.innerHTML = '<div contenteditable>Die Wohnung</div>';
  const editor = document.body.firstElementChild as HTMLElement;
  const heard: ClipboardEvent[] = [];
  editor.addEventListener('paste', (event) => heard.push(event));
  editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData: clipboard, bubbles: true, cancelable: true }));
  return heard;
}

test('a picture in the clipboard replaces no selected text, and text still does', () => {
  const picture = new DataTransfer();
  picture.items.add(new File([new Uint8Array(8)], 'Bildschirmfoto.png', { type: 'image/png' }));
  expect(pasted(picture)).toEqual([]);
  const words = new DataTransfer();
  words.setData('text/plain', 'Das Haus');
  expect(pasted(words)).toHaveLength(1);
});
