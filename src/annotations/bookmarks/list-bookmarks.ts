/** The bookmarks as the rendering engine reads them, which is how the panel shows them. */

import type { PDFDocumentProxy } from 'pdfjs-dist';

type EngineItem = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number];

export interface Bookmark extends Pick<EngineItem, 'title' | 'bold' | 'italic' | 'dest'> {
  /** Stays the same when the bookmark moves. */
  key: string;
  /** Only one that the engine found safe to open. */
  url: string | null;
  children: Bookmark[];
}

export async function listBookmarks(proxy: PDFDocumentProxy): Promise<Bookmark[]> {
  const uses = new Map<string, number>();
  const read = ({ title, bold, italic, dest, url, items }: EngineItem): Bookmark => {
    const use = (uses.get(title) ?? 0) + 1;
    uses.set(title, use);
    return { key: `${use}:${title}`, title, bold, italic, dest, url, children: items.map(read) };
  };
  return ((await proxy.getOutline()) ?? []).map(read);
}
