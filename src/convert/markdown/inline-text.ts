/** One text with what its markup refers back to: pairs of brackets, code spans and closers that don't exist. */

export class InlineText {
  readonly text: string;
  private pairs: Map<number, number> | undefined;
  private readonly lastRuns = new Map<string, number>();
  /** Delimiters that are known to have no closer further on. */
  readonly unclosed = new Set<string>();

  constructor(text: string) {
    this.text = text;
  }

  /** The end of the run of one character that begins here. */
  runEnd(start: number): number {
    let end = start + 1;
    while (this.text[end] === this.text[start]) end++;
    return end;
  }

  /** Where the same backticks come again, or -1. */
  nextTicks(ticks: string, from: number): number {
    let last = this.lastRuns.get(ticks);
    if (last === undefined) {
      last = this.text.lastIndexOf(ticks);
      this.lastRuns.set(ticks, last);
    }
    return last < from ? -1 : this.text.indexOf(ticks, from);
  }

  /** The "]" that belongs to the "[" at a position, or -1. All pairs are found in one pass. */
  matchingBracket(open: number): number {
    if (!this.pairs) {
      this.pairs = new Map();
      const waiting: number[] = [];
      for (let at = 0; at < this.text.length; at++) {
        const character = this.text[at];
        if (character === '\\') at++;
        else if (character === '`') {
          const end = this.runEnd(at);
          const again = this.nextTicks(this.text.slice(at, end), end);
          at = (again < 0 ? end : again + end - at) - 1;
        } else if (character === '[') waiting.push(at);
        else if (character === ']' && waiting.length > 0) this.pairs.set(waiting.pop()!, at);
      }
    }
    return this.pairs.get(open) ?? -1;
  }
}
