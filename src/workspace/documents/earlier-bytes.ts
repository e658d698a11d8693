/**
 * The PDF of a state that undo can bring back. Of a large document only what the present one lacks is kept, once for all
 * states that have it: whole, a few steps through a scan would fill the memory.
 */

import {
  bytesAt,
  type CopiedRange,
  commonRanges,
  type FileState,
  noteCopied,
  noteSame,
  rangesOutside,
  sizeOf,
  stateOf,
  through,
} from '../../formats/copied-ranges.ts';
import { breathe } from '../../pdf/pause.ts';

interface Part {
  source: Uint8Array;
  /** What the file has from there. */
  ranges: readonly CopiedRange[];
}

interface Difference {
  /** Of the whole file. */
  length: number;
  state: FileState;
  parts: readonly Part[];
  /** The source that the document itself keeps in memory. */
  present: Uint8Array;
}

export type EarlierBytes = Uint8Array | Difference;

const LARGE = 8 * 1024 * 1024;
/** Looking for smaller remains in the present file takes longer than they are worth. */
const WORTH_MOVING = 256 * 1024;

const isDifference = (bytes: EarlierBytes): bytes is Difference => 'parts' in bytes;

/** What it keeps in memory besides the present document, partly together with other states. */
export function ownBytes(bytes: EarlierBytes): Uint8Array[] {
  if (!isDifference(bytes)) return [bytes];
  return bytes.parts.map(({ source }) => source).filter((source) => source !== bytes.present);
}

export const stateOfEarlier = (bytes: EarlierBytes) => (isDifference(bytes) ? bytes.state : stateOf(bytes));

export async function wholeBytes(bytes: EarlierBytes): Promise<Uint8Array> {
  if (!isDifference(bytes)) return bytes;
  const [{ source, ranges }] = bytes.parts;
  if (ranges[0].length === source.length && source.length === bytes.length) return source.subarray();
  const file = new Uint8Array(bytes.length);
  for (const { source, ranges } of bytes.parts) {
    for (const { at, from, length } of ranges) {
      file.set(source.subarray(from, from + length), at);
      await breathe();
    }
  }
  noteSame(file, bytes.state);
  return file;
}

const wholePart = (source: Uint8Array): Part => ({ source, ranges: [{ at: 0, from: 0, length: source.length }] });

/** Where the bytes of a source lie from now on: as much as possible in the present file. */
function moveInto(present: Uint8Array, source: Uint8Array): Part[] {
  const { length } = source;
  if (stateOf(source) === stateOf(present)) return [wholePart(present)];
  if (length < WORTH_MOVING) return [wholePart(source)];
  const common = commonRanges(stateOf(source), stateOf(present));
  if (sizeOf(common) < length / 2) return [wholePart(source)];
  const left = rangesOutside(length, common);
  const rest = bytesAt(source, left);
  // So that it finds its place again when the present file has it once more.
  noteCopied(
    rest,
    stateOf(source),
    left.map(({ at, from, length }) => ({ at: from, from: at, length })),
  );
  return [
    { source: present, ranges: common },
    { source: rest, ranges: left },
  ];
}

/** For the history of a document that now has the bytes `present`. */
export function basedOn<Entry extends { bytes: EarlierBytes }>(bytes: Uint8Array, entries: readonly Entry[]): Entry[] {
  /** As another object, as whole states are: nothing derived from the present bytes stays with the history. */
  const present = bytes.subarray();
  const moves = new Map<FileState, Part[]>();
  const moveOf = (source: Uint8Array) => {
    const parts = moves.get(stateOf(source)) ?? moveInto(present, source);
    moves.set(stateOf(source), parts);
    return parts;
  };
  const based = (earlier: EarlierBytes): EarlierBytes => {
    const { length } = earlier;
    if (length < LARGE) return earlier;
    const state = stateOfEarlier(earlier);
    if (state === stateOf(present)) return { length, state, parts: [wholePart(present)], present };
    const ranges = new Map<Uint8Array, CopiedRange[]>();
    for (const part of isDifference(earlier) ? earlier.parts : [wholePart(earlier)]) {
      for (const move of moveOf(part.source)) {
        const moved = through(part.ranges, move.ranges);
        if (moved.length > 0) ranges.set(move.source, [...(ranges.get(move.source) ?? []), ...moved]);
      }
    }
    if (!isDifference(earlier) && ranges.has(earlier)) return earlier;
    const parts = [...ranges].map(([source, ranges]) => ({ source, ranges: ranges.sort((a, b) => a.at - b.at) }));
    return { length, state, parts, present };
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
