/** What the program gains by exporting. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const exporting: Contributions = {};
