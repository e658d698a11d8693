/** Has a sheet read by a worker, and gives it what it asks for meanwhile. */

import { askWorker } from '../formats/ask-worker.ts';
import { OCR_FAILURE, type OcrWorker } from './ocr-worker.ts';
import type { DrawAgain, DrawnSheet, SheetReading } from './read-sheet.ts';
import type { SheetMessage, SheetRequest } from './sheet-worker.ts';

/** The sheet's pixels are handed over. */
export async function readSheetInWorker(
  engine: OcrWorker,
  sheet: DrawnSheet,
  drawAgain: DrawAgain,
  signal: AbortSignal,
): Promise<SheetReading> {
  const worker = new Worker(new URL('./sheet-worker.ts', import.meta.url), { type: 'module' });
  const tell = (request: unknown, transfer: Transferable[] = []) =>
    askWorker<SheetMessage>(worker, request, { failure: OCR_FAILURE, signal, transfer, keepAlive: true });
  try {
    const request: SheetRequest = { sheet, languages: engine.languages };
    let said = await tell(request, [sheet.pixels.data.buffer]);
    // The worker keeps a single handler for replies, so each question is answered before the next
    // message is awaited. The loop ends with the first message that carries a reading.
    while (!('reading' in said)) {
      if ('recognize' in said) said = await tell(await engine.recognize(...said.recognize));
      else {
        const again = await drawAgain(...said.draw);
        // The transfer detaches the buffer on this side, so `drawAgain` has to give pixels that
        // nothing here needs afterwards.
        said = await tell(again, [again.pixels.data.buffer]);
      }
    }
    return said.reading;
  } finally {
    // Also reached when the engine, the drawing or the worker fails, so that no worker outlives
    // its sheet.
    worker.terminate();
  }
}
