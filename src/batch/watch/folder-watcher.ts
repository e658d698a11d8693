/** Runs an action on each PDF that arrives in one folder, and writes the result into another. */

import { formatMediumDate } from '../../ui/formats.ts';
import type { BatchContext } from '../batch-context.ts';
import { failureText, runAction } from '../run-action.ts';
import type { StepConfig } from '../step-config.ts';
import { type WatchedFile, type WatchFolder, watchFileKey } from './watch-folder.ts';

export interface WatchEvent {
  name: string;
  /** In milliseconds. */
  at: number;
  /** Only on failure. */
  error?: string;
  /** Only on success: what the result lacks that the original has. */
  notes?: string[];
}

const MINUTE = 60_000;
/** How long a failed file rests before it is tried again, after each failure; the last pause repeats. */
const PAUSES = [MINUTE, 5 * MINUTE, 30 * MINUTE];

export class FolderWatcher {
  readonly input: WatchFolder;
  readonly output: WatchFolder;
  private readonly steps: readonly StepConfig[];
  private readonly ctx: BatchContext;
  private readonly onEvent: (event: WatchEvent) => void;
  /** Keys of the file versions that were handled, or were there at the start. */
  private readonly done = new Set<string>();
  /** By the same keys: how often a file has failed, and when its next try is due. */
  private readonly failures = new Map<string, { count: number; next: number }>();
  /** By name, as the last tick saw them. */
  private sizes = new Map<string, number>();
  private timer: Worker | undefined;
  private busy = false;
  private stopped = false;

  constructor(
    input: WatchFolder,
    output: WatchFolder,
    steps: readonly StepConfig[],
    ctx: BatchContext,
    onEvent: (event: WatchEvent) => void,
  ) {
    this.input = input;
    this.output = output;
    this.steps = structuredClone(steps);
    this.ctx = ctx;
    this.onEvent = onEvent;
  }

  get running(): boolean {
    return this.timer !== undefined;
  }

  /** With `existing`, the files that are there already count as new. Fails when the folder can't be listed. */
  async start({ existing = false, every = 4000 } = {}): Promise<void> {
    this.stopped = false;
    if (!existing) for (const file of await this.input.list()) this.done.add(watchFileKey(file));
    if (this.stopped) return;
    this.timer ??= new Worker(new URL('./tick-worker.ts', import.meta.url), { type: 'module' });
    // A network folder may be away for a while; the next tick tries again.
    this.timer.onmessage = () => void this.tick().catch(console.warn);
    this.timer.postMessage(every);
    await this.tick();
  }

  /** A file that is under way is finished first: it may need the context's recognition worker. */
  stop(): void {
    this.stopped = true;
    this.timer?.terminate();
    this.timer = undefined;
    if (!this.busy) this.ctx.finish();
  }

  /** Gives the number of files that it processed. */
  async tick(): Promise<number> {
    if (this.busy || this.stopped) return 0;
    this.busy = true;
    try {
      let processed = 0;
      for (const file of await this.readyFiles()) {
        if (this.stopped) break;
        this.sizes.delete(file.name);
        const outcome = await this.process(file);
        const hasFailedBefore = this.failures.has(watchFileKey(file));
        this.remember(file, outcome.error !== undefined);
        // A file that goes on failing is named once.
        if (!outcome.error || !hasFailedBefore) this.onEvent({ name: file.name, ...outcome, at: Date.now() });
        processed++;
      }
      return processed;
    } finally {
      this.busy = false;
      if (this.stopped) this.ctx.finish();
    }
  }

  private remember(file: WatchedFile, hasFailed: boolean): void {
    const key = watchFileKey(file);
    const { count } = this.failures.get(key) ?? { count: 0 };
    this.failures.delete(key);
    if (hasFailed) this.failures.set(key, { count: count + 1, next: Date.now() + PAUSES[Math.min(count, 2)] });
    else this.done.add(key);
  }

  private isDue(file: WatchedFile): boolean {
    const key = watchFileKey(file);
    return !this.done.has(key) && (this.failures.get(key)?.next ?? 0) <= Date.now();
  }

  /** New files whose size two ticks in a row agree on; the others may still be being written. */
  private async readyFiles(): Promise<WatchedFile[]> {
    const waiting = (await this.input.list()).filter((file) => this.isDue(file));
    const earlier = this.sizes;
    this.sizes = new Map(waiting.map(({ name, size }) => [name, size]));
    return waiting.filter(({ name, size }) => earlier.get(name) === size);
  }

  private async process(file: WatchedFile): Promise<Pick<WatchEvent, 'error' | 'notes'>> {
    try {
      // A watch runs for days.
      const context = { ...this.ctx, date: formatMediumDate(new Date()) };
      const [result] = await runAction([{ name: file.name, bytes: await file.read() }], this.steps, context);
      if ('error' in result) return { error: result.error };
      const name = await this.output.write(file.name, result.bytes);
      const renamed = name === file.name ? [] : [`Liegt als „${name}“ im Ausgangsordner.`];
      return { notes: [...renamed, ...result.notes] };
    } catch (error) {
      return { error: failureText(error) };
    }
  }
}
