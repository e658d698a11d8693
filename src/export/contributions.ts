/** What the program gains by exporting. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Each entry imports its module only when it is called, so the code behind it is not loaded along
 * with this list.
 */
export const exporting: Contributions = {
  panels: { export: async () => (await import('./panel/export-panel.tsx')).ExportPanel },
  converters: {
    shownTexts: async () => (await import('./text-copy/shown-texts.ts')).shownTexts,
    coveredTexts: async () => (await import('./text-copy/covered-note.ts')).noteCoveredTexts,
  },
};
