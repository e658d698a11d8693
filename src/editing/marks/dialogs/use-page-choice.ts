/** The pages typed into a dialog: what to preview, and what to change once it is confirmed. */

import { useState } from 'react';
import { parseOptionalPageRange } from '../../../pages/page-range.ts';

export interface PageChoice {
  text: string;
  setText: (text: string) => void;
  /** All pages when there is none; also for a text that can't be read. */
  pages: number[] | undefined;
  /** Why the text can't be read, once it was tried. */
  error: string | null;
  /** False when the text can't be read, which is then shown. */
  check: () => boolean;
}

export function usePageChoice(pageCount: number): PageChoice {
  const [text, setText] = useState('');
  const [error, setError] = useState<string | null>(null);
  let pages: number[] | undefined;
  let problem: string | null = null;
  try {
    pages = parseOptionalPageRange(text, pageCount);
  } catch (reason) {
    problem = (reason as Error).message;
  }
  return {
    text,
    setText: (typed) => {
      setText(typed);
      setError(null);
    },
    pages,
    error,
    check: () => {
      setError(problem);
      return problem === null;
    },
  };
}
