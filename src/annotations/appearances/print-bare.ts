/**
 * The platform's viewer, which prints, leaves out text boxes, lines and polygons that came without a drawing, and draws
 * clouds as plain frames. The view shows them all, so they are drawn for paper.
 */

import { AnnotationType, type PDFDocumentProxy } from 'pdfjs-dist';

const KINDS = ['FreeText', 'Line', 'Square', 'Polygon', 'PolyLine', 'Stamp'] as const;
const TYPES = new Set(KINDS.map((kind) => AnnotationType[kind.toUpperCase() as Uppercase<typeof kind>]));

/** `proxy` shows the document that `bytes` were saved from. */
export async function drawForPrinting(bytes: Uint8Array, proxy: PDFDocumentProxy): Promise<Uint8Array> {
  const found = (await proxy.getAnnotationsByType(TYPES, new Set())) as { hasAppearance: boolean }[] | null;
  if (!found?.some(({ hasAppearance }) => !hasAppearance)) return bytes;
  const [{ appendToPdf }, { drawBareComments }] = await Promise.all([
    import('../../pdf/incremental-save.ts'),
    import('./bare-comments.ts'),
  ]);
  return appendToPdf(bytes, async (doc) => {
    for (const page of doc.getPages()) await drawBareComments(doc, page, KINDS);
  });
}
