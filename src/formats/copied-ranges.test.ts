/*
 * Builds files out of views into earlier ones and checks that the ranges reported as common hold
 * the same bytes in both. noteViews finds the source by a view's memory, so the pieces must be
 * subarrays; copies would have memory of their own and no link.
 */
import { expect, test } from 'vitest';
import { appendBytes } from './append-bytes.ts';
import { commonRanges, noteViews, stateOf } from './copied-ranges.ts';

/**
 * More than the 16 KiB below which noteViews leaves a piece out.
 */
const SIZE = 100_000;

/** Random contents, so that a range in the wrong place shows. */
function random(length: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(length);
  // getRandomValues throws for more than 65,536 bytes at once.
  for (let at = 0; at < length; at += 65_536) crypto.getRandomValues(bytes.subarray(at, at + 65_536));
  return bytes;
}

/** A file of the given pieces with something new before each, as writing a document makes it. */
function fileOf(...pieces: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const file = random(pieces.reduce((size, piece) => size + 100 + piece.length, 0));
  let at = 0;
  const views = pieces.map((view) => {
    at += 100;
    file.set(view, at);
    at += view.length;
    // `at` is already behind the piece: after the first 100,000 bytes it is 100,100, and the start
    // is 100.
    return { at: at - view.length, view };
  });
  noteViews(file, views);
  return file;
}

test('states of a file know what they have in common, whichever came first', async () => {
  const first = random(3 * SIZE);
  const piece = (index: number) => first.subarray(index * SIZE, (index + 1) * SIZE);
  const swapped = fileOf(piece(2), piece(0), piece(1));
  const appended = await appendBytes(swapped, random(500));
  const cut = fileOf(appended.subarray(0, SIZE), appended.subarray(2 * SIZE + 300, 3 * SIZE));
  const branch = fileOf(piece(1), piece(2));
  const states = [first, swapped, appended, cut, branch];
  for (const a of states) {
    for (const b of states) {
      const ranges = commonRanges(stateOf(a), stateOf(b));
      let end = 0;
      for (const { at, from, length } of ranges) {
        expect(at).toBeGreaterThanOrEqual(end);
        // A state compared with itself gives one range of MAX_SAFE_INTEGER bytes, so the end is
        // cut to the file.
        end = Math.min(at + length, a.length);
        expect(Buffer.compare(a.subarray(at, end), b.subarray(from, from + end - at))).toBe(0);
      }
      const size = ranges.reduce((sum, { at, length }) => sum + Math.min(length, a.length - at), 0);
      // Without this an empty list would pass the loop above.
      expect(size).toBeGreaterThan(SIZE / 2);
    }
  }
  expect(commonRanges(stateOf(random(10)), stateOf(first))).toEqual([]);
});

test('a file that lies among other bytes, as an opened attachment may, is known again by another view', () => {
  const bytes = random(3 * SIZE);
  const attached = bytes.subarray(SIZE, 2 * SIZE);
  expect(stateOf(attached.subarray())).toBe(stateOf(attached));
  expect(stateOf(attached)).not.toBe(stateOf(bytes));
  const edited = fileOf(attached.subarray(100));
  // noteViews ties the edit to the whole memory, whose state has no link to the attachment's, so
  // 99,900 equal bytes don't count.
  expect(commonRanges(stateOf(edited), stateOf(attached))).toEqual([]);
});
