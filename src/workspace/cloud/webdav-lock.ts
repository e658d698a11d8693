/**
 * Holds others off a file while it is being written. Servers compare a file's version only when a write begins, so of
 * two writes at once the slower one would replace the other. Not every server has locks, and not every one lets a
 * browser use them; then this gives null.
 */

import { toHex } from '../../formats/bytes.ts';
import { SilentServerError, statusOf } from './cloud-error.ts';
import { findLockToken } from './webdav-xml.ts';

export interface DavAnswer {
  etag?: string;
  bytes: Uint8Array;
  /** A web page has answered a write, which hardly any server does. */
  isPage?: boolean;
}

interface DavQuestion {
  headers?: Record<string, string>;
  body?: string | Uint8Array;
}

/** Fails with a `CloudError` unless the server agrees. */
export type DavRequest = (method: string, path: string, question?: DavQuestion) => Promise<DavAnswer>;

const DISCOVERY = '<?xml version="1.0"?><d:propfind xmlns:d="DAV:"><d:prop><d:lockdiscovery/></d:prop></d:propfind>';
const XML = { 'content-type': 'application/xml; charset=utf-8' };

/**
 * Seconds. A lock that nobody ends, because the line or the page is gone, ends by itself. It is renewed while a file is
 * on its way; hidden windows may come to that only once a minute.
 */
const SHORTEST_LOCK = 30;
const LONGEST_LOCK = 90;
const RENEWAL = 15;

/** Bytes per second. */
export const SLOW_UPLOAD = 50_000;

const ATTEMPTS = 4;
/** Others hold a file for about as long as they write it. */
const ATTEMPTS_WHEN_LOCKED = 12;
const PAUSE_WHEN_LOCKED = 400;
/** A window that was closed while it saved leaves its lock behind, which ends after `LONGEST_LOCK`. */
const ATTEMPTS_WHEN_LEFT_BEHIND = 60;
const PAUSE_WHEN_LEFT_BEHIND = 2000;

/** By the address of their root. */
const servers = new Map<string, 'locks' | 'no locks'>();

interface FileLocks {
  /** Fails with status 423 when someone else keeps the file locked, 412 when `condition` doesn't hold. */
  lock(path: string, size: number, condition: Record<string, string>): Promise<string | null>;
  /** Lets it last until the function that this gives is called. */
  keep(path: string, token: string, size: number): () => void;
  /** Never fails. */
  unlock(path: string, token: string): Promise<void>;
}

/** Whose locks are whose. */
const OWNER_MARK = 'parvela-';
export const makeLockOwner = () => `${OWNER_MARK}${toHex(crypto.getRandomValues(new Uint8Array(12)))}`;

const failForLogin = (error: unknown) => {
  if (statusOf(error) === 401) throw error;
};

export function fileLocks(request: DavRequest, server: string, owner: string): FileLocks {
  const question = `<?xml version="1.0"?><d:lockinfo xmlns:d="DAV:"><d:lockscope><d:exclusive/></d:lockscope><d:locktype><d:write/></d:locktype><d:owner>${owner}</d:owner></d:lockinfo>`;
  const timeout = (size: number) => `Second-${Math.min(LONGEST_LOCK, SHORTEST_LOCK + Math.ceil(size / SLOW_UPLOAD))}`;
  const textOf = ({ bytes }: DavAnswer) => new TextDecoder().decode(bytes);

  /** Which locks a file has; nothing when the answer got lost. */
  const findLocks = (path: string) =>
    request('PROPFIND', path, { headers: { depth: '0', ...XML }, body: DISCOVERY }).then(textOf, () => undefined);

  return {
    async lock(path, size, condition) {
      if (servers.get(server) === 'no locks') return null;
      const headers = {
        depth: '0',
        timeout: timeout(size),
        ...XML,
        ...condition,
      };
      let mayEnd = false;
      for (let attempt = 1; ; attempt++) {
        try {
          const token = findLockToken(textOf(await request('LOCK', path, { headers, body: question })));
          // Without one it may have been a login page on the way, which says nothing about the server.
          if (token) servers.set(server, 'locks');
          return token;
        } catch (error) {
          const status = statusOf(error);
          if (status === 412 || error instanceof SilentServerError) throw error;
          const taken = status === 423;
          // A large file would be on its way for long before it is refused as well.
          if (status === 401) await request('PROPFIND', path, { headers: { depth: '0' } }).catch(failForLogin);
          if (status !== 0 && !taken) return null;
          const locks = await findLocks(path);
          // The lock whose answer got lost on the way.
          const own = locks && findLockToken(locks, owner);
          if (own) return own;
          // It may end between the two questions.
          mayEnd ||= taken && !!locks?.includes(OWNER_MARK);
          if (attempt >= (mayEnd ? ATTEMPTS_WHEN_LEFT_BEHIND : taken ? ATTEMPTS_WHEN_LOCKED : ATTEMPTS)) {
            if (taken || locks === undefined || servers.get(server) === 'locks') throw error;
            // Other questions get through, so it isn't the line: the server doesn't let browsers ask for locks.
            servers.set(server, 'no locks');
            return null;
          }
          const pause = attempt < ATTEMPTS_WHEN_LOCKED ? PAUSE_WHEN_LOCKED : PAUSE_WHEN_LEFT_BEHIND;
          if (taken) await new Promise((resolve) => setTimeout(resolve, pause));
        }
      }
    },
    keep(path, token, size) {
      const headers = { if: `(<${token}>)`, timeout: timeout(size) };
      const timer = setInterval(() => request('LOCK', path, { headers }).catch(() => {}), RENEWAL * 1000);
      return () => clearInterval(timer);
    },
    async unlock(path, token) {
      for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
        const isLost = await request('UNLOCK', path, { headers: { 'lock-token': `<${token}>` } }).then(
          () => false,
          (error) => statusOf(error) === 0 && !(error instanceof SilentServerError),
        );
        if (!isLost) return;
      }
    },
  };
}
