/** Compares away from the window: two quite different texts take hundreds of millions of steps. */

import type { CompareOptions } from './compare-words.ts';
import { compareTexts, findFormatChanges, type StyledText } from './text-changes.ts';

export interface CompareRequest {
  /** Brings both versions in portions, and null at their end. */
  port: MessagePort;
  /** For comparing words, whose pieces are page texts. Without it formats are compared, by styled texts. */
  options?: CompareOptions;
}

export interface Portion {
  /** 0 for the old one, 1 for the new one. */
  version: number;
  pieces: readonly (string | StyledText)[];
}

self.onmessage = ({ data: { port, options } }: MessageEvent<CompareRequest>) => {
  const versions: [before: Portion['pieces'][number][], after: Portion['pieces'][number][]] = [[], []];
  port.onmessage = ({ data: portion }: MessageEvent<Portion | null>) => {
    if (portion) versions[portion.version].push(...portion.pieces);
    else if (options) self.postMessage(compareTexts(...(versions as [string[], string[]]), options));
    else self.postMessage(findFormatChanges(...(versions as [StyledText[], StyledText[]])));
  };
};
