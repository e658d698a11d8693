/** Runs in the browser: takes one file through every step that knows its kind. */

import type { FileResult, SweepStep } from './step.ts';
import { UnreadableFile } from './step.ts';
import { appendStep } from './steps/append-change.ts';
import { convertStep } from './steps/convert-office.ts';
import { editLineStep } from './steps/edit-first-line.ts';
import { protectStep } from './steps/protect.ts';
import { rewriteStep } from './steps/rewrite.ts';

const STEPS: readonly SweepStep[] = [convertStep, rewriteStep, appendStep, protectStep, editLineStep];

// The rendering engine draws in pieces, one per frame; pages that nobody looks at get few frames.
window.requestAnimationFrame = (draw) => window.setTimeout(() => draw(performance.now()));

declare global {
  interface Window {
    sweepFile?: (name: string, url: string) => Promise<FileResult>;
  }
}

const message = (error: unknown) => (error instanceof Error ? `${error.name}: ${error.message}` : String(error));

window.sweepFile = async (name, url) => {
  const ending = name.slice(name.lastIndexOf('.') + 1).toLowerCase();
  const steps = STEPS.filter(({ endings }) => endings.includes(ending));
  if (steps.length === 0) return { outcome: 'skipped' };
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  for (const step of steps) {
    try {
      await step.run({ name, bytes });
    } catch (error) {
      if (error instanceof UnreadableFile) return { outcome: 'unreadable', reason: error.message };
      return { outcome: 'broken', step: step.name, reason: message(error) };
    }
  }
  return { outcome: 'ok' };
};
