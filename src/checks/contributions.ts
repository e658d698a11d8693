/** What the program gains by the checks against standards. */

import type { Contributions } from '../workspace/tools/contributions.ts';

/**
 * Each entry is a function around a dynamic import, so registering the checks loads none of their
 * modules. A static import here would pull them all in at the start.
 */
export const checks: Contributions = {
  converters: {
    // Both converters come from one module, which is loaded once however often they are called.
    standards: async () => (await import('./true-claims.ts')).saveWithTrueClaims,
    appendedStandards: async () => (await import('./true-claims.ts')).appendTrueClaims,
  },
  draftEditors: { altTexts: () => import('./accessibility/alt-text-drafts.ts') },
  panels: { a11y: async () => (await import('./accessibility/accessibility-panel.tsx')).AccessibilityPanel },
  propertySections: {
    pdfa: async () => (await import('./pdfa/pdfa-check-section.tsx')).PdfaCheckSection,
    prepress: async () => (await import('./print/prepress-section.tsx')).PrepressSection,
    evidence: async () => (await import('./evidence/evidence-section.tsx')).ConformanceEvidenceSection,
  },
};
