/** Knows the running test, so that a missing judge can skip it. */

import { beforeEach, type TestContext } from 'vitest';

let running: TestContext;

beforeEach((context) => {
  running = context;
});

export function skipRunningTest(reason: string): never {
  return running.skip(reason);
}
