/** Connects tests that run in Chromium with the judges, through the test server. */

import { commands } from 'vitest/browser';
import { connectJudges, type JudgeAnswer, type JudgeRequest } from './judge.ts';
import { skipRunningTest } from './skip-test.ts';

declare module 'vitest/browser' {
  interface BrowserCommands {
    askJudge(request: JudgeRequest): Promise<JudgeAnswer>;
  }
}

connectJudges({
  missing: import.meta.env.PARVELA_MISSING_JUDGES.split(' '),
  ask: (request) => commands.askJudge(request),
  skip: skipRunningTest,
});
