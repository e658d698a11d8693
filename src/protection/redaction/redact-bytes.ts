/** From the bytes of a marked document to those of the redacted one. */

import { loadPdf, savePdf } from '../../pdf/document.ts';
import { applyRedactions, type RedactionReport } from './apply-redactions.ts';
import { createRedactionRasterizer } from './page-pictures.ts';

type RedactOptions = Parameters<typeof applyRedactions>[2] & { password?: string };

/** The file is written anew, without its earlier revisions and without encryption. */
export async function redactBytes(
  bytes: Uint8Array,
  { password, ...options }: RedactOptions = {},
): Promise<{ bytes: Uint8Array; report: RedactionReport; pageCount: number }> {
  const doc = await loadPdf(bytes, password);
  const rasterizer = await createRedactionRasterizer(bytes, password);
  try {
    // Else a mark would be painted on one page and another one replaced.
    if (rasterizer.pageCount !== doc.getPageCount()) throw new Error('Die Seitenfolge des Dokuments ist beschädigt.');
    const report = await applyRedactions(doc, rasterizer, options);
    return { bytes: await savePdf(doc), report, pageCount: doc.getPageCount() };
  } finally {
    await rasterizer.close();
  }
}
