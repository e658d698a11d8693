/** What the program gains by the checks against standards. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const checks: Contributions = {
  propertySections: {
    pdfa: async () => (await import('./pdfa/pdfa-check-section.tsx')).PdfaCheckSection,
    prepress: async () => (await import('./print/prepress-section.tsx')).PrepressSection,
  },
};
