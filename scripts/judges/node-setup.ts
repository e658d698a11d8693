/** Connects tests that run in Node, and the walks, with the judges. */

import { connectJudges } from './judge.ts';
import { answerJudgeRequest, missingJudges } from './programs.mjs';
import { skipRunningTest } from './skip-test.ts';

connectJudges({ missing: missingJudges(), ask: answerJudgeRequest, skip: skipRunningTest });
