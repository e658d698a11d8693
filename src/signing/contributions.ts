/** What the program gains by signing. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const signing: Contributions = {
  panels: { sign: async () => (await import('./sign-panel.tsx')).SignPanel },
  everyViewParts: [async () => (await import('./live-signature-places.ts')).LiveSignaturePlaces],
  draftEditors: {
    filling: () => import('./fill-commands.ts'),
    signature: () => import('./handwritten/signature-draft.ts'),
  },
};
