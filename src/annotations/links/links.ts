/** The Link annotations of a document: listed, added, retargeted, removed. */

import { type PDFDict, type PDFDocument, PDFHexString, type PDFObject, PDFString } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS } from '../../pdf/annotations/annotation-look.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import {
  actionDestination,
  destinationOf,
  type PageTarget,
  pageIndexByRef,
  readDestinationTarget,
} from '../../pdf/outline/destinations.ts';
import { escapePdfString } from '../../pdf/pdf-strings.ts';
import { eraseObjects } from '../../protection/sanitising/erase-objects.ts';
import { type AnnotationEntries, rectOf, setEntries, textOf } from '../appearances/annotation-entries.ts';
import { annotsToChange, listPageAnnotations, removeAnnotation } from '../builders/find-annotation.ts';
import { changedAddress, showsAddress } from './changed-address.ts';
import { normalizeUrl } from './normalize-url.ts';

export type LinkTarget = { kind: 'uri'; uri: string } | PageTarget;

export interface LinkInfo {
  /** Counts from 0. */
  page: number;
  /** Among the links of its page. */
  index: number;
  rect: Rect;
  target: LinkTarget | { kind: 'other' };
}

function pageLinkAnnots(doc: PDFDocument, pageIndex: number): PDFDict[] {
  return listPageAnnotations(doc, pageIndex)
    .map(({ dict }) => dict)
    .filter((dict) => hasName(dict, 'Subtype', 'Link'));
}

function readTarget(doc: PDFDocument, link: PDFDict, pageIndices: Map<PDFObject, number>): LinkInfo['target'] {
  const action = dictAt(link, 'A');
  if (action && hasName(action, 'S', 'URI')) {
    const uri = textOf(action, 'URI');
    return uri ? { kind: 'uri', uri } : { kind: 'other' };
  }
  const target = readDestinationTarget(doc, actionDestination(doc, action) ?? entryAt(link, 'Dest'), pageIndices);
  return target ? { kind: 'page', page: target.page } : { kind: 'other' };
}

export function listLinks(doc: PDFDocument): LinkInfo[] {
  const pageIndices = pageIndexByRef(doc);
  return doc.getPageIndices().flatMap((page) =>
    pageLinkAnnots(doc, page).map((link, index) => ({
      page,
      index,
      rect: rectOf(link),
      target: readTarget(doc, link, pageIndices),
    })),
  );
}

/** Links are addressed by position, which another edit may have given to the next one. */
export function isLinkInPlace(doc: PDFDocument, { page, index, rect }: LinkInfo): boolean {
  const link = pageLinkAnnots(doc, page)[index];
  return !!link && rectOf(link).every((edge, at) => Math.abs(edge - rect[at]) < 0.01);
}

function linkTargetEntries(doc: PDFDocument, target: LinkTarget): AnnotationEntries {
  if (target.kind === 'uri') return { A: { S: 'URI', URI: PDFString.of(escapePdfString(normalizeUrl(target.uri))) } };
  const Dest = destinationOf(doc, target);
  if (!Dest) throw new Error(`Das Dokument hat keine Seite ${target.page + 1}.`);
  return { Dest };
}

/** `quads`: eight numbers for each line of the linked text. */
export function addLink(
  doc: PDFDocument,
  pageIndex: number,
  rect: readonly number[],
  target: LinkTarget,
  quads: readonly number[] = [],
): void {
  const link = doc.context.obj({
    Type: 'Annot',
    Subtype: 'Link',
    Rect: [...rect],
    Border: [0, 0, 0],
    F: ANNOT_FLAGS.print,
    QuadPoints: quads.length > 0 ? [...quads] : undefined,
    ...linkTargetEntries(doc, target),
  });
  annotsToChange(doc, pageIndex).push(doc.context.register(link));
}

export function setLinkTarget(doc: PDFDocument, pageIndex: number, index: number, target: LinkTarget): void {
  const link = pageLinkAnnots(doc, pageIndex)[index];
  if (link) setEntries(link, { A: undefined, Dest: undefined, ...linkTargetEntries(doc, target) });
}

/** For a link whose text shows its own address: it leads where the changed text says, and goes with deleted text. */
export function followShownAddress(
  doc: PDFDocument,
  pageIndex: number,
  link: PDFDict,
  before: string,
  now: string,
): void {
  const action = dictAt(link, 'A');
  const uri = action && hasName(action, 'S', 'URI') ? textOf(action, 'URI') : '';
  if (uri && !now.trim() && showsAddress(uri, before)) dropLink(doc, pageIndex, link);
  const changed = uri && changedAddress(uri, before, now);
  if (!changed) return;
  const Contents = textOf(link, 'Contents')
    .replace(uri, () => changed)
    .replace(before, () => now);
  setEntries(link, {
    ...linkTargetEntries(doc, { kind: 'uri', uri: changed }),
    ...(Contents && { Contents: PDFHexString.fromText(Contents) }),
  });
}

export function removeLink(doc: PDFDocument, pageIndex: number, index: number): void {
  const link = pageLinkAnnots(doc, pageIndex)[index];
  if (link) dropLink(doc, pageIndex, link);
}

export function dropLink(doc: PDFDocument, pageIndex: number, link: PDFDict): void {
  removeAnnotation(doc, pageIndex, link);
  // Its tag would keep it in the file, address and all.
  if (entryAt(link, 'StructParent')) eraseObjects(doc, [link]);
}

export const withoutMailto = (uri: string): string => uri.replace(/^mailto:/i, '');

/** With umlauts in place of their codes. */
function readable(uri: string): string {
  try {
    return decodeURI(uri);
  } catch {
    return uri;
  }
}

export function describeLinkTarget(target: LinkInfo['target']): string {
  if (target.kind === 'page') return `Seite ${target.page + 1}`;
  if (target.kind === 'other') return 'Andere Aktion';
  return readable(withoutMailto(target.uri))
    .replace(/^https?:\/\//i, '')
    .replace(/\/$/, '');
}
