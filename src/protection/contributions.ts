/** What the program gains by protecting, redacting and sharing. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const protection: Contributions = {
  converters: { certificates: async () => (await import('./encryption/certificate-tools.ts')).certificateTools },
};
