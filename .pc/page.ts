/*
 * Offers the edit step to a driving script as window.sweepFile, which fetches a PDF, runs the step
 * and turns every ending into a plain object with an outcome. The step's counts travel through the
 * global lineNote, emptied before each run.
 */
import { editLineStep } from './edit-first-line.ts';
import { UnreadableFile } from '../scripts/sweep/step.ts';
(window as any).__refused = '';
(window as any).sweepFile = async (name: string, url: string) => {
  if (!name.endsWith('.pdf')) return { outcome: 'skipped' };
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  (globalThis as any).lineNote = '';
  try { await editLineStep.run({ name, bytes }); } catch (error: any) {
    if (error instanceof UnreadableFile) return { outcome: 'unreadable', reason: error.message };
    return { outcome: 'broken', step: 'edit', reason: `${error.name}: ${error.message}`, note: (globalThis as any).lineNote };
  }
  return { outcome: 'ok', note: (globalThis as any).lineNote };
};
