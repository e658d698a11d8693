/** Reads a sheet away from the window, which draws its pictures and has the engine's worker. Both are asked for. */

import type { OcrWorker } from './ocr-worker.ts';
import { type DrawnSheet, readSheet, type SheetReading } from './read-sheet.ts';

export interface SheetRequest {
  sheet: DrawnSheet;
  languages: readonly string[];
}

/** What the worker says: that it is done, or what it needs next. */
export type SheetMessage =
  | { reading: SheetReading }
  | { recognize: Parameters<OcrWorker['recognize']> }
  | { draw: [enlarged: number, rotation: number] };

function ask<Answer>(message: SheetMessage, transfer: Transferable[] = []): Promise<Answer> {
  return new Promise((resolve) => {
    self.onmessage = ({ data }) => resolve(data);
    self.postMessage(message, { transfer });
  });
}

self.onmessage = ({ data: { sheet, languages } }: MessageEvent<SheetRequest>) => {
  const engine: OcrWorker = {
    languages,
    recognize: (image, shows) => ask({ recognize: [image, shows] }, [image.buffer]),
  };
  readSheet(engine, sheet, (...draw) => ask({ draw })).then(
    (reading) => self.postMessage({ reading } satisfies SheetMessage),
    reportError,
  );
};
