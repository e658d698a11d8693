/*
 * Runs a batch of four steps over 200 copies of one scanned page and reports the browser's memory
 * at intervals, in GB. The progress callback only starts each reading; the promises are collected
 * and awaited after the run.
 */
import { createBatchContext } from '../../../src/batch/batch-context.ts';
import { type BatchProgress, runAction } from '../../../src/batch/run-action.ts';
import { scannedPdf } from '../../../src/ocr/scan-fixture.ts';

const FILES = 200;
const SAMPLE_EVERY = 25;
const A4 = { width: 595, height: 842, left: 60, top: 80, size: 11 };

/** The memory of all of the browser's processes. Each file is drawn by the engine, and its scan is decoded. */
export async function measure(): Promise<string> {
  const scan = await scannedPdf([{ lines: Array(20).fill('Sehr geehrte Damen und Herren,') }], A4);
  const files = Array.from({ length: FILES }, (_, index) => ({ name: `${index}.pdf`, bytes: scan.slice() }));
  const steps = (['blankPages', 'links', 'watermark', 'compress'] as const).map((id) => ({ id }));
  const samples: Promise<number>[] = [];
  const sample = ({ file, step }: BatchProgress) => {
    // Progress comes for each step, so only step 0 counts. Files 24, 49 and so on up to 199 give
    // eight samples.
    if (step === 0 && (file + 1) % SAMPLE_EVERY === 0) samples.push(window.browserMemory());
  };
  for (const result of await runAction(files, steps, createBatchContext(), sample)) {
    if ('error' in result) throw new Error(result.error);
  }
  return `${(await Promise.all(samples)).map((bytes) => (bytes / 1e9).toFixed(2)).join(', ')} GB`;
}
