/**
 * Knows which parts of a file's bytes were copied from another file. An edit copies nearly all of a scan, so whoever has
 * one state needs little more for the next. Whoever copies notes it here; what isn't noted counts as new.
 */

/** `length` bytes `at` an offset of the copy stand in the other file `from` an offset on. */
export interface CopiedRange {
  at: number;
  from: number;
  length: number;
}

/** Stands for the content of some bytes, and keeps none of them in memory. */
export interface FileState {
  source?: FileState;
  /** What was copied from the source, by `at`. */
  ranges?: readonly CopiedRange[];
}

/** By memory, which undo holds as another object, and the part of it that the file takes. */
const states = new WeakMap<ArrayBufferLike, Map<string, FileState>>();

const partOf = ({ byteOffset, length }: Uint8Array) => `${byteOffset} ${length}`;

/** For bytes that were put together again. */
export function noteSame(bytes: Uint8Array, state: FileState): void {
  const known = states.get(bytes.buffer) ?? new Map<string, FileState>();
  states.set(bytes.buffer, known.set(partOf(bytes), state));
}

export function stateOf(bytes: Uint8Array): FileState {
  const known = states.get(bytes.buffer)?.get(partOf(bytes));
  if (known) return known;
  const state = {};
  noteSame(bytes, state);
  return state;
}

/** `ranges` in the order of `at`, without overlaps. */
export function noteCopied(bytes: Uint8Array, source: FileState, ranges: readonly CopiedRange[]): void {
  Object.assign(stateOf(bytes), { source, ranges });
}

/** Shorter ones take as much to list as to write again. */
const WORTH_LISTING = 16 * 1024;

/** For a file with pieces that were views into another. Of several files the one counts that gave most. */
export function noteViews(bytes: Uint8Array, views: readonly { at: number; view: Uint8Array }[]): void {
  const sources = new Map<ArrayBufferLike, { size: number; ranges: CopiedRange[] }>();
  for (const { at, view } of views) {
    if (view.length < WORTH_LISTING) continue;
    const source = sources.get(view.buffer) ?? { size: 0, ranges: [] };
    source.size += view.length;
    source.ranges.push({ at, from: view.byteOffset, length: view.length });
    sources.set(view.buffer, source);
  }
  const [most] = [...sources].sort(([, a], [, b]) => b.size - a.size);
  if (most) noteCopied(bytes, stateOf(new Uint8Array(most[0])), most[1].ranges);
}

/** What `outer` copied from a file that copied `inner` from a third. */
export function through(outer: readonly CopiedRange[], inner: readonly CopiedRange[]): CopiedRange[] {
  const found: CopiedRange[] = [];
  for (const { at, from, length } of outer) {
    let low = 0;
    for (let high = inner.length; low < high; ) {
      const middle = (low + high) >> 1;
      if (inner[middle].at + inner[middle].length > from) high = middle;
      else low = middle + 1;
    }
    for (; low < inner.length && inner[low].at < from + length; low++) {
      const start = Math.max(from, inner[low].at);
      const end = Math.min(from + length, inner[low].at + inner[low].length);
      found.push({ at: at + start - from, from: inner[low].from + start - inner[low].at, length: end - start });
    }
  }
  return found;
}

/** Where the other file has what was copied from it. */
function reversed(ranges: readonly CopiedRange[]): CopiedRange[] {
  const turned = ranges.map(({ at, from, length }) => ({ at: from, from: at, length })).sort((a, b) => a.at - b.at);
  let end = 0;
  return turned.filter((range) => {
    // What was copied twice counts once.
    if (range.at < end) return false;
    end = range.at + range.length;
    return true;
  });
}

type Ancestor = [state: FileState, ranges: CopiedRange[]];

function* ancestors(state: FileState): Generator<Ancestor, undefined> {
  let ranges: CopiedRange[] = [{ at: 0, from: 0, length: Number.MAX_SAFE_INTEGER }];
  for (let next: FileState | undefined = state; next; next = next.source) {
    yield [next, ranges];
    ranges = next.ranges ? through(ranges, next.ranges) : [];
  }
}

/** What `state` has in common with `other`, through the states between them: one may come from the other, or both from a third. */
export function commonRanges(state: FileState, other: FileState): CopiedRange[] {
  const [own, others] = [new Map<FileState, CopiedRange[]>(), new Map<FileState, CopiedRange[]>()];
  const [ownWay, otherWay] = [ancestors(state), ancestors(other)];
  while (true) {
    // In turns, since the two are mostly neighbours in a long row.
    const mine = ownWay.next().value as Ancestor | undefined;
    const theirs = otherWay.next().value as Ancestor | undefined;
    if (mine) own.set(...mine);
    if (theirs) others.set(...theirs);
    const shared = [mine, theirs].find((way) => way && own.has(way[0]) && others.has(way[0]));
    if (shared) return through(own.get(shared[0])!, reversed(others.get(shared[0])!));
    if (!mine && !theirs) return [];
  }
}

export const sizeOf = (ranges: readonly CopiedRange[]) => ranges.reduce((size, { length }) => size + length, 0);

/** What the ranges leave of a file of that length. `from` counts in the remains, as `bytesAt` puts them together. */
export function rangesOutside(length: number, ranges: readonly CopiedRange[]): CopiedRange[] {
  const outside: CopiedRange[] = [];
  let [end, from] = [0, 0];
  for (const range of [...ranges, { at: length, length: 0 }]) {
    if (range.at > end) outside.push({ at: end, from, length: range.at - end });
    from += range.at - end;
    end = range.at + range.length;
  }
  return outside;
}

export function bytesAt(file: Uint8Array, ranges: readonly CopiedRange[]): Uint8Array {
  const bytes = new Uint8Array(sizeOf(ranges));
  for (const { at, from, length } of ranges) bytes.set(file.subarray(at, at + length), from);
  return bytes;
}
