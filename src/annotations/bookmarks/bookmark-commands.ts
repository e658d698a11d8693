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
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { headingsOfDocument, headingsOfPage, outlineFromHeadings } from './headings.ts';
import { type Bookmark, listBookmarks } from './list-bookmarks.ts';
import { OUTLINE_MOVES, type OutlinePath, shownOutlineNode } from './outline-edits.ts';

/**
 * The kinds besides renaming are the keys of OUTLINE_MOVES, so a function added there becomes a
 * valid change without touching this type.
 */
export type BookmarkChange = { kind: keyof typeof OUTLINE_MOVES } | { kind: 'rename'; title: string };

type OutlineStep =
  /** `shown` is the title that the panel has there. */
  | { kind: 'change'; path: OutlinePath; shown: string; change: BookmarkChange }
  | { kind: 'add'; node: OutlineNode }
  | { kind: 'replace'; nodes: OutlineNode[] };

/** Gives the path of the node that the person goes on with. */
function takeStep(nodes: OutlineNode[], step: OutlineStep): OutlinePath {
  // `push` gives the new length, so with three bookmarks on the top level the added one gets the
  // path [3].
  if (step.kind === 'add') return [nodes.push(step.node) - 1];
  if (step.kind === 'replace') {
    // Refills the same array, because the caller hands that very array to writeOutline afterwards.
    nodes.splice(0, nodes.length, ...step.nodes);
    return [0];
  }
  const { path, shown, change } = step;
  // Throws when a bookmark with another title stands at the path. That happens before anything is
  // changed, and the caller then never gets to writing.
  const node = shownOutlineNode(nodes, path, shown);
  if (change.kind !== 'rename') return OUTLINE_MOVES[change.kind](nodes, path);
  node.title = change.title;
  return path;
}

/** Gives the path as above, or nothing when the edit didn't go through. */
const editOutline = lastingEdit(
  'bookmarks',
  async (documentId, { label, step }: { label: string; step: OutlineStep }) => {
    // Set inside the callback, where the outline is at hand, and read after the edit.
    let path: OutlinePath | undefined;
    const isDone = await editDocument(documentId, label, (doc) => {
      const nodes = readOutline(doc);
      path = takeStep(nodes, step);
      writeOutline(doc, nodes);
    });
    // The path is known before the outline is written, so a path alone doesn't show that the edit
    // went through.
    return isDone && path;
  },
);

/**
 * Hands on the title of the row as `shown`, so that takeStep can compare it with the node in the
 * outline it has just read.
 */
export function editBookmark(
  documentId: string,
  label: string,
  { title }: Pick<Bookmark, 'title'>,
  path: OutlinePath,
  change: BookmarkChange,
) {
  return editOutline(documentId, { label, step: { kind: 'change', path, shown: title, change } });
}

/**
 * The viewer counts pages from 1 and a target from 0, so page 5 in view gives 4. Without a viewer
 * it is the first page.
 */
function readViewPosition(documentId: string): Omit<PageTarget, 'kind'> {
  const entry = getViewer(documentId);
  if (!entry) return { page: 0 };
  const { currentPageNumber, _location: corner } = entry.viewer;
  // On a turned page no height leads back to what is in view.
  const isUpright = !getPageView(entry, currentPageNumber)?.viewport.rotation;
  // The corner may still belong to another page, whose height would mean nothing here. The target
  // then names the page alone.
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
  // A heading brings its own page and height, so the bookmark leads to the heading and not to the
  // spot in view. Without one, the page with index 4 is called "Seite 5".
  const { title, page, top } = heading ?? { title: `Seite ${position.page + 1}`, ...position };
  const node: OutlineNode = { title, target: { kind: 'page', page, top }, children: [], open: false };
  return editOutline(documentId, { label: 'Lesezeichen hinzufügen', step: { kind: 'add', node } });
}

/** In place of the title that it was given by itself. */
export async function nameAddedBookmark(documentId: string, path: OutlinePath, title: string): Promise<void> {
  // Looks the record up anew, since adding the bookmark has changed the document. The first index
  // is enough because addBookmark appends on the top level; the title found there is what the
  // rename has to match.
  const record = getDocument(documentId);
  const added = record && (await listBookmarks(record.proxy))[path[0]];
  if (added) await editBookmark(documentId, 'Lesezeichen umbenennen', added, path, { kind: 'rename', title });
}

/**
 * Whatever comes back other than the replace button counts as a no.
 */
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

/**
 * Searches first, asks second and writes last, so the outline stays as it is until the person has
 * agreed.
 */
export async function bookmarkHeadings(documentId: string): Promise<void> {
  let smaller = 0;
  // The search returns just the headings of the first two levels, so the number of the others
  // comes by this callback.
  const countSmaller = (count: number) => {
    smaller = count;
  };
  const found = await runReadingTask(documentId, 'Überschriften suchen', async ({ proxy }, walk) => ({
    headings: await headingsOfDocument(proxy, walk, countSmaller),
    hasBookmarks: !!(await proxy.getOutline())?.length,
  }));
  if (!found) return;
  const { headings, hasBookmarks } = found;
  if (headings.length === 0) {
    return notify.info('Keine Überschriften erkannt. Lesezeichen lassen sich auch einzeln anlegen.');
  }
  // Asks only when there are bookmarks to lose.
  if (hasBookmarks && !(await confirmReplacing(headings.length))) return;
  const step: OutlineStep = { kind: 'replace', nodes: outlineFromHeadings(headings) };
  const isDone = await editOutline(documentId, { label: 'Lesezeichen aus Überschriften', step });
  // With 40 headings found, 12 of them below the second level, the message names 28 bookmarks and
  // 12 smaller headings.
  const rest = smaller > 0 ? ` Kleinere Überschriften ohne Lesezeichen: ${smaller}.` : '';
  if (isDone) notify.ok(`${headings.length} Lesezeichen angelegt.${rest}`);
}

/**
 * A web address wins over a place in the document, and a bookmark with neither does nothing.
 */
export function followBookmark(documentId: string, { url, dest }: Bookmark): void {
  if (url) window.open(url, '_blank', 'noopener,noreferrer');
  else if (dest) {
    // The jump isn't awaited, so the pages are uncovered without waiting for it to end.
    void getViewer(documentId)?.linkService.goToDestination(dest);
    uncoverPages(documentId);
  }
}
