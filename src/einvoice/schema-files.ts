/** The schemas that come with the program, loaded when first needed and then kept. */

export interface SchemaFile {
  /** Within the set's folder. */
  fileName: string;
  contents: Uint8Array;
}

interface SchemaIndexEntry {
  main: string;
  files: string[];
}

export interface SchemaSet {
  main: string;
  files: SchemaFile[];
}

const FOLDER = '/schemas/';

const loading = new Map<string, Promise<unknown>>();

/** What failed is forgotten, so that one dropped request doesn't spoil every later check. */
function loadOnce<T>(key: string, load: () => Promise<T>): Promise<T> {
  const known = loading.get(key) as Promise<T> | undefined;
  if (known) return known;
  const started = load();
  loading.set(key, started);
  started.catch(() => loading.delete(key));
  return started;
}

async function fetchSchemaFile(path: string): Promise<Uint8Array> {
  const response = await fetch(FOLDER + path);
  // Servers of single-page programs answer with the start page for what they don't have.
  if (!response.ok || response.headers.get('Content-Type')?.startsWith('text/html')) {
    throw new Error(`Das Schema ${path} ließ sich nicht laden.`);
  }
  return new Uint8Array(await response.arrayBuffer());
}

async function loadIndex(): Promise<Record<string, SchemaIndexEntry>> {
  return JSON.parse(new TextDecoder().decode(await fetchSchemaFile('schemas.json')));
}

export function loadSchemaSet(key: string): Promise<SchemaSet> {
  return loadOnce(key, async () => {
    const index = await loadOnce('', loadIndex);
    if (!Object.hasOwn(index, key)) throw new Error(`Kein Schema „${key}“.`);
    const { main, files } = index[key];
    const readFile = async (fileName: string) => ({ fileName, contents: await fetchSchemaFile(`${key}/${fileName}`) });
    return { main, files: await Promise.all(files.map(readFile)) };
  });
}
