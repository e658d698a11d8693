/** What the program gains by checking signatures. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const validation: Contributions = {
  statusBars: [async () => (await import('./panel/signature-bar-slot.tsx')).SignatureBarSlot],
  everyViewParts: [async () => (await import('./locked-fields/live-locked-fields.ts')).LiveLockedFields],
  sidebarPanels: { signatures: async () => (await import('./panel/signatures-panel.tsx')).SignaturesPanel },
  settingsSections: { trustList: async () => (await import('./trust/trust-list-section.tsx')).TrustListSection },
};
