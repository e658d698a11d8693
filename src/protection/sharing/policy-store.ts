/** The policy in force: read once per run from where the program itself comes from, else the default. */

import { createStore } from '../../ui/create-store.ts';
import { DEFAULT_POLICY, PolicyError, type SharingPolicy, validatePolicy } from './sharing-policy.ts';

interface PolicyState {
  policy: SharingPolicy;
  /** Why the organisation's file isn't in force. */
  error: string | null;
  loaded: boolean;
  /** Never fails. */
  load(): Promise<void>;
}

async function readPolicy(): Promise<Partial<PolicyState>> {
  try {
    const answer = await fetch('/richtlinien.json', { cache: 'no-store' });
    // Many servers, and the desktop host, answer with the program's page where they have no file.
    if (!answer.ok || answer.headers.get('content-type')?.includes('text/html')) return {};
    return { policy: validatePolicy(await answer.json()) };
  } catch (error) {
    return {
      error: error instanceof PolicyError ? error.message : 'Die Datei richtlinien.json ist kein gültiges JSON.',
    };
  }
}

export const policyStore = createStore<PolicyState>((set) => {
  let loading: Promise<void> | undefined;
  return {
    policy: DEFAULT_POLICY,
    error: null,
    loaded: false,
    load: () => {
      loading ??= readPolicy().then((read) => set({ ...read, loaded: true }));
      return loading;
    },
  };
});
