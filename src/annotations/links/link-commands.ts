/** Undoable steps that add, change and remove links. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';
import { notify } from '../../ui/notify.ts';
import { onLetters } from '../../viewer/selection/letter-quads.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { lastingEdit } from '../../workspace/documents/lasting-edit.ts';
import { pointsOf } from '../appearances/annotation-entries.ts';
import { addLink, isLinkInPlace, type LinkInfo, type LinkTarget, removeLink, setLinkTarget } from './links.ts';
import { addAutoLinks, addressesOfDocument, unlinkedAddresses } from './web-addresses.ts';

interface NewLinks {
  target: LinkTarget;
  places: { pageIndex: number; rect: readonly number[]; quads?: number[] }[];
}

const writeLinks = lastingEdit('links', (documentId, { target, places }: NewLinks) =>
  editDocument(documentId, 'Link einfügen', (doc) => {
    for (const { pageIndex, rect, quads } of places) addLink(doc, pageIndex, rect, target, quads);
  }),
);

export function linkArea(documentId: string, pageIndex: number, rect: readonly number[], target: LinkTarget) {
  return writeLinks(documentId, { target, places: [{ pageIndex, rect }] });
}

/** One link for each page of the selection. */
export async function linkSelection(documentId: string, parts: readonly PageQuads[], target: LinkTarget) {
  const whole = await runReadingTask(documentId, 'Link einfügen', ({ proxy }) => onLetters(proxy, parts));
  const places = whole?.map(({ page, quads }) => ({
    pageIndex: page - 1,
    rect: boundingRect(pointsOf(quads.flat())),
    quads: quads.flat(),
  }));
  return places && writeLinks(documentId, { target, places });
}

/** Without a target the link goes. */
const changeLink = lastingEdit(
  'changedLink',
  (documentId, { label, link, target }: { label: string; link: LinkInfo; target?: LinkTarget }) =>
    editDocument(documentId, label, (doc) => {
      if (!isLinkInPlace(doc, link)) throw new Error('Der Link ist nicht mehr an seiner Stelle.');
      if (target) setLinkTarget(doc, link.page, link.index, target);
      else removeLink(doc, link.page, link.index);
    }),
);

export function retargetLink(documentId: string, label: string, link: LinkInfo, target: LinkTarget) {
  return changeLink(documentId, { label, link, target });
}

export function deleteLink(documentId: string, label: string, link: LinkInfo) {
  return changeLink(documentId, { label, link });
}

export async function linkAddresses(documentId: string): Promise<void> {
  // Where all are linked already, the document stays as it is, signatures included.
  const addresses = await runReadingTask(documentId, 'Adressen suchen', async ({ proxy, bytes, password }, walk) => {
    const found = await addressesOfDocument(proxy, walk);
    return found.length > 0 ? unlinkedAddresses(await pdfDocumentCache(bytes, password), found) : found;
  });
  if (!addresses) return;
  let added = 0;
  const link = (doc: PDFDocument) => {
    added = addAutoLinks(doc, addresses);
  };
  if (addresses.length > 0 && !(await editDocument(documentId, 'Adressen verlinken', link))) return;
  if (added === 0) notify.info('Keine Web- oder E-Mail-Adressen ohne Link gefunden.');
  else notify.info(added === 1 ? 'Ein Link angelegt.' : `${added} Links angelegt.`);
}
