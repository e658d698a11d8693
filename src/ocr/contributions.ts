/** What the program gains by text recognition. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const ocr: Contributions = {};
