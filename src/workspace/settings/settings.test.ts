/*
 * Runs the settings store against a map in place of the browser's storage. The store reads its
 * record when its module loads, so each test first puts a record in place and then imports a fresh
 * copy of the module. From there the tests follow a value through checking, updating, storing and
 * reading again, also between two copies that act as two windows. The last tests treat the
 * remembered choices, which use the same storage.
 */
import { beforeEach, expect, test, vi } from 'vitest';

/**
 * Outlives the module copies, which lets two stores share one storage as two windows do.
 */
const stored = new Map<string, string>();

/**
 * A string is stored as it is, so a test can pass broken JSON; any other value is turned into JSON
 * first, and undefined leaves the storage empty.
 */
async function startWith(record: unknown) {
  stored.clear();
  if (record !== undefined)
    stored.set('parvela.settings', typeof record === 'string' ? record : JSON.stringify(record));
  // Without this, the import would return the store of an earlier test with its old values.
  vi.resetModules();
  return (await import('./settings.ts')).settingsStore;
}

beforeEach(() => {
  // A missing key gives null, as the real storage does.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  });
});

test('damaged fields take their defaults, the others stay', async () => {
  const settings = (
    await startWith({
      textSize: '12',
      textColor: 'red',
      speechRate: null,
      accent: 'blue',
      authorName: 'Ada',
      uiScale: 3,
    })
  ).getState();
  // 3 isn't an offered scale and null isn't a number, so both fields fall back to 1, while the two
  // good fields stay.
  expect(settings).toMatchObject({ accent: 'blue', authorName: 'Ada', uiScale: 1, speechRate: 1 });
  expect(settings.textSize).toBeTypeOf('number');
  expect(settings.textColor).toMatch(/^#/);
});

// The first record doesn't parse; 'null' and '[]' do, but hold none of the fields.
test.each(['{"accent":', 'null', '[]', undefined])('the record %s gives the defaults', async (record) => {
  expect((await startWith(record)).getState()).toMatchObject({ accent: 'seal', uiScale: 1, authorName: '' });
});

test('a setting that is changed in another window holds in this one', async () => {
  const windows = new EventTarget();
  // Has to be in place before the store is created, because the store starts listening at that
  // moment.
  vi.stubGlobal('addEventListener', windows.addEventListener.bind(windows));
  const store = await startWith({ keepLocal: true });
  stored.set('parvela.settings', JSON.stringify({ keepLocal: false }));
  // A plain event with the key added is enough to stand for the one a browser sends to the other
  // windows.
  windows.dispatchEvent(Object.assign(new Event('storage'), { key: 'parvela.settings' }));
  expect(store.getState().keepLocal).toBe(false);
});

test('an update is stored whole, and what a setting can’t take is passed over', async () => {
  const store = await startWith({ authorName: 'Ada' });
  const seen = vi.fn();
  // Notes the old and the new value, to show that the good field gets through although the other
  // one in the same update is refused.
  store.subscribe((now, before) => seen(before.readerSize, now.readerSize));
  store.getState().update({ readerSize: 20, speechRate: 'schnell' as never });
  expect(seen).toHaveBeenCalledWith(18, 20);
  expect(store.getState().speechRate).toBe(1);

  // Starts again from the stored text itself, which shows that the untouched name was written
  // along with the new size.
  const again = await startWith(stored.get('parvela.settings'));
  expect(again.getState()).toMatchObject({ authorName: 'Ada', readerSize: 20 });
});

test('two windows keep each other’s changes', async () => {
  const first = await startWith({});
  vi.resetModules();
  // A second store with its own memory, where the name is still empty. It must build its write on
  // the stored record, or 'Ada' would be lost.
  const second = (await import('./settings.ts')).settingsStore;
  first.getState().update({ authorName: 'Ada' });
  second.getState().update({ accent: 'blue' });
  expect(JSON.parse(stored.get('parvela.settings')!)).toMatchObject({ authorName: 'Ada', accent: 'blue' });
});

test('a reset keeps only the name', async () => {
  const store = await startWith({ authorName: 'Ada', accent: 'green', openTools: false });
  store.getState().reset();
  // openTools goes back to true, its default, while the name is carried over.
  expect(store.getState()).toMatchObject({ authorName: 'Ada', accent: 'seal', openTools: true });
  expect(JSON.parse(stored.get('parvela.settings')!)).toMatchObject({ authorName: 'Ada', accent: 'seal' });
});

test('without storage settings and remembered choices still work', async () => {
  const store = await startWith({ accent: 'green' });
  // Taken away after the start, so the update has nowhere to write and must still change the
  // store.
  vi.stubGlobal('localStorage', undefined);
  store.getState().update({ accent: 'violet' });
  expect(store.getState().accent).toBe('violet');

  const { readRemembered, writeRemembered } = await import('./remembered-choice.ts');
  writeRemembered('export.format', 'jpeg');
  // 'jpeg' could not be kept, so the fallback passed in comes back.
  expect(readRemembered('export.format', 'png')).toBe('png');
});

test('a remembered choice comes back, a damaged one gives the default', async () => {
  const { readRemembered, writeRemembered } = await import('./remembered-choice.ts');
  writeRemembered('ocr.languages', ['eng', 'deu']);
  expect(readRemembered('ocr.languages', [] as string[])).toEqual(['eng', 'deu']);
  // A record cut off in the middle doesn't parse, so the fallback is returned.
  stored.set('parvela.remember.ocr.languages', '["eng');
  expect(readRemembered('ocr.languages', ['deu'])).toEqual(['deu']);
});
