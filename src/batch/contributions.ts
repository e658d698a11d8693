/** What the program gains by actions on many files. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const batch: Contributions = {
  dialogs: { actions: async () => (await import('./dialog/actions-dialog.tsx')).ActionsDialog },
  headerParts: [async () => (await import('./watch/watch-badge.tsx')).WatchBadge],
};
