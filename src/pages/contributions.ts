/** What the program gains by the work on whole pages. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Maps keys to functions that import a module when they are called: views, panels and dialogs
 * resolve to one component, draft editors to the whole module.
 */
export const pages: Contributions = {
  mainViews: {
    organize: async () => (await import('./organiser/page-organizer.tsx')).PageOrganizer,
    compare: async () => (await import('./compare/compare-view.tsx')).CompareView,
  },
  panels: { optimize: async () => (await import('./compress/compress-panel.tsx')).CompressPanel },
  draftEditors: {
    // Both keys are the names given to `lastingEdit` in that module.
    contentCrop: () => import('./format/crop-commands.ts'),
    crop: () => import('./format/crop-commands.ts'),
    pages: () => import('./organiser/page-steps.ts'),
  },
  dialogs: {
    merge: async () => (await import('./merge/merge-dialog.tsx')).MergeDialog,
    scan: async () => (await import('./scan/scan-dialog.tsx')).ScanDialog,
  },
};
