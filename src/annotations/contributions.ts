/** What the program gains by comments, links, bookmarks and their kin. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Each entry is a function around a dynamic `import()`, so a module is loaded when its entry is
 * first called and not when this object is read. The one static import is a type and leaves
 * nothing behind at run time. A static import of one of these modules here would load it along
 * with this table.
 */
export const annotations: Contributions = {
  panels: {
    // Panels resolve to the component itself, picked from the module by its export name, so
    // renaming the export means changing it here too.
    comment: async () => (await import('./comments/tools/comment-tools-panel.tsx')).CommentToolsPanel,
    measure: async () => (await import('./measuring/measure-panel.tsx')).MeasurePanel,
  },
  sidebarPanels: {
    comments: async () => (await import('./comments/list/comments-panel.tsx')).CommentsPanel,
    outline: async () => (await import('./bookmarks/bookmarks-panel.tsx')).BookmarksPanel,
    attachments: async () => (await import('./attachments/attachments-panel.tsx')).AttachmentsPanel,
    elements: async () => (await import('./elements/elements-panel.tsx')).ElementsPanel,
    layers: async () => (await import('./layers/layers-panel.tsx')).LayersPanel,
  },
  editSections: { links: async () => (await import('./links/links-section.tsx')).LinksSection },
  everyViewParts: [async () => (await import('./attachments/page-attachments.ts')).PageAttachments],
  draftEditors: {
    // Unlike the panels, these resolve to the whole module. Several keys may name the same one:
    // `links` and `changedLink` both load the link commands, and share one instance with its
    // state.
    bookmarks: () => import('./bookmarks/bookmark-commands.ts'),
    bookmarkTitle: () => import('./bookmarks/title-draft.ts'),
    changedLink: () => import('./links/link-commands.ts'),
    comments: () => import('./comments/list/comment-drafts.ts'),
    corners: () => import('./measuring/measure-commands.ts'),
    deletedComment: () => import('./comments/comment-commands.ts'),
    links: () => import('./links/link-commands.ts'),
    markedText: () => import('./comments/tools/marked-text.ts'),
    measurement: () => import('./measuring/measure-commands.ts'),
    note: () => import('./comments/tools/note-draft.ts'),
    placedComment: () => import('./comments/tools/comment-placement.ts'),
    suggestion: () => import('./review/suggestion-draft.ts'),
  },
  converters: {
    // Converters resolve to a single function, and the key need not resemble its name.
    bareComments: async () => (await import('./appearances/print-bare.ts')).drawForPrinting,
    printedLayers: async () => (await import('./layers/printed-layers.ts')).withoutHiddenLayers,
    textBoxes: async () => (await import('./comments/tools/complete-text-boxes.ts')).completeTextBoxes,
    deletedDrawings: async () => (await import('./comments/tools/delete-answers.ts')).deleteAnswers,
    deletedComments: async () => (await import('./builders/settled-comments.ts')).keepRecalled,
  },
};
