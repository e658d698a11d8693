/** What the program gains by the work on whole pages. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const pages: Contributions = {};
