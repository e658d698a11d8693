/** The three tools used last, most recent first, shared by all documents and kept on this device. */

const TOOLS_USED_KEY = 'parvela.tools.used';
const LIMIT = 3;

export function loadRecentTools(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(TOOLS_USED_KEY) ?? '[]');
    if (!Array.isArray(stored)) return [];
    return stored.filter((id) => typeof id === 'string').slice(0, LIMIT);
  } catch {
    return [];
  }
}

export function rememberToolUse(id: string): void {
  const ids = [id, ...loadRecentTools().filter((other) => other !== id)].slice(0, LIMIT);
  try {
    localStorage.setItem(TOOLS_USED_KEY, JSON.stringify(ids));
  } catch {
    // Without storage the palette simply shows no recent tools.
  }
}
