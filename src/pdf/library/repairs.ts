/**
 * Mends what the PDF library loses or does slowly. Importing this file is enough; every module that loads or saves
 * documents does. Each repair says what goes wrong without it.
 */

import './change-notes.ts';
import './cross-ref-repair.ts';
import './decryption-repairs.ts';
import './own-resources.ts';
import './reading-repairs.ts';
import './speed-repairs.ts';
import './writing-repairs.ts';
