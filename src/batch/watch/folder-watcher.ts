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

export class FolderWatcher {
  readonly input: WatchFolder;
  readonly output: WatchFolder;
  private readonly steps: readonly StepConfig[];
  private readonly ctx: BatchContext;
  private readonly onEvent: (event: WatchEvent) => void;
  /** Keys of the file versions that were handled, or were there at the start. */
  private readonly done = new Set<string>();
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
        this.done.add(watchFileKey(file));
        this.sizes.delete(file.name);
        this.onEvent({ name: file.name, ...(await this.process(file)), at: Date.now() });
        processed++;
      }
      return processed;
    } finally {
      this.busy = false;
      if (this.stopped) this.ctx.finish();
    }
  }

  /** New files whose size two ticks in a row agree on; the others may still be being written. */
  private async readyFiles(): Promise<WatchedFile[]> {
    const waiting = (await this.input.list()).filter((file) => !this.done.has(watchFileKey(file)));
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
      await this.output.write(file.name, result.bytes);
      return { notes: result.notes };
    } catch (error) {
      return { error: failureText(error) };
    }
  }
}
