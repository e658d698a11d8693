/** Whose certificate the person has opened. It stays until the program ends, and is never stored anywhere. */

import type { FileIdentity } from '../crypto/signing-identity.ts';
import { createStore } from '../ui/create-store.ts';

interface SigningIdentityState {
  identity: FileIdentity | null;
  /** The certificate file's name. */
  fileName: string;
  remember(identity: FileIdentity, fileName: string): void;
  forget(): void;
}

export const signingIdentityStore = createStore<SigningIdentityState>((set) => ({
  identity: null,
  fileName: '',
  remember: (identity, fileName) => set({ identity, fileName }),
  forget: () => set({ identity: null, fileName: '' }),
}));
