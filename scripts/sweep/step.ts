/** What a step of the sweep is. Whatever a file in `steps/` exports with a `run` is one. */

export interface SweepFile {
  /** Without its folder. */
  name: string;
  /** Shared by all steps: never change them. */
  bytes: Uint8Array;
  /** Its row of the `expectations.tsv` beside it, by column; `undefined` where there is none. */
  expected?: Record<string, string>;
  /** A file of the same folder, such as a scan's transcription; `undefined` where there is none. */
  readNeighbour(name: string): Promise<Uint8Array | undefined>;
}

export interface SweepStep {
  /** What the step does, in a few words; its counts and failures are listed under it. */
  name: string;
  /** The file endings it takes, in lower case. */
  endings: readonly string[];
  /** With `--quick`, as in CI, it takes only this share of its files, always the same ones. */
  share?: number;
  /**
   * Ends when the work was done and found sound; a word that it gives ("agreed") is counted in the step's line. Throws
   * `Refused`, `NotApplicable`, `UnreadableFile`, or any other error for what broke.
   */
  run(file: SweepFile): Promise<unknown>;
}

/** The program said, in a sentence for the person, why it doesn't do this. */
export class Refused extends Error {}

/** The file has nothing for this step to work on. */
export class NotApplicable extends Error {}

/** No reader can open this file, so it says nothing about the program. */
export class UnreadableFile extends Error {}

export interface StepResult {
  /** `not tried`: outside the step's share, or its judge is missing. */
  outcome: 'done' | 'refused' | 'not applicable' | 'unreadable' | 'not tried' | 'broken';
  /** The reason, or the word of a step that is done. */
  detail?: string;
}
