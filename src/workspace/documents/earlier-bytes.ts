/**
 * The PDF of a state that undo can bring back. Of a large document only what the present one lacks is kept: whole, a few
 * steps through a scan would fill the memory.
 */

import {
  bytesOutside,
  type CopiedRange,
  commonRanges,
  type FileState,
  noteSame,
  sizeOf,
  stateOf,
  through,
} from '../../formats/copied-ranges.ts';
import { breathe } from '../../pdf/pause.ts';

interface Difference {
  /** Of the whole file. */
  length: number;
  state: FileState;
  later: Uint8Array;
  /** What stands in `later` too. */
  taken: readonly CopiedRange[];
  rest: Uint8Array;
}

export type EarlierBytes = Uint8Array | Difference;

const LARGE = 8 * 1024 * 1024;

const isDifference = (bytes: EarlierBytes): bytes is Difference => 'later' in bytes;

/** Bytes that it takes for itself. */
export const ownBytes = (bytes: EarlierBytes) => (isDifference(bytes) ? bytes.rest : bytes);

export const stateOfEarlier = (bytes: EarlierBytes) => (isDifference(bytes) ? bytes.state : stateOf(bytes));

function* piecesOf(bytes: EarlierBytes): Generator<Uint8Array> {
  if (!isDifference(bytes)) return yield bytes;
  const { length, later, taken, rest } = bytes;
  let [end, used] = [0, 0];
  for (const range of [...taken, { at: length, from: 0, length: 0 }]) {
    yield rest.subarray(used, used + range.at - end);
    yield later.subarray(range.from, range.from + range.length);
    used += range.at - end;
    end = range.at + range.length;
  }
}

export async function wholeBytes(bytes: EarlierBytes): Promise<Uint8Array> {
  if (!isDifference(bytes)) return bytes;
  const file = new Uint8Array(bytes.length);
  let at = 0;
  for (const piece of piecesOf(bytes)) {
    file.set(piece, at);
    at += piece.length;
    await breathe();
  }
  noteSame(file, bytes.state);
  return file;
}

/** For the history of a document that now has the bytes `present`. */
export function basedOn<Entry extends { bytes: EarlierBytes }>(
  present: Uint8Array,
  entries: readonly Entry[],
): Entry[] {
  /** What earlier states have in common with the present one; many of them build on the same. */
  const common = new Map<FileState, CopiedRange[]>();
  const rangesOf = (state: FileState) => {
    const ranges = common.get(state) ?? commonRanges(state, stateOf(present));
    common.set(state, ranges);
    return ranges;
  };
  /** As another object, as whole states are: nothing derived from the present bytes stays with the history. */
  const later = present.subarray();
  const based = (bytes: EarlierBytes): EarlierBytes => {
    const { length } = bytes;
    if (length < LARGE) return bytes;
    if (stateOfEarlier(bytes) === stateOf(present)) return later;
    const taken = isDifference(bytes) ? through(bytes.taken, rangesOf(stateOf(bytes.later))) : rangesOf(stateOf(bytes));
    if (sizeOf(taken) < length / 2) return bytes;
    const rest = bytesOutside(piecesOf(bytes), length, taken);
    return { length, state: stateOfEarlier(bytes), later, taken, rest };
  };
  /** Entries that only differ in what was typed or drawn share their bytes. */
  const known = new Map<FileState, EarlierBytes>();
  return entries.map((entry) => {
    const state = stateOfEarlier(entry.bytes);
    const bytes = known.get(state) ?? based(entry.bytes);
    known.set(state, bytes);
    return { ...entry, bytes };
  });
}
