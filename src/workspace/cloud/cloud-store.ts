/** The server the person is connected to, and the folder shown last. Kept on the device when they want it. */

import { createStore } from '../../ui/create-store.ts';
import { storeDelete, storeGet, storePut, storeUpdate } from '../documents/device-store.ts';
import { type ServerFile, WriteError } from '../files/file-handle.ts';
import { openSecret, sealSecret } from './secret-box.ts';
import { type CloudConnection, davRoot } from './webdav-client.ts';

const KEY = 'cloud';

interface StoredConnection {
  /** The password is sealed. */
  connection: CloudConnection;
  folder: string;
}

interface CloudState {
  connection: CloudConnection | null;
  folder: string;
  /** False until the device's store was read. */
  loaded: boolean;
  /** Reads the device's store the first time; later calls do nothing. */
  load(): Promise<void>;
  connect(connection: CloudConnection, remember: boolean): Promise<void>;
  setFolder(folder: string): Promise<void>;
  forget(): Promise<void>;
}

async function readStored(): Promise<StoredConnection | null> {
  const stored = await storeGet<StoredConnection>(KEY);
  const password = stored && (await openSecret(stored.connection.password));
  return stored && password != null ? { ...stored, connection: { ...stored.connection, password } } : null;
}

/** The login for a person's file. Fails when they aren't connected to its server, or have signed out there since. */
export function loginFor({ name, url, user }: Pick<ServerFile, 'name' | 'url' | 'user'>): CloudConnection {
  const { connection } = cloudStore.getState();
  const root = davRoot({ url, user });
  if (connection?.user === user && davRoot(connection) === root) return connection;
  throw new WriteError(`${name} liegt auf ${new URL(root).host}, und Parvela ist dort nicht mehr angemeldet.`);
}

export const cloudStore = createStore<CloudState>((set, get) => {
  let loading: Promise<void> | undefined;
  let storing = Promise.resolve();
  /** In the order of the person's doing: a password being sealed must not come back after signing out. */
  const store = (work: () => Promise<unknown>): Promise<void> => {
    storing = storing.then(work).then(
      () => {},
      (error) => console.error(error),
    );
    return storing;
  };

  const load = async () => {
    const stored = await readStored().catch(() => null);
    set(({ connection }) => ({
      loaded: true,
      ...(stored && !connection && { connection: stored.connection, folder: stored.folder || '/' }),
    }));
  };

  return {
    connection: null,
    folder: '/',
    loaded: false,
    load: () => {
      loading ??= load();
      return loading;
    },
    connect: async (connection, remember) => {
      await store(async () => {
        const password = remember ? await sealSecret(connection.password) : null;
        if (password === null) await storeDelete(KEY);
        else await storePut(KEY, { connection: { ...connection, password }, folder: '/' } satisfies StoredConnection);
      });
      set({ connection, folder: '/' });
    },
    setFolder: (folder) => {
      set({ folder });
      const { connection } = get();
      const isStored = (stored?: StoredConnection) =>
        stored?.connection.url === connection?.url && stored?.connection.user === connection?.user;
      // Only what was to be remembered is there; another window may have connected elsewhere.
      return store(() =>
        storeUpdate<StoredConnection>(KEY, (stored) => ({
          value: stored && isStored(stored) ? { ...stored, folder } : stored,
        })),
      );
    },
    forget: () => {
      set({ connection: null, folder: '/' });
      return store(() => storeDelete(KEY));
    },
  };
});
