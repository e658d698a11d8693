/** The policy in force: read once per run from where the program itself comes from, else the default. */

import { readStoredJson, writeStoredJson } from '../../formats/stored-json.ts';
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

/** The file as it was last fetched, so that the organisation's rules also hold without a net. */
const LAST_FILE = 'parvela.policy';

/** Undefined when the server can't be reached. Where it has no file, an empty one stands for it. */
async function fetchPolicyFile(): Promise<unknown> {
  const answer = await fetch('/richtlinien.json', { cache: 'no-store' }).catch(() => undefined);
  if (!answer) return undefined;
  // A server in trouble says nothing about the file, and must not wipe out the one that is known.
  if (answer.status >= 500) return readStoredJson(LAST_FILE) ?? {};
  // Many servers, and the desktop host, answer with the program's page where they have no file.
  const file = !answer.ok || answer.headers.get('content-type')?.includes('text/html') ? {} : await answer.json();
  writeStoredJson(LAST_FILE, file);
  return file;
}

async function readPolicy(): Promise<Partial<PolicyState>> {
  try {
    const fetched = await fetchPolicyFile();
    const file = fetched === undefined ? readStoredJson(LAST_FILE) : fetched;
    return file === undefined
      ? { error: 'Ohne Verbindung ist sie nicht erreichbar.' }
      : { policy: validatePolicy(file) };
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
