/*
 * Checks how actions get in and out of the program, as files and through the browser's storage.
 * Files are judged strictly, so one unknown step refuses the whole file, while broken stored
 * records are dropped and the rest stays usable. The storage is a stub that is taken away after
 * each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ActionFileError, readActionFile, serializeActionFile } from './action-file.ts';
import { knownSteps, loadCustomActions, withCustomAction } from './stored-actions.ts';

afterEach(() => vi.unstubAllGlobals());

test('an action file keeps an empty text, and is read back as it was written', () => {
  const action = { name: 'Post', steps: [{ id: 'watermark', text: '' }, { id: 'compress' }] } as const;
  const text = serializeActionFile(action);
  // Compared as a string, so the order of the keys counts too. The empty text is written, whereas
  // a missing text or level leaves no key.
  expect(text).toBe(`${JSON.stringify({ format: 'parvela-aktion', version: 1, ...action }, null, 2)}\n`);
  expect(readActionFile(text, 'Datei')).toEqual(action);
});

test('a bare list takes the name of its file and loses foreign fields', () => {
  // "tiny" is no known level and 7 is no string, so both go the way of the foreign `x`.
  // `toStrictEqual` would also notice keys left behind as `undefined`.
  const read = readActionFile('[{"id":"compress","level":"tiny","text":7,"x":1}]', 'Datei');
  expect(read).toStrictEqual({ name: 'Datei', steps: [{ id: 'compress' }] });
});

// The first case fails as JSON; the others parse but yield no usable list of steps. In the last,
// "fax" spoils the file although "ocr" is known.
test.each([
  ['{', 'keine gültige Aktionsdatei'],
  ['null', 'Schritte: ocr, blankPages, bookmarks, links, pageNumbers, watermark, sanitize, compress, pdfa'],
  ['[]', 'keine Schritte'],
  ['[null]', 'keine Schritte'],
  ['{"steps":[{"id":"ocr"},{"id":"fax"}]}', 'keine Schritte'],
])('%s is refused', (text, message) => {
  expect(() => readActionFile(text, '')).toThrow(ActionFileError);
  expect(() => readActionFile(text, '')).toThrow(message);
});

test('broken records and unknown steps in the storage leave the rest usable', () => {
  // Only the third record has a name and steps, and of its three steps only "links" is known.
  const stored = [null, { name: 'ohne' }, { name: 'Post', steps: [null, { id: 'fax' }, { id: 'links' }] }];
  vi.stubGlobal('localStorage', { getItem: () => JSON.stringify(stored) });
  expect(loadCustomActions().map(knownSteps)).toEqual([[{ id: 'links' }]]);
});

test('an own action never takes a built-in name, and replaces its namesake', () => {
  const first = withCustomAction([], { name: 'Scans archivieren', steps: [{ id: 'ocr' }] });
  // The first call already stored the action with " (eigene)" added. The second gets the same
  // ending and so meets its namesake, leaving one entry with the newer steps.
  const second = withCustomAction(first, { name: 'Scans archivieren', steps: [{ id: 'pdfa' }] });
  expect(second).toEqual([{ name: 'Scans archivieren (eigene)', steps: [{ id: 'pdfa' }] }]);
});
