/** One new PDF from the pages of several. */

import { stripExtension } from '../../formats/file-names.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { breathe } from '../../pdf/pause.ts';
import { errorMessage } from '../../ui/error-message.ts';
import type { RunContext } from '../../ui/use-run.ts';
import { tagCopier } from '../operations/copy-tags.ts';
import { insertPagesFrom, loadPageSource } from '../operations/insert-pages.ts';

interface MergeFile {
  bytes: Uint8Array;
  password?: string;
  name?: string;
  /** Indices; all pages when absent. */
  pages?: readonly number[];
}

export async function mergePdfs(
  files: readonly MergeFile[],
  { bookmarkPerFile = false, signal, report }: { bookmarkPerFile?: boolean } & Partial<RunContext> = {},
): Promise<Uint8Array> {
  const merged = await createPdf();
  const tags = tagCopier(merged);
  for (const [done, { bytes, password, name, pages }] of files.entries()) {
    report?.(done / files.length, name);
    const source = await loadPageSource(bytes, password).catch((cause) => {
      throw name ? new Error(`${name}: ${errorMessage(cause)}`, { cause }) : cause;
    });
    const bookmark = bookmarkPerFile ? stripExtension(name ?? '') || 'Dokument' : undefined;
    await insertPagesFrom(merged, source, pages ?? source.doc.getPageIndices(), undefined, { bookmark, tags });
    await breathe();
    signal?.throwIfAborted();
  }
  tags.finish();
  return savePdf(merged);
}
