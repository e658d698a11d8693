/** Fills a form once for every row of a table. */

import { createZipCollector } from '../../formats/zip.ts';
import { insertPagesFrom } from '../../pages/operations/insert-pages.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { loadPdfForChange, pdfDocumentCache } from '../../pdf/document-cache.ts';
import { breathe } from '../../pdf/pause.ts';
import { fillForm } from '../exchange/fill-form.ts';
import { listFields } from '../fields/field-info.ts';
import { flattenForm } from '../fields/remove-fields.ts';
import { removeXfa } from '../xfa/xfa-template.ts';
import { type ColumnMapping, mergeFileNames, rowValues } from './merge-columns.ts';
import { streamSharer } from './share-streams.ts';

export interface MailMergeOptions {
  /** The one PDF is always flattened. */
  flatten: boolean;
  output: 'zip' | 'pdf';
  /** -1 for running numbers. */
  nameColumn: number;
  /** What every file name begins with. */
  base: string;
  password?: string;
  signal?: AbortSignal;
  onProgress?: (done: number, all: number) => void;
}

/** Gives the archive or the one PDF, and the values that their fields couldn't take, as "Ort (Formular 3)". */
export async function runMailMerge(
  bytes: Uint8Array,
  mapping: ColumnMapping,
  rows: readonly (readonly string[])[],
  { flatten, output, nameColumn, base, password, signal, onProgress }: MailMergeOptions,
): Promise<{ file: Blob; skipped: string[] }> {
  const fields = listFields(await pdfDocumentCache(bytes, password));
  const names = mergeFileNames(base, rows, nameColumn);
  const archive = createZipCollector();
  const target = output === 'pdf' ? await createPdf() : undefined;
  const share = target && streamSharer(target);
  const skipped: string[] = [];
  for (const [index, row] of rows.entries()) {
    await breathe();
    signal?.throwIfAborted();
    const copy = await loadPdfForChange(bytes, password);
    // Programs that prefer the XFA twin would show the unfilled form.
    removeXfa(copy);
    const result = await fillForm(copy, rowValues(fields, mapping, row));
    skipped.push(...result.skipped.map((name) => `${name} (Formular ${index + 1})`));
    if (flatten || target) await flattenForm(copy);
    if (target) await insertPagesFrom(target, copy, copy.getPageIndices());
    else archive.add({ name: names[index], bytes: await savePdf(copy) });
    share?.();
    onProgress?.(index + 1, rows.length);
  }
  return { file: target ? new Blob([(await savePdf(target)) as BlobPart]) : archive.finish(), skipped };
}
