/** What the program gains by protecting, redacting and sharing. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const protection: Contributions = {
  panels: {
    protect: async () => (await import('./encryption/panel/protect-panel.tsx')).ProtectPanel,
    redact: async () => (await import('./redaction/panel/redact-panel.tsx')).RedactPanel,
  },
  draftEditors: { redactionMarks: () => import('./redaction/panel/mark-commands.ts') },
  toolbarParts: { share: async () => (await import('./sharing/share-dialog.tsx')).ShareDialog },
  propertySections: {
    protectionLevel: async () => (await import('./sharing/protection-level-section.tsx')).ProtectionLevelSection,
  },
  settingsSections: { sharingPolicy: async () => (await import('./sharing/policy-section.tsx')).SharingPolicySection },
  converters: { certificates: async () => (await import('./encryption/certificate-tools.ts')).certificateTools },
};
