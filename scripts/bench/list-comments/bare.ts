/*
 * Lists the text notes of the generated document with pdf.js alone. The worker is started once,
 * while each run parses a copy of the bytes.
 */
import { AnnotationType, GlobalWorkerOptions, getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { COMMENTS, commentedDocument } from './document.ts';

export async function prepare() {
  const bytes = await commentedDocument();
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  return async () => {
    const proxy = await getDocument({ data: bytes.slice(), worker }).promise;
    // The second set names pages to skip. Empty, it lets all pages be read.
    const { length } = await proxy.getAnnotationsByType(new Set([AnnotationType.TEXT]), new Set());
    // A run that misses notes fails instead of looking fast.
    if (length !== COMMENTS) throw new Error(`${length} comments`);
    setTimeout(() => proxy.loadingTask.destroy());
  };
}
