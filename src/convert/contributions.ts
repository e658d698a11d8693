/** What the program gains by converting other files to PDF. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const convert: Contributions = {
  converters: { office: async () => (await import('./convert-to-pdf.ts')).convertToPdf },
};
