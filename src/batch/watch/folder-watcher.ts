/** Runs an action on each PDF that arrives in one folder, and writes the result into another. */

import { formatMediumDate } from '../../ui/formats.ts';
import { missingEndNotice } from '../../workspace/files/open-notices.ts';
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
/** How long a file that breaks off may still be arriving: scanners pause between pages, networks at any time. */
const ARRIVING = MINUTE;
/** Network folders are often away for a moment, which nobody has to know. */
const SHORTLY_AWAY = MINUTE;
const AWAY = 'Der Ordner ist umbenannt, gelöscht oder nicht erreichbar. Neue PDFs darin werden nicht bearbeitet.';

export class FolderWatcher {
  readonly input: WatchFolder;
  readonly output: WatchFolder;
  private readonly steps: readonly StepConfig[];
  private readonly ctx: BatchContext;
  private readonly onEvent: (event: WatchEvent) => void;
  /** Keys of the file versions that were handled, or were there at the start. */
  private readonly done = new Set<string>();
  /** By the same keys: how often a file has failed, and when its next try is due. */
  private readonly resting = new Map<string, { failures: number; next: number }>();
  /** The same keys of the files that the last tick saw. */
  private seen = new Set<string>();
  /** When the input folder could be listed last, unless the person has been told since that it can't. */
  private listedAt: number | undefined = Date.now();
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

  /** True while files have arrived that aren't done. The next watch would take them for old ones. */
  get hasWork(): boolean {
    return this.seen.size > 0;
  }

  /** With `existing`, the files that are there already count as new. Fails when the folder can't be listed. */
  async start({ existing = false, every = 4000 } = {}): Promise<void> {
    this.stopped = false;
    if (!existing) for (const file of await this.input.list()) this.done.add(watchFileKey(file));
    if (this.stopped) return;
    this.timer ??= new Worker(new URL('./tick-worker.ts', import.meta.url), { type: 'module' });
    // While the folder can't be listed, the next tick tries again.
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
        const key = watchFileKey(file);
        const outcome = await this.process(file);
        this.seen.delete(key);
        if (!outcome) {
          this.resting.set(key, { failures: 0, next: Date.now() + ARRIVING });
          continue;
        }
        const failures = this.resting.get(key)?.failures ?? 0;
        this.remember(key, outcome.error === undefined ? 0 : failures + 1);
        // A file that goes on failing is named once.
        if (!outcome.error || failures === 0) this.onEvent({ name: file.name, ...outcome, at: Date.now() });
        processed++;
      }
      return processed;
    } finally {
      this.busy = false;
      if (this.stopped) this.ctx.finish();
    }
  }

  private remember(key: string, failures: number): void {
    this.resting.delete(key);
    if (failures > 0) this.resting.set(key, { failures, next: Date.now() + PAUSES[Math.min(failures, 3) - 1] });
    else this.done.add(key);
  }

  private isDue(key: string): boolean {
    return !this.done.has(key) && (this.resting.get(key)?.next ?? 0) <= Date.now();
  }

  private async listInput(): Promise<WatchedFile[]> {
    try {
      const files = await this.input.list();
      this.listedAt = Date.now();
      return files;
    } catch (cause) {
      if (this.listedAt !== undefined && Date.now() - this.listedAt >= SHORTLY_AWAY) {
        this.listedAt = undefined;
        this.onEvent({ name: this.input.name, at: Date.now(), error: AWAY });
      }
      throw cause;
    }
  }

  /** New files that two ticks in a row have seen the same; the others are still being written. */
  private async readyFiles(): Promise<WatchedFile[]> {
    const waiting = (await this.listInput()).filter((file) => this.isDue(watchFileKey(file)));
    const earlier = this.seen;
    this.seen = new Set(waiting.map(watchFileKey));
    return waiting.filter((file) => earlier.has(watchFileKey(file)));
  }

  /** Nothing for a file whose end may still come: of half a scan, the steps would make a result that lacks pages. */
  private async process(file: WatchedFile): Promise<Pick<WatchEvent, 'error' | 'notes'> | undefined> {
    try {
      const bytes = await file.read();
      if (missingEndNotice(bytes) && !this.resting.has(watchFileKey(file))) return undefined;
      // A watch runs for days.
      const context = { ...this.ctx, date: formatMediumDate(new Date()) };
      const [result] = await runAction([{ name: file.name, bytes }], this.steps, context);
      if ('error' in result) return { error: result.error };
      const name = await this.output.write(file.name, result.bytes);
      const renamed = name === file.name ? [] : [`Liegt als „${name}“ im Ausgangsordner.`];
      return { notes: [...renamed, ...result.notes] };
    } catch (error) {
      return { error: failureText(error) };
    }
  }
}
