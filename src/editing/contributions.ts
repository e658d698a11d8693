/** What the program gains by editing the pages themselves. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Nothing is loaded when this object is made. Each entry is a function that imports its module
 * once it is called and, for a component, picks the one export out of it.
 */
export const editing: Contributions = {
  panels: { edit: async () => (await import('./edit-panel.tsx')).EditPanel },
  mainViewParts: [
    async () => (await import('./text-editors/text-editors.tsx')).TextEditors,
    async () => (await import('./direct/direct-edit-controller.tsx')).DirectEditController,
    async () => (await import('./text-edit-overlay.tsx')).TextEditOverlay,
    async () => (await import('./images/image-edit-overlay.tsx')).ImageEditOverlay,
    async () => (await import('./placement/slot-overlay.tsx')).SlotOverlay,
  ],
  draftEditors: {
    // Unlike the components, these hand over the whole module, so its exports together have to fit
    // what the type asks of a draft editor; renaming one there breaks the fit.
    checkMark: () => import('./own-text/check-mark.ts'),
    header: () => import('./marks/header-draft.ts'),
    image: () => import('./images/image-writing.ts'),
    insertedImage: () => import('./images/insert-image.ts'),
    letterhead: () => import('./letterhead/write-letterhead.ts'),
    pageMarks: () => import('./marks/write-page-marks.ts'),
  },
  toolbarParts: { slots: async () => (await import('./placement/slots-toggle.tsx')).SlotsToggle },
};
