/** What the program gains by making and filling forms. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Each entry is a function around a dynamic import, so reading this object loads none of the
 * modules behind it. A module is loaded when its function is first called, and later calls get the
 * same instance. A static import here would load it together with this list.
 */
export const forms: Contributions = {
  panels: { forms: async () => (await import('./panel/forms-panel.tsx')).FormsPanel },
  everyViewParts: [
    async () => (await import('./rules/live-rules.ts')).LiveRules,
    async () => (await import('./fields/live-tab-order.ts')).LiveTabOrder,
    async () => (await import('./fields/live-letter-cells.ts')).LiveLetterCells,
    async () => (await import('./fields/live-own-entries.ts')).LiveOwnEntries,
    async () => (await import('./xfa/xfa-view-part.ts')).XfaViewPart,
  ],
  draftEditors: {
    // Unlike the other groups, these resolve to the whole module, not to one export of it.
    fieldSettings: () => import('./field-settings.ts'),
    formData: () => import('./exchange/form-data-commands.ts'),
    formStep: () => import('./form-steps.ts'),
    newField: () => import('./fields/dialogs/new-field-draft.ts'),
    newFields: () => import('./fields/write-new-fields.ts'),
  },
  converters: {
    // Awaiting this gives the function itself; nothing is converted until the caller runs it.
    typedFields: async () => (await import('./fields/typed-appearances.ts')).withTypedAppearances,
    wholeEntries: async () => (await import('./fields/whole-entries.ts')).withWholeEntries,
    cutFields: async () => (await import('./fields/cut-texts.ts')).reportCutOnPaper,
  },
  dialogs: { responses: async () => (await import('./responses/responses-dialog.tsx')).ResponsesDialog },
};
