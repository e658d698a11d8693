/** The three tools used last, most recent first, shared by all documents and kept on this device. */

import { readStoredJson, writeStoredJson } from '../../../formats/stored-json.ts';

const TOOLS_USED_KEY = 'parvela.tools.used';
const LIMIT = 3;

export function loadRecentTools(): string[] {
  const stored = readStoredJson(TOOLS_USED_KEY);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string').slice(0, LIMIT) : [];
}

export function rememberToolUse(id: string): void {
  const ids = [id, ...loadRecentTools().filter((other) => other !== id)].slice(0, LIMIT);
  writeStoredJson(TOOLS_USED_KEY, ids);
}
