/** Talks to a Nextcloud or any other WebDAV server. */

import { concatBytes, toBase64 } from '../../formats/bytes.ts';
import { blobInPieces } from '../../formats/large-blob.ts';
import { delay } from '../../pdf/pause.ts';
import { CloudConflictError, errorForStatus, SilentServerError, statusOf, unreachableError } from './cloud-error.ts';
import { confirmWrite, isSameVersion, strong } from './confirm-write.ts';
import { type DavAnswer, type DavRequest, fileLocks, makeLockOwner, SLOW_UPLOAD } from './webdav-lock.ts';
import { type CloudEntry, parseDavResponse } from './webdav-xml.ts';

export interface CloudConnection {
  /** As the person typed it. */
  url: string;
  user: string;
  /** An app password. */
  password: string;
}

export interface WebDavClient {
  account: Pick<CloudConnection, 'url' | 'user'>;
  addressOf(path: string): string;
  request: DavRequest;
  /** Folders first, each group by name. */
  list(folder?: string): Promise<CloudEntry[]>;
  read(path: string): Promise<{ bytes: Uint8Array; etag?: string }>;
  /**
   * Replaces the file only while it still is the version `etag`. Gives the new version's etag, or nothing when it is
   * uncertain which version the server has now.
   */
  write(path: string, bytes: Uint8Array, etag?: string): Promise<string | undefined>;
  /** Like `write`, but never replaces anything: fails with a `CloudConflictError` when the name is taken. */
  create(path: string, bytes: Uint8Array): Promise<string | undefined>;
  /** Nothing when the server has no versions. */
  etag(path: string): Promise<string | undefined>;
  /** The same client, with the same locks, after the person has signed in anew. */
  signedIn(connection: CloudConnection): WebDavClient;
  /** The same client, with the same locks, whose requests end when the signal does. */
  until(signal: AbortSignal): WebDavClient;
}

/** What the browser's address bar shows behind a Nextcloud's own address. */
const NEXTCLOUD_PAGE = /\/(?:index\.php|login|apps\/(?:files|dashboard))(?:[/?#].*)?$/i;

/** The address of the person's files, always ending in "/". */
export function davRoot({ url, user }: Pick<CloudConnection, 'url' | 'user'>): string {
  const address = url.trim().replace(/\/+$/, '');
  const isWebDav = /^[^/]*\/\/[^/]*\/([^?#]*\/)?(web)?dav(\/|$)/i.test(address);
  if (isWebDav) return `${address}/`;
  return `${address.replace(NEXTCLOUD_PAGE, '')}/remote.php/dav/files/${encodeURIComponent(user)}/`;
}

function encodeDavPath(path: string): string {
  return path.split('/').map(encodeURIComponent).join('/');
}

const propfind = (properties: string) =>
  `<?xml version="1.0"?><d:propfind xmlns:d="DAV:"><d:prop>${properties}</d:prop></d:propfind>`;
const ENTRY_PROPERTIES = propfind(
  '<d:displayname/><d:resourcetype/><d:getcontentlength/><d:getlastmodified/><d:getcontenttype/><d:getetag/>',
);
const ETAG_PROPERTY = propfind('<d:getetag/>');

const MISSING = 404;

const COLLATOR = new Intl.Collator('de');

const YOUNG_VERSION = 1100;

/** A page that takes a file has a version of its own, which says nothing about the file. */
const isPage = (method: string, answer: Response) =>
  method === 'PUT' && answer.status === 200 && !!answer.headers.get('content-type')?.startsWith('text/html');

/** Under a lock a write whose answer got lost can simply be sent again. */
const ATTEMPTS = 4;

/** Milliseconds without any sign of life. Some servers look through a file before they confirm it. */
const PATIENCE = 30_000;

/** Bytes per second. Whoever is slower than this isn't waited for, even while the server answers other questions. */
const CRAWLING_UPLOAD = 5000;

const UNLOCK_PATIENCE = 1500;

interface Exchange<Result> {
  /** Bytes to be sent. The browser doesn't tell how many of them are on their way. */
  size: number;
  /** Gets a signal that ends when `alive` wasn't called for too long. */
  work(signal: AbortSignal, alive: () => void): Promise<Result>;
  /** Whether the server answers something else meanwhile: then the line is only slow. */
  isAnswering(): Promise<boolean>;
  onSilence(): Error;
}

async function whileAlive<Result>({ size, work, isAnswering, onSilence }: Exchange<Result>): Promise<Result> {
  const silence = new AbortController();
  const sending = (size / SLOW_UPLOAD) * 1000;
  /** Milliseconds that a slower line may take beyond that. */
  let reserve = (size / CRAWLING_UPLOAD) * 1000 - sending;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasEnded = false;
  const wait = (time: number) => {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      reserve -= PATIENCE;
      const goesOn = reserve > 0 && (await isAnswering());
      if (hasEnded) return;
      if (goesOn) wait(PATIENCE);
      else silence.abort();
    }, time);
  };
  wait(PATIENCE + sending);
  try {
    return await work(silence.signal, () => wait(PATIENCE));
  } catch (error) {
    throw silence.signal.aborted ? onSilence() : error;
  } finally {
    hasEnded = true;
    clearTimeout(timer);
  }
}

async function readBody(answer: Response, onChunk: () => void): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  const reader = answer.body?.getReader();
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    onChunk();
    chunks.push(part.value);
  }
  return concatBytes(...chunks);
}

