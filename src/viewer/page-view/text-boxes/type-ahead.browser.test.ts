/*
 * Sends made-up keys, pastes and clicks to the type-ahead code and checks what a text box would
 * get. A test starts the catching, presses keys and replays; a replay ends the catching, and a
 * second one gets letters only where the key or press between them has started it anew. Keys go
 * straight to the window, where the listeners are, so no viewer is needed. What was caught lives
 * in the module and is dropped after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { documentStore } from '../../../workspace/documents/document-store.ts';
import { keepEarlyPress, takeEarlyPress } from './early-press.ts';
import {
  dropTypeAhead,
  missTypeAhead,
  replayTypeAhead,
  startTypeAhead,
  typeAheadTaken,
  waitBehindTypeAhead,
  whileSought,
} from './type-ahead.ts';

const press = (...keys: string[]) => {
  for (const key of keys) window.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }));
};

function replayed(): string {
  let typed = '';
  replayTypeAhead((text) => {
    typed = text;
  });
  return typed;
}

// The drop comes first: it has to clear its timer while the clock that set it is still in place.
afterEach(() => {
  dropTypeAhead();
  vi.useRealTimers();
  document.body.replaceChildren();
});

test('letters typed before the next box is there are caught, also after a second start', () => {
  vi.useFakeTimers();
  startTypeAhead();
  vi.advanceTimersByTime(7900);
  startTypeAhead();
  press('M');
  // That makes 8900 ms since the first start, whose limit of 8000 would have ended the catching
  // had the second start not cleared it.
  vi.advanceTimersByTime(1000);
  press('x', 'Backspace', 'Shift', 'ü');
  expect(replayed()).toBe('Mü');
  press('y');
  expect(replayed()).toBe('');
});

test('a dialog that asks first gets its own keys', () => {
  startTypeAhead();
  press('M');
  const dialog = Object.assign(document.createElement('div'), {
    role: 'alertdialog',
    innerHTML: '<button>Ja</button>',
  });
  document.body.append(dialog);
  dialog.querySelector('button')!.focus();
  press('Tab', 'Enter', 'Escape');
  dialog.remove();
  press('ü');
  expect(replayed()).toBe('Mü');
});

test('letters are caught as long as they come, blanks that only scroll are not', () => {
  vi.useFakeTimers();
  startTypeAhead();
  // Four letters take 20 seconds, but each begins the limit of 8 seconds anew.
  for (const key of ['J', 'ö', 'r', 'g']) {
    press(key);
    vi.advanceTimersByTime(5000);
  }
  expect(replayed()).toBe('Jörg');
  startTypeAhead();
  // Blanks do not renew it: those pressed at 0 to 7 seconds are caught, those at 8 and 9 come too
  // late.
  for (let second = 0; second < 10; second++) {
    press(' ');
    vi.advanceTimersByTime(1000);
  }
  expect(replayed()).toHaveLength(8);
});

test('letters typed in another document are not for the box that is still awaited here', () => {
  const show = (active: string) => documentStore.setState({ active });
  show('first');
  startTypeAhead();
  press('M', 'ü');
  show('second');
  press('x');
  expect(replayed()).toBe('Mü');
  // What waited behind another text box asks for its own only now.
  startTypeAhead(false, 'first');
  press('x');
  show('first');
  press('K');
  show('second');
  // The waiting press moves the catching to the document that is shown now, so "y" counts although
  // "K" was for the other.
  waitBehindTypeAhead(() => startTypeAhead());
  press('y');
  expect([replayed(), replayed()]).toEqual(['K', 'y']);
});

test('letters wait as long as their place is looked for, and so does whoever saves', async () => {
  vi.useFakeTimers();
  let end = () => {};
  const done = whileSought(
    new Promise<void>((resolve) => {
      end = resolve;
    }),
  );
  startTypeAhead();
  press('Ö');
  const isTaken = vi.fn();
  void typeAheadTaken().then(isTaken);
  // Longer than three limits: each that runs out during the search is followed by another.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(isTaken).not.toHaveBeenCalled();
  press('z');
  end();
  await done;
  expect(replayed()).toBe('Öz');
  await vi.advanceTimersByTimeAsync(1);
  expect(isTaken).toHaveBeenCalled();
});

test('what is pasted before the next box is there goes into it with the letters around it', () => {
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', text);
    window.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  };
  startTypeAhead();
  press('D');
  // The tab in the text is a character and not the key "Tab", so it ends nothing; the line break
  // at the end is trimmed.
  paste('-73525\tGmünd\r\n');
  press('!');
  expect(replayed()).toBe('D-73525\tGmünd!');
  paste('x');
  startTypeAhead();
  expect(replayed()).toBe('');
});

test('what is typed after Tab belongs to the next box', () => {
  const entries: string[] = [];
  const goOn = ({ key }: KeyboardEvent) => {
    entries.push(key);
    // The list has 1, 3 and 5 entries when a key arrives: both Tabs lead on to another box, Enter
    // does not, and the "x" behind it is forgotten.
    if (entries.length < 4) startTypeAhead();
  };
  startTypeAhead();
  press('J', 'o', 'Tab', 'Tab', 'U', 'l', 'm', 'Enter', 'x');
  window.addEventListener('keydown', goOn);
  for (let box = 0; box < 3; box++) entries.push(replayed());
  window.removeEventListener('keydown', goOn);
  expect(entries).toEqual(['Tab', 'Jo', 'Tab', '', 'Enter', 'Ulm']);
  expect(replayed()).toBe('');
});

test('Escape takes back what was typed before its box is there, as it does in the box', () => {
  const makeEscape = () => new KeyboardEvent('keydown', { key: 'Escape', cancelable: true });
  startTypeAhead();
  // True means that nobody has prevented it: before any letter, Escape is left to others.
  expect(window.dispatchEvent(makeEscape())).toBe(true);
  press('N', 'u');
  expect(window.dispatchEvent(makeEscape())).toBe(false);
  const keys: string[] = [];
  document.body.addEventListener('keydown', ({ key }) => keys.push(key), { once: true });
  expect(replayed()).toBe('Nu');
  expect(keys).toEqual(['Escape']);
});

test('a press on the next place waits until the letters for the last one have their box', () => {
  const openNext = vi.fn(() => void startTypeAhead());
  startTypeAhead();
  expect(waitBehindTypeAhead(openNext)).toBe(false);
  press('U', 'l', 'm');
  expect(waitBehindTypeAhead(openNext)).toBe(true);
  press('J', 'o');
  expect(replayed()).toBe('Ulm');
  expect(openNext).toHaveBeenCalledOnce();
  expect(replayed()).toBe('Jo');

  startTypeAhead();
  press('x');
  waitBehindTypeAhead(openNext);
  press('y');
  missTypeAhead();
  expect(replayed()).toBe('y');

  startTypeAhead();
  press('a', 'Enter');
  waitBehindTypeAhead(openNext);
  press('b');
  // Enter starts nothing here, so the press after it is answered in the same replay and "b" waits
  // for its box.
  expect([replayed(), replayed()]).toEqual(['a', 'b']);

  startTypeAhead();
  press('K');
  // A press that starts no new catching was on the same box, which then gets the letters behind it
  // in a second part.
  waitBehindTypeAhead(() => {});
  press('ö');
  const parts: string[] = [];
  replayTypeAhead((text) => parts.push(text));
  expect(parts).toEqual(['K', 'ö']);
});

test('a click on a page waits for the tools that answer it, one on a field does not', () => {
  document.body.innerHTML =
    '<div id="view"><div class="page"><p>Ort:</p><div class="textLayer"><span>Ulm</span></div><div class="annotationLayer"><section></section></div></div></div>';
  const view = document.getElementById('view')!;
  const click = (selector: string) =>
    document.querySelector(selector)!.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX: 7 }));
  const { signal } = new AbortController();
  keepEarlyPress(view, signal);
  click('section');
  expect(takeEarlyPress(view)).toBeNull();
  keepEarlyPress(view, signal);
  click('p');
  press('U', 'l', 'm');
  expect(takeEarlyPress(view)?.clientX).toBe(7);
  startTypeAhead(true);
  expect(replayed()).toBe('Ulm');
  expect(takeEarlyPress(view)).toBeNull();

  // A double click on a word selects it.
  keepEarlyPress(view, signal);
  const text = document.querySelector('span')!;
  const send = (type: string) => text.dispatchEvent(new MouseEvent(type, { bubbles: true }));
  send('click');
  send('pointerdown');
  getSelection()!.selectAllChildren(text);
  send('click');
  press('verloren');
  // None of the letters wait: they came while the word was selected, between the second click and
  // the double click.
  expect(waitBehindTypeAhead(() => {})).toBe(false);
  send('dblclick');
  press('K', 'ö', 'l', 'n');
  expect(takeEarlyPress(view)?.opensText).toBe(true);
  startTypeAhead(true);
  expect(replayed()).toBe('Köln');
});
