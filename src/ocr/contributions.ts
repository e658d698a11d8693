/** What the program gains by text recognition. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const ocr: Contributions = {
  panels: { ocr: async () => (await import('./ocr-panel.tsx')).OcrPanel },
};
