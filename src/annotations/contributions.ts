/** What the program gains by comments, links, bookmarks and their kin. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const annotations: Contributions = {
  panels: { comment: async () => (await import('./comments/tools/comment-tools-panel.tsx')).CommentToolsPanel },
  sidebarPanels: { comments: async () => (await import('./comments/list/comments-panel.tsx')).CommentsPanel },
  converters: { textBoxes: async () => (await import('./comments/tools/complete-text-boxes.ts')).completeTextBoxes },
};
