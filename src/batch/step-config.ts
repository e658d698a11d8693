/** One step of an action with its options, and what the stamping steps write unless told otherwise. */

import type { BatchContext } from './batch-context.ts';

export const PAGE_NUMBER_TEXT = 'Seite {seite} von {seiten}';
export const WATERMARK_TEXT = 'ENTWURF';

export type StepId =
  'ocr' | 'blankPages' | 'bookmarks' | 'links' | 'pageNumbers' | 'watermark' | 'sanitize' | 'compress' | 'pdfa';

export interface StepOptions {
  /** Of page numbers and watermarks. */
  text?: string;
  /** Of the compression. */
  level?: 'balanced' | 'small';
}

export interface StepConfig extends StepOptions {
  id: StepId;
}

/** Gives the same bytes when there was nothing to do. `note` takes what the person should know about the result. */
export type StepWork = (
  bytes: Uint8Array,
  options: StepOptions,
  context: BatchContext,
  fileName: string,
  note: (text: string) => void,
) => Promise<Uint8Array>;
