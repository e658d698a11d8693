/** Reads what a WebDAV server tells about its files and folders. */

import { plainFileName } from '../../formats/file-names.ts';
import { parseXml } from '../../formats/xml.ts';
import { NotWebDavError } from './cloud-error.ts';

export interface CloudEntry {
  /** From the WebDAV root, beginning with "/"; a folder's path also ends with it. */
  path: string;
  name: string;
  folder: boolean;
  /** Bytes; 0 when the server gives none. */
  size: number;
  modified?: Date;
  /** The media type, possibly empty. */
  type: string;
  etag?: string;
}

const elements = (parent: Element, name: string) => [...parent.getElementsByTagNameNS('DAV:', name)];
const textOf = (parent: Element, name: string) => elements(parent, name)[0]?.textContent?.trim() ?? '';

/** Servers also list names with a bare "%", which is then no escape. */
function decodeDavPath(path: string): string {
  return path.replace(/(?:%[0-9a-f]{2})+/gi, (escapes) => {
    try {
      return decodeURIComponent(escapes);
    } catch {
      return escapes;
    }
  });
}

function parseMultistatus(text: string): Element {
  const root = parseXml(text);
  if (root?.namespaceURI !== 'DAV:' || root.localName !== 'multistatus') throw new NotWebDavError();
  return root;
}

function readEntry(response: Element, rootPath: string): CloudEntry | null {
  const href = textOf(response, 'href');
  if (!href) return null;
  const found = elements(response, 'propstat').find((part) => / 200 /.test(textOf(part, 'status')));
  const properties = found ?? response;
  const folder = elements(properties, 'collection').length > 0;
  const fullPath = decodeDavPath(href.replace(/^https?:\/\/[^/]*/i, '')).replace(/\/$/, '') + (folder ? '/' : '');
  const modified = new Date(textOf(properties, 'getlastmodified'));
  return {
    path: fullPath.startsWith(rootPath) ? fullPath.slice(rootPath.length - 1) : fullPath,
    name: plainFileName(textOf(properties, 'displayname') || fullPath.replace(/\/$/, '').split('/').at(-1)!),
    folder,
    size: Number(textOf(properties, 'getcontentlength')) || 0,
    modified: Number.isNaN(modified.getTime()) ? undefined : modified,
    type: textOf(properties, 'getcontenttype'),
    etag: textOf(properties, 'getetag') || undefined,
  };
}

/** Fails when the answer isn't a whole multistatus. `rootPath` is the path of the WebDAV root as it stands in its address. */
export function parseDavResponse(text: string, rootPath: string): CloudEntry[] {
  const root = decodeDavPath(rootPath).replace(/\/?$/, '/');
  return elements(parseMultistatus(text), 'response').flatMap((response) => readEntry(response, root) ?? []);
}

/** The token of a file's lock, or of the one that carries this owner. */
export function findLockToken(text: string, owner?: string): string | null {
  const root = parseXml(text);
  const lock = root && elements(root, 'activelock').find((entry) => !owner || textOf(entry, 'owner') === owner);
  const token = lock && elements(lock, 'locktoken')[0];
  return (token && textOf(token, 'href')) || null;
}
