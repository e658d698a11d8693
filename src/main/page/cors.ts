/**
 * Lets the interface talk to the servers that the person sets up, such as a cloud folder, whether or not they know the
 * program's own origin.
 */

import { APP_ORIGIN } from '../identity.ts';

type Headers = Record<string, string | string[]>;

const ALLOW: Record<string, string> = {
  'Access-Control-Allow-Origin': APP_ORIGIN,
  'Access-Control-Allow-Methods': 'GET, HEAD, PUT, POST, DELETE, PROPFIND, LOCK, UNLOCK, MKCOL, MOVE, COPY, OPTIONS',
  'Access-Control-Allow-Headers':
    'authorization, content-type, depth, destination, if, if-match, if-none-match, lock-token, overwrite, timeout',
  'Access-Control-Expose-Headers': 'etag, content-length, content-type, dav',
  'Access-Control-Max-Age': '600',
};

function fromApp(requestHeaders: Headers): boolean {
  const origin = Object.entries(requestHeaders).find(([name]) => name.toLowerCase() === 'origin')?.[1];
  return [origin].flat()[0] === APP_ORIGIN;
}

interface ChangedResponse {
  headers: Headers;
  /** Only when the status changes too. */
  statusLine?: string;
}

function allowForApp(method: string, responseHeaders: Headers): ChangedResponse {
  const kept = Object.entries(responseHeaders).filter(([name]) => !name.toLowerCase().startsWith('access-control-'));
  return {
    headers: { ...Object.fromEntries(kept), ...ALLOW },
    // A server that doesn't know the question answers it with an error, which would end the request.
    ...(method === 'OPTIONS' && { statusLine: 'HTTP/1.1 204 No Content' }),
  };
}

/** The platform reports every request to an HTTPS address when it leaves and when its answer's headers arrive. */
export interface RequestRules {
  sending(id: number, headers: Headers): void;
  /** Null leaves the answer as it is. */
  received(id: number, method: string, headers: Headers): ChangedResponse | null;
  /** The request ended, perhaps without an answer. */
  ended(id: number): void;
}

export function appRequestRules(): RequestRules {
  const ours = new Set<number>();
  return {
    sending: (id, headers) => {
      if (fromApp(headers)) ours.add(id);
    },
    received: (id, method, headers) => (ours.delete(id) ? allowForApp(method, headers) : null),
    ended: (id) => void ours.delete(id),
  };
}
