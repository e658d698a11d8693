import type { PDFDocumentProxy } from 'pdfjs-dist';

/** The title that the document gives itself; its file's name may be another. */
export async function documentTitle(proxy: PDFDocumentProxy): Promise<string | undefined> {
  const info: { Title?: unknown } | undefined = (await proxy.getMetadata().catch(() => undefined))?.info;
  return typeof info?.Title === 'string' ? info.Title.trim() || undefined : undefined;
}
