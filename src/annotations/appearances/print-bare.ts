/**
 * The platform's viewer, which prints, leaves out text boxes, lines and polygons that came without a drawing, and draws
 * clouds as plain frames. The view shows them all, so they are drawn for paper. So are comments whose program has said
 * nothing about printing.
 */

import { AnnotationType, type PDFDocumentProxy } from 'pdfjs-dist';
import { ANNOTATION_TYPE_LABELS } from '../comments/comment-item.ts';

const KINDS = ['FreeText', 'Line', 'Square', 'Polygon', 'PolyLine', 'Stamp'] as const;
const typeOf = (subtype: string) => AnnotationType[subtype.toUpperCase() as keyof typeof AnnotationType];
const DRAWN = new Set(KINDS.map(typeOf));
const COMMENTS = new Set(Object.keys(ANNOTATION_TYPE_LABELS).map(typeOf));

interface EngineComment {
  annotationType: number;
  annotationFlags: number;
  hasAppearance: boolean;
}

/** `proxy` shows the document that `bytes` were saved from. */
export async function drawForPrinting(bytes: Uint8Array, proxy: PDFDocumentProxy): Promise<Uint8Array> {
  const found = ((await proxy.getAnnotationsByType(COMMENTS, new Set())) ?? []) as EngineComment[];
  const isMissing = ({ annotationType, annotationFlags, hasAppearance }: EngineComment) =>
    annotationFlags === 0 || (!hasAppearance && DRAWN.has(annotationType));
  if (!found.some(isMissing)) return bytes;
  const [{ appendToPdf }, { drawBareComments }, { flagForPrinting }] = await Promise.all([
    import('../../pdf/incremental-save.ts'),
    import('./bare-comments.ts'),
    import('./print-flags.ts'),
  ]);
  return appendToPdf(bytes, async (doc) => {
    flagForPrinting(doc);
    for (const page of doc.getPages()) await drawBareComments(doc, page, KINDS);
  });
}
