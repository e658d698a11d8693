/** The schemas that come with the program, loaded when first needed and then kept. */

interface SchemaFile {
  /** Within the set's folder. */
  fileName: string;
  contents: Uint8Array;
}

interface SchemaIndexEntry {
  main: string;
  files: string[];
}

interface SchemaSet {
  main: string;
  files: SchemaFile[];
}

const FOLDER = '/schemas/';

const sets = new Map<string, Promise<SchemaSet>>();

async function fetchSchemaFile(path: string): Promise<Uint8Array> {
  const response = await fetch(FOLDER + path);
  // Servers of single-page programs answer with the start page for what they don't have.
  if (!response.ok || response.headers.get('Content-Type')?.startsWith('text/html')) {
    throw new Error(`Das Schema ${path} ließ sich nicht laden.`);
  }
  return new Uint8Array(await response.arrayBuffer());
}

async function readSet(key: string): Promise<SchemaSet> {
  const index: Record<string, SchemaIndexEntry> = JSON.parse(
    new TextDecoder().decode(await fetchSchemaFile('schemas.json')),
  );
  if (!Object.hasOwn(index, key)) throw new Error(`Kein Schema „${key}“.`);
  const { main, files } = index[key];
  const readFile = async (fileName: string) => ({ fileName, contents: await fetchSchemaFile(`${key}/${fileName}`) });
  return { main, files: await Promise.all(files.map(readFile)) };
}

/** What failed is forgotten, so that one dropped request doesn't spoil every later check. */
export function loadSchemaSet(key: string): Promise<SchemaSet> {
  const known = sets.get(key);
  if (known) return known;
  const loading = readSet(key);
  sets.set(key, loading);
  loading.catch(() => sets.delete(key));
  return loading;
}
