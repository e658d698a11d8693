/*
 * Plays three starts of the program against one shared storage, with a server that first delivers
 * a policy, then fails, then has none.
 */
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

test('the last fetched policy outlasts a failing server, but not its own removal', async () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: stored.set.bind(stored),
  });
  const standardAfter = async (answer: Response) => {
    // The store loads once per module, so each start needs a fresh import.
    vi.resetModules();
    vi.stubGlobal('fetch', async () => answer);
    const { policyStore } = await import('./policy-store.ts');
    await policyStore.getState().load();
    return policyStore.getState().policy.standard;
  };
  expect(await standardAfter(Response.json({ standard: 'streng' }))).toBe('streng');
  expect(await standardAfter(new Response(null, { status: 503 }))).toBe('streng');
  // A 404 stores an empty file over 'streng', which leaves the default.
  expect(await standardAfter(new Response(null, { status: 404 }))).toBe('intern');
});
