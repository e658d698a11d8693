/** What the program gains by making and filling forms. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const forms: Contributions = {
  dialogs: { responses: async () => (await import('./responses/responses-dialog.tsx')).ResponsesDialog },
};
