/** The shortest way from one list of words to another, by Myers' algorithm. */

import type { CompareWord } from './compare-words.ts';

export interface DiffOp {
  /** Neighbours never have the same. */
  type: 'same' | 'del' | 'ins';
  /** Of the old version. */
  a: CompareWord[];
  /** Of the new version. */
  b: CompareWord[];
}

type Step = [type: DiffOp['type'], count: number];

/** The state of every pass would take gigabytes. One in so many is kept, and the way back works out those between. */
const KEEP_EVERY = 128;

/** How far each diagonal k = x - y has come in the old words, stored at `middle + k`. */
class Frontier {
  private readonly reach: Int32Array;
  private readonly middle: number;
  private readonly a: Int32Array;
  private readonly b: Int32Array;

  constructor(a: Int32Array, b: Int32Array, lastPass: number) {
    this.a = a;
    this.b = b;
    this.middle = lastPass + 1;
    this.reach = new Int32Array(2 * lastPass + 3);
  }

  /** All that the pass reads; diagonal 0 lies at `pass + 1`. */
  before(pass: number): Int32Array {
    return this.reach.slice(this.middle - pass - 1, this.middle + pass + 2);
  }

  restore(pass: number, state: Int32Array): void {
    this.reach.set(state, this.middle - pass - 1);
  }

  /** True when the end of both lists is reached. */
  advance(pass: number): boolean {
    const { a, b, reach, middle } = this;
    const [n, m] = [a.length, b.length];
    for (let k = -pass; k <= pass; k += 2) {
      let x = isInsertion(reach, middle, k, pass) ? reach[middle + k + 1] : reach[middle + k - 1] + 1;
      while (x < n && x - k < m && a[x] === b[x - k]) x++;
      reach[middle + k] = x;
      if (x >= n && x - k >= m) return true;
    }
    return false;
  }
}

/** A tie goes to the deletion. */
function isInsertion(reach: Int32Array, middle: number, k: number, pass: number): boolean {
  return k === -pass || (k !== pass && reach[middle + k - 1] < reach[middle + k + 1]);
}

function myersDiff(a: Int32Array, b: Int32Array, limit: number): Step[] {
  const replaceAll: Step[] = [
    ['del', a.length],
    ['ins', b.length],
  ];
  if (a.length === 0 || b.length === 0) return replaceAll;
  const lastPass = Math.min(a.length + b.length, limit);
  const frontier = new Frontier(a, b, lastPass);
  const kept: Int32Array[] = [];
  let pass = 0;
  for (; pass <= lastPass; pass++) {
    if (pass % KEEP_EVERY === 0) kept.push(frontier.before(pass));
    if (frontier.advance(pass)) break;
  }
  if (pass > lastPass) return replaceAll;

  const steps: Step[] = [];
  let [x, y] = [a.length, b.length];
  const stretch: Int32Array[] = [];
  for (; pass > 0; pass--) {
    if (stretch.length === 0) {
      const first = pass - (pass % KEEP_EVERY);
      frontier.restore(first, kept[first / KEEP_EVERY]);
      for (let again = first; again <= pass; again++) {
        stretch.push(frontier.before(again));
        frontier.advance(again);
      }
    }
    const reach = stretch.pop()!;
    const inserts = isInsertion(reach, pass + 1, x - y, pass);
    const k = x - y + (inserts ? 1 : -1);
    const from = reach[pass + 1 + k];
    steps.push(['same', x - from - (inserts ? 0 : 1)], [inserts ? 'ins' : 'del', 1]);
    [x, y] = [from, from - k];
  }
  steps.push(['same', x]);
  return steps.reverse();
}

/** Equal words get equal numbers, which compare much faster. */
function numberWords(lists: readonly (readonly CompareWord[])[], ignoreCase: boolean): Int32Array[] {
  const numbers = new Map<string, number>();
  return lists.map((words) =>
    new Int32Array(words.length).map((_, index) => {
      const key = ignoreCase ? words[index].word.toLowerCase() : words[index].word;
      const known = numbers.get(key);
      return known ?? numbers.set(key, numbers.size).size - 1;
    }),
  );
}

/** Beyond `limit` steps, all between the equal beginning and the equal end counts as replaced. */
export function diffWords(
  before: readonly CompareWord[],
  after: readonly CompareWord[],
  { limit = 20_000, ignoreCase = false } = {},
): DiffOp[] {
  const [a, b] = numberWords([before, after], ignoreCase);
  const shorter = Math.min(a.length, b.length);
  let [head, tail] = [0, 0];
  while (head < shorter && a[head] === b[head]) head++;
  while (head + tail < shorter && a[a.length - 1 - tail] === b[b.length - 1 - tail]) tail++;
  const middle = myersDiff(a.subarray(head, a.length - tail), b.subarray(head, b.length - tail), limit);

  const merged: Step[] = [];
  for (const [type, count] of [['same', head], ...middle, ['same', tail]] satisfies Step[]) {
    const last = merged.at(-1);
    if (last?.[0] === type) last[1] += count;
    else if (count > 0) merged.push([type, count]);
  }
  let [x, y] = [0, 0];
  return merged.map(([type, count]) => {
    const [fromX, fromY] = [x, y];
    if (type !== 'ins') x += count;
    if (type !== 'del') y += count;
    return { type, a: before.slice(fromX, x), b: after.slice(fromY, y) };
  });
}
