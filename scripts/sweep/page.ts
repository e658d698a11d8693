/** Runs in the browser: finds the steps and takes a file through one of them at a time. */

import { PdfError } from '../../src/pdf/pdf-error.ts';
import { connectJudges, type JudgeAnswer, type JudgeRequest } from '../judges/judge.ts';
import { lookAtOriginal } from './document-look.ts';
import { NotApplicable, Refused, type StepResult, type SweepFile, type SweepStep, UnreadableFile } from './step.ts';

const STEPS = Object.values(import.meta.glob<Record<string, Partial<SweepStep>>>('./steps/**/*.ts', { eager: true }))
  .flatMap(Object.values)
  .filter((value): value is SweepStep => typeof value?.run === 'function');

// The rendering engine draws in pieces, one per frame; pages that nobody looks at get few frames.
window.requestAnimationFrame = (draw) => window.setTimeout(() => draw(performance.now()));

declare global {
  interface Window {
    askJudge(request: JudgeRequest): Promise<JudgeAnswer>;
    startSweep(missingJudges: string[]): Omit<SweepStep, 'run'>[];
    sweepFile(step: string, path: string, expected?: Record<string, string>): Promise<StepResult>;
  }
}

class MissingJudge extends Error {}

const OUTCOMES = [
  [Refused, 'refused'],
  [NotApplicable, 'not applicable'],
  [UnreadableFile, 'unreadable'],
  [MissingJudge, 'not tried'],
] as const;

async function read(path: string): Promise<Uint8Array | undefined> {
  const response = await fetch(`/sweep-file?${encodeURIComponent(path)}`);
  return response.ok ? new Uint8Array(await response.arrayBuffer()) : undefined;
}

let current: { path: string; file: SweepFile } | undefined;

/** The same record for all steps of a file, so that they share what they derive from its bytes. */
async function fileAt(path: string, expected?: Record<string, string>): Promise<SweepFile> {
  if (current?.path !== path) {
    const cut = path.lastIndexOf('/') + 1;
    const readNeighbour = (name: string) => read(path.slice(0, cut) + name);
    current = { path, file: { name: path.slice(cut), bytes: (await read(path))!, expected, readNeighbour } };
  }
  return current.file;
}

/** What holds for every step: a PDF that no reader opens, and an encryption that the program declines in words. */
async function explained(error: unknown, { name, bytes }: SweepFile): Promise<unknown> {
  if (OUTCOMES.some(([kind]) => error instanceof kind) || !/\.pdf$/i.test(name)) return error;
  if (error instanceof PdfError && error.kind === 'encryption') return new Refused(error.message);
  return lookAtOriginal(bytes).then(
    () => error,
    (unreadable) => unreadable,
  );
}

window.startSweep = (missing) => {
  const skip = (reason: string) => {
    throw new MissingJudge(reason);
  };
  connectJudges({ missing, ask: (request) => window.askJudge(request), skip });
  return STEPS.map(({ name, endings, share }) => ({ name, endings, share }));
};

window.sweepFile = async (step, path, expected) => {
  const file = await fileAt(path, expected);
  try {
    const word = await STEPS.find(({ name }) => name === step)!.run(file);
    return { outcome: 'done', detail: typeof word === 'string' ? word : undefined };
  } catch (thrown) {
    const error = await explained(thrown, file);
    const outcome = OUTCOMES.find(([kind]) => error instanceof kind)?.[1];
    return outcome ? { outcome, detail: (error as Error).message } : { outcome: 'broken', detail: String(error) };
  }
};
