/** Who signs: one certificate file or one remote key. It stays until the program ends, and is never stored anywhere. */

import type { FileIdentity } from '../crypto/signing-identity.ts';
import { createStore } from '../ui/create-store.ts';
import type { RemoteKey } from './remote/remote-signer.ts';

interface SigningIdentityState {
  identity: FileIdentity | null;
  /** The certificate file's name. */
  fileName: string;
  remote: RemoteKey | null;
  remember(identity: FileIdentity, fileName: string): void;
  rememberRemote(remote: RemoteKey): void;
  forget(): void;
}

const NOBODY = { identity: null, fileName: '', remote: null };

export const signingIdentityStore = createStore<SigningIdentityState>((set) => ({
  ...NOBODY,
  remember: (identity, fileName) => set({ ...NOBODY, identity, fileName }),
  rememberRemote: (remote) => set({ ...NOBODY, remote }),
  forget: () => set(NOBODY),
}));
