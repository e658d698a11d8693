/** A document's comments as the rendering engine reads them, once for each version. Never change what it gives. */

import { AnnotationType, type PDFDocumentProxy } from 'pdfjs-dist';
import { rgbBytesToHex } from '../../pdf/geometry/colors.ts';
import { parsePdfDate } from '../../pdf/pdf-strings.ts';
import { ANNOTATION_TYPE_LABELS, buildThreads, type CommentItem } from './comment-item.ts';

interface EngineComment extends Pick<CommentItem, 'id' | 'subtype' | 'rect' | 'lineCoordinates' | 'lineEndings'> {
  pageIndex: number;
  titleObj?: { str: string };
  contentsObj?: { str: string };
  richText?: { str: string } | null;
  modificationDate?: string | null;
  creationDate?: string | null;
  color?: ArrayLike<number> | null;
  quadPoints?: ArrayLike<number> | null;
  inReplyTo?: string | null;
  replyType?: string;
  state?: string | null;
}

const COMMENT_TYPES = new Set(
  Object.keys(ANNOTATION_TYPE_LABELS).map(
    (subtype) => AnnotationType[subtype.toUpperCase() as keyof typeof AnnotationType],
  ),
);

function commentOf(data: EngineComment): CommentItem {
  return {
    id: data.id,
    page: data.pageIndex + 1,
    subtype: data.subtype,
    author: data.titleObj?.str ?? '',
    contents: data.contentsObj?.str || (data.richText?.str ?? ''),
    date: parsePdfDate(data.modificationDate ?? '') ?? parsePdfDate(data.creationDate ?? '') ?? null,
    color: rgbBytesToHex(data.color),
    rect: data.rect,
    quadPoints: data.quadPoints ? Array.from(data.quadPoints) : undefined,
    lineCoordinates: data.lineCoordinates,
    lineEndings: data.lineEndings,
    replies: [],
    inReplyTo: ((data.replyType ?? 'R') === 'R' && data.inReplyTo) || undefined,
    // The engine gives its bytes, which may be UTF-16.
    state: data.state?.replace(/[^a-z]/gi, ''),
  };
}

async function readComments(proxy: PDFDocumentProxy): Promise<CommentItem[]> {
  const found = (await proxy.getAnnotationsByType(COMMENT_TYPES, new Set())) as EngineComment[] | null;
  const comments = (found ?? []).filter(({ subtype }) => Object.hasOwn(ANNOTATION_TYPE_LABELS, subtype)).map(commentOf);
  // Pages answer in the order in which they are read.
  return buildThreads(comments.sort((a, b) => a.page - b.page));
}

const lists = new WeakMap<PDFDocumentProxy, Promise<CommentItem[]>>();

/** The comments that answer none, each with its replies, by page. */
export function listComments(proxy: PDFDocumentProxy): Promise<readonly CommentItem[]> {
  const list = lists.get(proxy) ?? readComments(proxy);
  lists.set(proxy, list);
  return list;
}