/** Plain bytes are copied while the window stands still, for seconds in a large file. */
async function bodyOf(bytes: Uint8Array): Promise<BodyInit> {
  try {
    const blob = await blobInPieces(bytes);
    // One for which the browser had no room looks like any other until it is read.
    await blob.slice(0, 1).arrayBuffer();
    return blob;
  } catch {
    return bytes as Uint8Array<ArrayBuffer>;
  }
}

export function cloudClient(
  connection: CloudConnection,
  send: typeof fetch = (...all) => fetch(...all),
  owner = makeLockOwner(),
): WebDavClient {
  const root = davRoot(connection);
  const { host, pathname } = new URL(root);
  const login = toBase64(new TextEncoder().encode(`${connection.user}:${connection.password}`));
  const addressOf = (path: string) => root + encodeDavPath(path.replace(/^\//, ''));

  const request: DavRequest = async (method, path, { headers, body } = {}) => {
    const exchange = async (signal: AbortSignal, alive: () => void) => {
      const answer = await send(addressOf(path), {
        method,
        headers: { authorization: `Basic ${login}`, ...headers },
        body: body instanceof Uint8Array ? await bodyOf(body) : body,
        credentials: 'omit',
        // An older copy would pass for the version on the server.
        cache: 'no-store',
        // What is sent goes to this address only; a download may lie elsewhere.
        redirect: method === 'GET' ? 'follow' : 'error',
        signal,
      }).catch(() => {
        throw unreachableError(host);
      });
      alive();
      const bytes = await readBody(answer, alive).catch(() => {
        throw unreachableError(host);
      });
      if (!answer.ok) throw errorForStatus(answer.status);
      if (isPage(method, answer)) return { bytes, isPage: true };
      return { bytes, etag: answer.headers.get('etag') ?? undefined };
    };
    return whileAlive({
      size: body?.length ?? 0,
      work: exchange,
      isAnswering: () =>
        request('PROPFIND', '/', { headers: { depth: '0' } }).then(
          () => true,
          (error) => statusOf(error) !== 0,
        ),
      onSilence: () => new SilentServerError(host),
    });
  };

  const ask = async (path: string, depth: '0' | '1', body: string): Promise<CloudEntry[]> => {
    const headers = { depth, 'content-type': 'application/xml; charset=utf-8' };
    const { bytes } = await request('PROPFIND', path, { headers, body });
    return parseDavResponse(new TextDecoder().decode(bytes), pathname);
  };
  const etag = async (path: string) => (await ask(path, '0', ETAG_PROPERTY))[0]?.etag;
  const isTaken = (path: string) =>
    etag(path).then(
      () => true,
      (error) => {
        if (statusOf(error) === MISSING) return false;
        throw error;
      },
    );

  const put = (path: string, bytes: Uint8Array, condition: Record<string, string>): Promise<DavAnswer> =>
    request('PUT', path, { headers: { 'content-type': 'application/pdf', ...condition }, body: bytes });

  const { lock, keep, unlock } = fileLocks(request, root, owner);

  const confirm = (path: string, bytes: Uint8Array, answer: DavAnswer, isLocked: boolean, known?: string) => {
    const look = async () => (await ask(path, '0', ENTRY_PROPERTIES))[0];
    return confirmWrite({ bytes, answer, known, isLocked, look, read: () => request('GET', path) });
  };

  const writeLocked = async (path: string, bytes: Uint8Array, token: string, known?: string) => {
    for (let attempt = 1; ; attempt++) {
      try {
        const answer = await put(path, bytes, { if: `(<${token}>)` });
        return await confirm(path, bytes, answer, true, known);
      } catch (error) {
        if (statusOf(error) !== 0 || error instanceof SilentServerError || attempt === ATTEMPTS) throw error;
      }
    }
  };

  const unlockAfter = async <Result>(
    path: string,
    token: string,
    size: number,
    write: () => Promise<Result>,
  ): Promise<Result> => {
    const stopKeeping = keep(path, token, size);
    try {
      const result = await write().finally(stopKeeping);
      // The file is written: a server that falls silent now must not make it look otherwise.
      await Promise.race([unlock(path, token), delay(UNLOCK_PATIENCE)]);
      return result;
    } catch (error) {
      const unlocked = unlock(path, token);
      // Whoever waited for the silent server has waited long enough; the lock ends by itself.
      if (!(error instanceof SilentServerError)) await unlocked;
      throw error;
    }
  };

  const writeUnlocked = async (path: string, bytes: Uint8Array, condition: Record<string, string>, known?: string) =>
    confirm(path, bytes, await put(path, bytes, condition), false, known);

  const writeIfUnchanged = async (path: string, bytes: Uint8Array, known: string) => {
    const condition = { 'if-match': strong(known) };
    try {
      return await writeUnlocked(path, bytes, condition, known);
    } catch (error) {
      if (!(error instanceof CloudConflictError) || !isSameVersion(await etag(path), known)) throw error;
      // Some servers don't trust a version that is younger than a second.
      await new Promise((resolve) => setTimeout(resolve, YOUNG_VERSION));
      return writeUnlocked(path, bytes, condition, known);
    }
  };

  return {
    account: { url: connection.url, user: connection.user },
    addressOf,
    request,
    etag,
    async list(folder = '/') {
      const path = folder.endsWith('/') ? folder : `${folder}/`;
      const entries = await ask(path, '1', ENTRY_PROPERTIES);
      return entries
        .filter((entry) => entry.path !== `/${path.replace(/^\//, '')}`)
        .sort((a, b) => Number(b.folder) - Number(a.folder) || COLLATOR.compare(a.name, b.name));
    },
    read: (path) => request('GET', path),
    signedIn: (renewed) => cloudClient(renewed, send, owner),
    until: (signal) => {
      const sendUntil: typeof fetch = (address, init) =>
        send(address, { ...init, signal: AbortSignal.any([signal, ...(init?.signal ? [init.signal] : [])]) });
      return cloudClient(connection, sendUntil, owner);
    },
    async write(path, bytes, known) {
      const token = await lock(path, bytes.length, known ? { 'if-match': '*' } : {});
      if (!token) return known ? writeIfUnchanged(path, bytes, known) : writeUnlocked(path, bytes, {});
      return unlockAfter(path, token, bytes.length, async () => {
        if (known && !isSameVersion(await etag(path), known)) throw new CloudConflictError();
        return writeLocked(path, bytes, token, known);
      });
    },
    async create(path, bytes) {
      if (await isTaken(path)) throw new CloudConflictError();
      const onlyNew = { 'if-none-match': '*' };
      const token = await lock(path, bytes.length, onlyNew);
      if (!token) return writeUnlocked(path, bytes, onlyNew);
      return unlockAfter(path, token, bytes.length, () => writeLocked(path, bytes, token));
    },
  };
}
