/** Compares away from the window: two quite different texts take hundreds of millions of steps. */

import type { CompareOptions } from './compare-words.ts';
import { compareTexts, findFormatChanges, type StyledText } from './text-changes.ts';

export type CompareRequest =
  | { texts: [before: string[], after: string[]]; options: CompareOptions }
  | { styled: [before: StyledText[], after: StyledText[]] };

self.onmessage = ({ data }: MessageEvent<CompareRequest>) => {
  self.postMessage('texts' in data ? compareTexts(...data.texts, data.options) : findFormatChanges(...data.styled));
};
