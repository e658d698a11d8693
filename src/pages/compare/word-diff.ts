/** The shortest way from one list of words to another, by Myers' algorithm. */

export interface DiffOp {
  /** Neighbours never have the same. */
  type: 'same' | 'del' | 'ins';
  /** Where it begins in the old words, and in the new ones. */
  a: number;
  b: number;
  count: number;
}

type Step = [type: DiffOp['type'], count: number];

/** The state of every pass would take gigabytes. One in so many is kept, and the way back works out those between. */
const KEEP_EVERY = 128;

/** A part of the frontier; diagonal 0 lies at `middle`, which may be outside of it. */
interface Snapshot {
  reach: Int32Array;
  middle: number;
}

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

  /** All that a pass reads on the diagonals `from` to `to`. */
  snapshot(from: number, to: number): Snapshot {
    return { reach: this.reach.slice(this.middle + from - 1, this.middle + to + 2), middle: 1 - from };
  }

  restore({ reach, middle }: Snapshot): void {
    this.reach.set(reach, this.middle - middle);
  }

  /** True when the end of both lists is reached. */
  advance(pass: number, from = -pass, to = pass): boolean {
    const { a, b, reach, middle } = this;
    const [n, m] = [a.length, b.length];
    for (let k = from; k <= to; k += 2) {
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
  const kept: Snapshot[] = [];
  let pass = 0;
  for (; pass <= lastPass; pass++) {
    if (pass % KEEP_EVERY === 0) kept.push(frontier.snapshot(-pass, pass));
    if (frontier.advance(pass)) break;
  }
  if (pass > lastPass) return replaceAll;

  const steps: Step[] = [];
  let [x, y] = [a.length, b.length];
  const stretch: Snapshot[] = [];
  for (; pass > 0; pass--) {
    if (stretch.length === 0) {
      const first = pass - (pass % KEEP_EVERY);
      frontier.restore(kept[first / KEEP_EVERY]);
      for (let again = first; again <= pass; again++) {
        // The way moves by one diagonal in each pass: no others can lead here.
        const [from, to] = [Math.max(-again, x - y - (pass - again)), Math.min(again, x - y + (pass - again))];
        stretch.push(frontier.snapshot(from, to));
        frontier.advance(again, from, to);
      }
    }
    const { reach, middle } = stretch.pop()!;
    const inserts = isInsertion(reach, middle, x - y, pass);
    const k = x - y + (inserts ? 1 : -1);
    const from = reach[middle + k];
    steps.push(['same', x - from - (inserts ? 0 : 1)], [inserts ? 'ins' : 'del', 1]);
    [x, y] = [from, from - k];
  }
  steps.push(['same', x]);
  return steps.reverse();
}

/** Beyond `limit` steps, all between the equal beginning and the equal end counts as replaced. */
export function diffWords(a: Int32Array, b: Int32Array, limit = 20_000): DiffOp[] {
  const shorter = Math.min(a.length, b.length);
  let [head, tail] = [0, 0];
  while (head < shorter && a[head] === b[head]) head++;
  while (head + tail < shorter && a[a.length - 1 - tail] === b[b.length - 1 - tail]) tail++;
  const middle = myersDiff(a.subarray(head, a.length - tail), b.subarray(head, b.length - tail), limit);

  const ops: DiffOp[] = [];
  let [x, y] = [0, 0];
  for (const [type, count] of [['same', head], ...middle, ['same', tail]] satisfies Step[]) {
    const last = ops.at(-1);
    if (last?.type === type) last.count += count;
    else if (count > 0) ops.push({ type, a: x, b: y, count });
    if (type !== 'ins') x += count;
    if (type !== 'del') y += count;
  }
  return ops;
}
