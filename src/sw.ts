/**
 * The service worker: after the first visit the program starts and works without a net. It answers only for the
 * program's own files; everything else goes to the server as if it weren't there. A new version waits until the page
 * says so; windows that go on with an older one get the files of theirs.
 */

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void;
}

interface WorkerScope {
  addEventListener(type: 'install' | 'activate', listener: (event: WorkerEvent) => void): void;
  addEventListener(type: 'message', listener: (event: MessageEvent) => void): void;
  addEventListener(
    type: 'fetch',
    listener: (
      event: WorkerEvent & { request: Request; clientId: string; respondWith(answer: Promise<Response>): void },
    ) => void,
  ): void;
  skipWaiting(): Promise<void>;
  clients: { claim(): Promise<void>; matchAll(options: object): Promise<readonly { id: string }[]> };
  location: Location;
}

/** Path and revision of each file, put in by the build. */
declare const OFFLINE_FILES: {
  version: string;
  /** Kept from the start. */
  installed: Record<string, string>;
  /** Large ones, kept once they were used. */
  used: Record<string, string>;
};

const worker = self as unknown as WorkerScope;
const { version, installed, used } = OFFLINE_FILES;

const PREFIX = 'parvela-';
const CACHE = PREFIX + version;
const START_PAGE = '/index.html';
const PARALLEL = 6;

/** A file that changes gets a new key, so unchanged ones are taken over from the version before. */
const keyOf = (path: string, revision: string) => `${path}?${revision}`;

/** Every server knows their types. */
const KNOWN_TYPE = /\.(m?js|css|wasm|gz)$/;

/** While a new version is being put up, many servers answer with the start page for what isn't there yet. */
const isFile = (path: string, { ok, headers }: Response) =>
  ok && !(KNOWN_TYPE.test(path) && headers.get('Content-Type')?.startsWith('text/html'));

async function keep(cache: Cache, path: string, revision: string) {
  const key = keyOf(path, revision);
  const known = await caches.match(key);
  const response = known ?? (await fetch(path, { cache: 'no-cache' }));
  if (!isFile(path, response)) throw new Error(`${path}: ${response.status}`);
  await cache.put(key, response);
}

async function install() {
  const cache = await caches.open(CACHE);
  const waiting = Object.entries(installed);
  const fetchNext = async () => {
    for (let next = waiting.pop(); next; next = waiting.pop()) await keep(cache, ...next);
  };
  await Promise.all(Array.from({ length: PARALLEL }, fetchNext));
}

/** Holds, under the id of each window or worker that was open when a newer version took over, the cache of its own. */
const OLD_WINDOWS = 'windows-of-parvela';

let oldWindows: Promise<Map<string, string>> | undefined;

async function readOldWindows(): Promise<Map<string, string>> {
  const notes = await caches.open(OLD_WINDOWS);
  const read = async ({ url }: Request) => {
    const owner = await notes.match(url);
    return [new URL(url).pathname.slice(1), (await owner?.text()) ?? ''] as const;
  };
  return new Map(await Promise.all((await notes.keys()).map(read)));
}

/** Whoever is open now runs the version before this one, or the older one that was noted for it. */
async function noteOldWindows(before: string): Promise<Map<string, string>> {
  const noted = await readOldWindows();
  const open = await worker.clients.matchAll({ type: 'all', includeUncontrolled: true });
  const current = new Map(open.map(({ id }) => [id, noted.get(id) ?? before]));
  await caches.delete(OLD_WINDOWS);
  const notes = await caches.open(OLD_WINDOWS);
  await Promise.all([...current].map(([id, owner]) => notes.put(`/${id}`, new Response(owner))));
  return current;
}

/** Keeps this version, the one before it, and those that windows still run: they may load parts they haven't needed so far. */
async function dropOldVersions() {
  const names = (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== CACHE);
  const before = names.at(-1);
  if (!before) return;
  oldWindows = noteOldWindows(before);
  const needed = new Set([before, ...(await oldWindows).values()]);
  await Promise.all(names.filter((name) => !needed.has(name)).map((name) => caches.delete(name)));
}

/** Files such as the engine's data have the same name in every version, but fit only their own. */
async function answerOldWindow(clientId: string, path: string): Promise<Response | undefined> {
  oldWindows ??= readOldWindows();
  const owner = (await oldWindows).get(clientId);
  return owner && (await caches.has(owner))
    ? (await caches.open(owner)).match(path, { ignoreSearch: true })
    : undefined;
}

async function answer(request: Request, path: string, clientId: string): Promise<Response> {
  const old = request.mode !== 'navigate' && (await answerOldWindow(clientId, path));
  if (old) return old;
  const revision = installed[path] ?? used[path];
  const key = keyOf(path, revision);
  const known = await caches.match(key);
  if (known) return known;
  const response = await fetch(request);
  if (path in used && isFile(path, response)) {
    const copy = response.clone();
    void caches.open(CACHE).then((cache) => cache.put(key, copy));
  }
  return response;
}

/** Parts of the version before are no longer listed, but what has such a name never changes. */
async function answerFromAnyVersion(request: Request, path: string): Promise<Response> {
  return (await caches.match(path, { ignoreSearch: true })) ?? fetch(request);
}

worker.addEventListener('install', (event) => event.waitUntil(install()));

worker.addEventListener('activate', (event) => event.waitUntil(dropOldVersions().then(() => worker.clients.claim())));

worker.addEventListener('message', ({ data }) => {
  if (data === 'skipWaiting') void worker.skipWaiting();
});

worker.addEventListener('fetch', (event) => {
  const { request, clientId } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== worker.location.origin || request.headers.has('range')) return;
  const path = pathname === '/' ? START_PAGE : pathname;
  if (path in installed || path in used) event.respondWith(answer(request, path, clientId));
  else if (/^\/(assets|engine)\//.test(path)) event.respondWith(answerFromAnyVersion(request, path));
});
