/** Undoable steps on the bookmarks. Each reads the whole outline and writes the whole outline. */

import type { PageTarget } from '../../pdf/outline/destinations.ts';
import { type OutlineNode, readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { notify } from '../../ui/notify.ts';
import { askConfirm } from '../../ui/prompt-store.ts';
import { getPageView, getViewer } from '../../viewer/registry.ts';
import { uncoverPages } from '../../viewer/view-commands.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { headingsOfDocument, headingsOfPage, outlineFromHeadings } from './headings.ts';
import type { Bookmark } from './list-bookmarks.ts';
import { type OutlinePath, shownOutlineNode } from './outline-edits.ts';

/** Gives the path that `change` gave, or nothing when the edit didn't go through. */
async function editOutline(documentId: string, label: string, change: (nodes: OutlineNode[]) => OutlinePath) {
  let path: OutlinePath | undefined;
  const isDone = await editDocument(documentId, label, (doc) => {
    const nodes = readOutline(doc);
    path = change(nodes);
    writeOutline(doc, nodes);
  });
  return isDone && path;
}

export type BookmarkChange = (nodes: OutlineNode[], path: OutlinePath, node: OutlineNode) => OutlinePath;

export function editBookmark(
  documentId: string,
  label: string,
  { title }: Bookmark,
  path: OutlinePath,
  change: BookmarkChange,
) {
  return editOutline(documentId, label, (nodes) => change(nodes, path, shownOutlineNode(nodes, path, title)));
}

function readViewPosition(documentId: string): Omit<PageTarget, 'kind'> {
  const entry = getViewer(documentId);
  if (!entry) return { page: 0 };
  const { currentPageNumber, _location: corner } = entry.viewer;
  // On a turned page no height leads back to what is in view.
  const isUpright = !getPageView(entry, currentPageNumber)?.viewport.rotation;
  const top = isUpright && corner?.pageNumber === currentPageNumber ? corner.top : undefined;
  return { page: currentPageNumber - 1, top };
}

/** For the page in view, named after its first heading. */
export async function addBookmark(documentId: string): Promise<OutlinePath | undefined> {
  const record = getDocument(documentId);
  if (!record) return undefined;
  const position = readViewPosition(documentId);
  // A page whose text can't be read still gets its bookmark.
  const [heading] = await headingsOfPage(record.proxy, position.page + 1).catch(() => []);
  const { title, page, top } = heading ?? { title: `Seite ${position.page + 1}`, ...position };
  return editOutline(documentId, 'Lesezeichen hinzufügen', (nodes) => [
    nodes.push({ title, target: { kind: 'page', page, top }, children: [], open: false }) - 1,
  ]);
}

async function confirmReplacing(count: number): Promise<boolean> {
  const answer = await askConfirm(
    'Lesezeichen ersetzen?',
    `${count} Überschriften gefunden. Die vorhandenen Lesezeichen werden dabei ersetzt.`,
    [
      { key: 'cancel', label: 'Abbrechen', variant: 'ghost' },
      { key: 'replace', label: 'Ersetzen', variant: 'primary' },
    ],
  );
  return answer === 'replace';
}

export async function bookmarkHeadings(documentId: string): Promise<void> {
  const found = await runReadingTask(documentId, 'Überschriften suchen', async ({ proxy }, walk) => ({
    headings: await headingsOfDocument(proxy, walk),
    hasBookmarks: !!(await proxy.getOutline())?.length,
  }));
  if (!found) return;
  const { headings, hasBookmarks } = found;
  if (headings.length === 0) {
    return notify.info('Keine Überschriften erkannt. Lesezeichen lassen sich auch einzeln anlegen.');
  }
  if (hasBookmarks && !(await confirmReplacing(headings.length))) return;
  const isDone = await editDocument(documentId, 'Lesezeichen aus Überschriften', (doc) =>
    writeOutline(doc, outlineFromHeadings(headings)),
  );
  if (isDone) notify.ok(`${headings.length} Lesezeichen angelegt.`);
}

export function followBookmark(documentId: string, { url, dest }: Bookmark): void {
  if (url) window.open(url, '_blank', 'noopener,noreferrer');
  else if (dest) {
    void getViewer(documentId)?.linkService.goToDestination(dest);
    uncoverPages(documentId);
  }
}
