/** Keeps values on the device under text keys: byte arrays, plain records and the platform's own file handles. */

const STORE = 'values';

/** Before the id of a document with unsaved changes. */
export const SESSION_PREFIX = 'session:';
/** Before the id of a large one: its file, on which the record builds. */
export const WHOLE_PREFIX = 'whole:';

/** Everything that holds the unsaved changes of a document; it goes together. */
export const recoveryKeys = (id: string) => [SESSION_PREFIX + id, WHOLE_PREFIX + id];

/** Kept open, so that a page that is going away can still start a write without waiting. */
let database: IDBDatabase | undefined;
let opening: Promise<IDBDatabase> | undefined;

const lossListeners = new Set<() => void>();

/** The browser has closed the store, mostly because the person deleted the site's data: nothing counts as kept any more. */
export function onStoreLoss(listener: () => void): void {
  lossListeners.add(listener);
}

function openDatabase(): Promise<IDBDatabase> {
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('parvela', 1);
    request.onupgradeneeded = () => request.result.createObjectStore(STORE);
    request.onerror = () => reject(request.error);
    request.onsuccess = () => {
      const opened = request.result;
      const forget = () => {
        database = undefined;
        opening = undefined;
        for (const listener of lossListeners) listener();
      };
      // The browser closes it when the person deletes the site's data, and asks for it when a newer program starts.
      opened.onclose = forget;
      opened.onversionchange = () => {
        opened.close();
        forget();
      };
      database = opened;
      resolve(opened);
    };
  });
  opening.catch(() => {
    opening = undefined;
  });
  return opening;
}

/** Runs one transaction and ends with it, so that a full disk is a failure and not a silent loss. */
async function transact<Result>(
  mode: IDBTransactionMode,
  work: (values: IDBObjectStore, done: (result: Result) => void) => void,
): Promise<Result> {
  const transaction = (database ?? (await openDatabase())).transaction(STORE, mode);
  return new Promise<Result>((resolve, reject) => {
    let result: Result;
    transaction.oncomplete = () => resolve(result);
    transaction.onabort = () => reject(transaction.error ?? new Error('Der Speicher des Geräts antwortet nicht.'));
    try {
      work(transaction.objectStore(STORE), (value) => {
        result = value;
      });
    } catch (error) {
      // What was asked for before would otherwise be written alone.
      transaction.abort();
      reject(error);
    }
  });
}

/** Nothing for a key that holds nothing. */
export function storeGet<Value>(key: string): Promise<Value | undefined> {
  return transact('readonly', (values, done) => {
    const request = values.get(key);
    request.onsuccess = () => done(request.result);
  });
}

/** All keys that begin with the prefix, in their order. */
export function storeKeys(prefix: string): Promise<string[]> {
  return transact('readonly', (values, done) => {
    const request = values.getAllKeys(IDBKeyRange.bound(prefix, `${prefix}\uffff`));
    request.onsuccess = () => done(request.result as string[]);
  });
}

interface StoreWrites {
  put?: Record<string, unknown>;
  delete?: readonly string[];
}

/** All of it, or none. */
export function storeWrite(writes: StoreWrites): Promise<void> {
  return transact('readwrite', (values) => {
    for (const [key, value] of Object.entries(writes.put ?? {})) values.put(value, key);
    for (const key of writes.delete ?? []) values.delete(key);
    // Without waiting for the requests, so that they still arrive when the page is going away.
    values.transaction.commit();
  });
}

export const storePut = (key: string, value: unknown) => storeWrite({ put: { [key]: value } });

export const storeDelete = (key: string) => storeWrite({ delete: [key] });

/** What is written and deleted besides goes together with the value, or not at all. */
export interface StoreChange<Value> extends StoreWrites {
  /** `undefined` deletes the key. */
  value: Value | undefined;
}

/** Changes a value that other windows change too: read and write happen in one step, and a failed read writes nothing. */
export function storeUpdate<Value>(
  key: string,
  change: (current: Value | undefined) => StoreChange<Value>,
): Promise<Value | undefined> {
  return transact<Value | undefined>('readwrite', (values, done) => {
    const request = values.get(key);
    request.onsuccess = () => {
      try {
        const next = change(request.result);
        if (next.value === undefined) values.delete(key);
        else values.put(next.value, key);
        for (const [name, value] of Object.entries(next.put ?? {})) values.put(value, name);
        for (const name of next.delete ?? []) values.delete(name);
        done(next.value);
      } catch (error) {
        console.error(error);
        values.transaction.abort();
      }
    };
  });
}

let takesBlobs: boolean | undefined;

/** Without waiting: false only once it is known. */
export const mayTakeBlobs = () => takesBlobs !== false;

/** Private windows of some browsers store no Blobs: large files then go in as arrays. */
export async function storeTakesBlobs(): Promise<boolean> {
  const key = 'blob?';
  // Not by `storeWrite`: after an explicit commit such a browser reports success, and has stored nothing.
  takesBlobs ??= await storeUpdate(key, () => ({
    value: undefined,
    put: { [key]: new Blob(['.']) },
    delete: [key],
  })).then(
    () => true,
    () => false,
  );
  return takesBlobs;
}
