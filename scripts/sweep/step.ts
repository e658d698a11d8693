/** What a step of the sweep is. Each stands in its own file under `steps/` and in the table in `page.ts`. */

export interface SweepFile {
  name: string;
  bytes: Uint8Array;
}

export interface SweepStep {
  /** What the step does, in a few words; failures are listed under it. */
  name: string;
  /** The file endings it takes, in lower case. */
  endings: readonly string[];
  /** Fails with what broke, or with an `UnreadableFile`. */
  run(file: SweepFile): Promise<void>;
}

/** No reader can open this file, so it says nothing about the program. */
export class UnreadableFile extends Error {}

export type FileResult =
  | { outcome: 'ok' | 'skipped' }
  | { outcome: 'unreadable'; reason: string }
  | { outcome: 'broken'; step: string; reason: string };
