/** Gathers the elements of a document, page by page from top to bottom. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { type OwnText, readOwnTexts } from '../../editing/own-text/own-text.ts';
import { groupBy } from '../../formats/group-by.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { rgbToHex } from '../../pdf/geometry/colors.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { pageTurn } from '../../pdf/text/page-turn.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { readAnnotationStyle } from '../builders/change-annotation.ts';
import { collectFromPages } from '../collect-from-pages.ts';
import { type CommentItem, commentLabel } from '../comments/comment-item.ts';
import { listComments } from '../comments/list-comments.ts';
import { type LinkInfo, listLinks, withoutMailto } from '../links/links.ts';
import { measureOwnTextBox, type Sheet, seenBox } from './element-geometry.ts';
import { ELEMENT_KIND_BY_SUBTYPE, type ElementItem, ownTextKey } from './element-item.ts';

/**
 * Links are given this fixed colour, since `linkElement` reads none from the document.
 */
const LINK_COLOR = '#3155e7';

function textElement(own: OwnText, sheet: Sheet): ElementItem {
  const look = { rect: measureOwnTextBox(own), color: rgbToHex(own.style.color), sheet };
  return {
    key: ownTextKey(own),
    kind: 'text',
    page: own.page,
    label: 'Text',
    detail: own.text,
    author: '',
    own,
    ...look,
  };
}

/**
 * Returns an empty array for a subtype without an element kind, which `flatMap` in
 * `collectElements` drops. The style is looked up by zero-based page, while `comment.page` counts
 * from one.
 */
function annotationElement(doc: PDFDocument, comment: CommentItem, sheet: Sheet): ElementItem | [] {
  const { id, page, subtype, author } = comment;
  const kind = ELEMENT_KIND_BY_SUBTYPE[subtype];
  if (!kind) return [];
  const style = readAnnotationStyle(doc, page - 1, id);
  // For a text box the engine reports the background, while a new colour goes to the letters.
  const color = subtype === 'FreeText' && style?.color ? rgbToHex(style.color) : comment.color;
  // What the annotation itself says goes before what the engine reported. Because of `??`, an
  // opacity of 0 is kept, and only a missing one becomes 1.
  const look = { rect: style?.rect ?? comment.rect, opacity: style?.opacity ?? 1, color, sheet };
  const label = commentLabel(comment);
  return { key: `a:${page}:${id}`, kind, page, label, detail: comment.contents, author, id, subtype, ...look };
}

/**
 * Target pages count from zero, so a jump to page 0 reads "Sprung zu Seite 1". Targets that are
 * neither an address nor a page get the general wording.
 */
function linkDetail({ target }: LinkInfo): string {
  if (target.kind === 'uri') return withoutMailto(target.uri);
  return target.kind === 'page' ? `Sprung zu Seite ${target.page + 1}` : 'Sprung im Dokument';
}

function linkElement(link: LinkInfo, sheet: Sheet): ElementItem {
  const { page, index, rect } = link;
  const words = { label: 'Link', detail: linkDetail(link), author: '' };
  // The key keeps the link's zero-based page while `page` counts from one: index 2 on the first
  // page gives `l:0:2` with page 1. The prefix keeps links apart from annotations, whose keys
  // begin with `a:`.
  return { key: `l:${page}:${index}`, kind: 'link', page: page + 1, rect, color: LINK_COLOR, sheet, link, ...words };
}

/**
 * `signal` is handed to the walk over the pages alone; the two loads before it run to their end
 * regardless.
 */
export async function collectElements(
  { bytes, password, proxy }: Pick<OpenDocument, 'bytes' | 'password' | 'proxy'>,
  signal?: AbortSignal,
): Promise<ElementItem[]> {
  // A pure XFA document yields an empty list before anything is parsed.
  if (proxy.isPureXfa) return [];
  const [doc, allComments] = await Promise.all([pdfDocumentCache(bytes, password), listComments(proxy)]);
  const comments = groupBy(allComments, ({ page }) => page);
  // Comments already count pages from one. Links are shifted by one here, so that both maps can be
  // asked with the same `pageNumber`.
  const links = groupBy(listLinks(doc), ({ page }) => page + 1);

  // Collects one page's own texts, comments and links, then sorts them by their box as seen on the
  // turned page, top first and left second. Boxes at (top 40, left 200), (40, 50) and (10, 90)
  // come out as the third, the second, the first. The sort is stable, so at equal places texts
  // stay before comments and comments before links. The box is worked out once per element and
  // dropped after sorting.
  const elementsOfPage = (pageNumber: number) => {
    const page = doc.getPage(pageNumber - 1);
    const sheet = { crop: cropRect(page), turn: pageTurn(page.getRotation().angle) };
    return [
      ...readOwnTexts(doc, pageNumber - 1).map((own) => textElement(own, sheet)),
      ...(comments.get(pageNumber) ?? []).flatMap((comment) => annotationElement(doc, comment, sheet)),
      ...(links.get(pageNumber) ?? []).map((link) => linkElement(link, sheet)),
    ]
      .map((element) => ({ element, ...seenBox(sheet, element.rect) }))
      .sort((a, b) => a.top - b.top || a.left - b.left)
      .map(({ element }) => element);
  };
  return collectFromPages(doc.getPageCount(), elementsOfPage, { signal });
}
