/** Picked or dropped files as PDFs whose pages can be inserted. */

import { imagesToPdf } from '../pdf/drawing/images-to-pdf.ts';
import { readFileBytes } from '../workspace/files/files.ts';
import { announceMissingEnd } from '../workspace/files/open-notices.ts';

/** A PDF as it is, a PNG or JPEG as one A4 page, undefined for any other file. */
export async function asPdfBytes(file: File, known?: Uint8Array): Promise<Uint8Array | undefined> {
  if (/\.pdf$/i.test(file.name) || file.type === 'application/pdf') return known ?? readFileBytes(file);
  if (file.type !== 'image/png' && file.type !== 'image/jpeg') return undefined;
  try {
    return await imagesToPdf([{ bytes: known ?? (await readFileBytes(file)) }]);
  } catch (cause) {
    throw new Error(`Das Bild ${file.name} lässt sich nicht lesen.`, { cause });
  }
}

/** Says it when the end of a PDF is missing. `others` are the names of files that can't become pages. */
export async function filesToPdfs(
  files: readonly File[],
): Promise<{ pdfs: { name: string; bytes: Uint8Array }[]; others: string[] }> {
  const pdfs: { name: string; bytes: Uint8Array }[] = [];
  const others: string[] = [];
  for (const file of files) {
    const bytes = await asPdfBytes(file);
    if (!bytes) {
      others.push(file.name);
      continue;
    }
    announceMissingEnd(file.name, bytes);
    pdfs.push({ name: file.name, bytes });
  }
  return { pdfs, others };
}
