/** Small records in local storage, which may be switched off or full, or hold what another version wrote. */

/** Undefined when nothing readable is stored. The caller checks the shape. */
export function readStoredJson(key: string): unknown {
  try {
    const stored = localStorage.getItem(key);
    return stored === null ? undefined : JSON.parse(stored);
  } catch {
    return undefined;
  }
}

/** False when it couldn't be stored. `undefined` removes the key. */
export function writeStoredJson(key: string, value: unknown): boolean {
  try {
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, JSON.stringify(value));
    return true;
  } catch {
    return false;
  }
}

/**
 * Calls `follow` whenever another window has changed the record, so that this one doesn't write its older state back.
 * The result ends that.
 */
export function onStoredElsewhere(key: string, follow: () => void): () => void {
  const listen = (event: StorageEvent) => {
    // Without a key, everything was cleared.
    if (event.key === key || event.key === null) follow();
  };
  globalThis.addEventListener?.('storage', listen);
  return () => globalThis.removeEventListener('storage', listen);
}
