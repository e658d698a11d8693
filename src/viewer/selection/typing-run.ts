/** Which letters belong together when typing is taken back. */

export type Typing = 'insert' | 'delete';

/** Milliseconds: typing after a longer pause is a step of its own. */
const PAUSE = 1500;
/** Letters after which the next word begins a new step. */
const LONG_STEP = 20;

/** For an `input` event; nothing for what is a step of its own. */
export function typingOf({ inputType = '' }: Partial<InputEvent>): Typing | undefined {
  if (/^insert(?:Composition)?Text$/.test(inputType)) return 'insert';
  return inputType.startsWith('deleteContent') ? 'delete' : undefined;
}

export class TypingRun {
  private last: { kind: string; time: number; count: number } | null = null;

  /** Takes up a change. True when it goes on with the step before it. */
  take(kind?: string, text = ''): boolean {
    const { last } = this;
    const time = performance.now();
    const startsWord = kind === 'insert' && last && last.count > LONG_STEP && /^\s/.test(text);
    const goesOn = !!kind && last?.kind === kind && time - last.time < PAUSE && !startsWord;
    this.last = kind ? { kind, time, count: goesOn ? last!.count + 1 : 1 } : null;
    return goesOn;
  }

  /** What comes next is a step of its own. */
  end(): void {
    this.last = null;
  }
}
