/*
 * Each case arms `openWhenTyped`, sends untrusted key events one after another and compares the
 * text that the box receives with the number of keys that nothing cancelled.
 */
import { expect, test } from 'vitest';
import { replayTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { openWhenTyped } from './typing-on.ts';

/** What the text box gets, and how many of the keys were left to the page. */
function typed(keys: string, ...[blanks, before]: [Parameters<typeof openWhenTyped>[1], string?]) {
  let text: string | undefined;
  openWhenTyped(() => replayTypeAhead((letters) => (text = letters)), blanks, before);
  const events = Array.from(keys, (key) => new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  // The filter dispatches as it counts, so `text` is read right after each key.
  const left = events.filter((event) => document.body.dispatchEvent(event) && !text).length;
  return [text, left];
}

test('a blank scrolls where people mostly read, and is written only with a letter behind it', () => {
  expect(typed(' ', 'open')).toEqual([' ', 0]);
  expect(typed(' ', 'wait')).toEqual([undefined, 1]);
  expect(typed(' j', 'wait')).toEqual([' j', 1]);
  expect(typed('j', 'wait', ' ')).toEqual([' j', 0]);
  // The second blank ends the waiting, so "j" finds no listener and all three keys count.
  expect(typed('  j', 'wait')).toEqual([undefined, 3]);
  expect(typed(' j', 'scroll')).toEqual([undefined, 2]);
});
