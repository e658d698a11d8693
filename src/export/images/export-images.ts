/** Exports pages as pictures: one file each as PNG or JPG, or all in one TIFF. */

import { createZipCollector } from '../../formats/zip.ts';
import { pluralCount } from '../../ui/formats.ts';
import { blobOf, type ExportedFile, type ExportJob, mapPages, withPicturedDocument } from '../export-job.ts';
import { renderPageImage, renderTiffPage } from './page-images.ts';
import { encodeTiff } from './tiff.ts';

export function exportImages(job: ExportJob, format: 'png' | 'jpg', dpi: number): Promise<ExportedFile> {
  const { baseName, pageNumbers, signal } = job;
  const type = format === 'png' ? 'image/png' : 'image/jpeg';
  const notice = { tone: 'ok', text: `${pluralCount(pageNumbers.length, 'Bild', 'Bilder')} exportiert.` } as const;
  return withPicturedDocument(job, async (proxy) => {
    // Padded to the digits of the document's page count, not of the selection, so that names sort
    // in page order: page 7 of 120 becomes "007", even if only three pages are exported.
    const nameOf = (pageNumber: number) =>
      `${baseName} Seite ${String(pageNumber).padStart(String(proxy.numPages).length, '0')}.${format}`;
    // A single page is returned as a bare picture, without a zip around it.
    if (pageNumbers.length === 1) {
      const [bytes] = await mapPages(proxy, job, (page) => renderPageImage(page, dpi, type, signal));
      return { name: nameOf(pageNumbers[0]), blob: blobOf(bytes, type), notice };
    }
    const zip = createZipCollector();
    // Pictures enter the zip from within the callback, so this has to be awaited before `finish`,
    // or pages would be missing.
    await mapPages(proxy, job, async (page) =>
      zip.add({ name: nameOf(page.pageNumber), bytes: await renderPageImage(page, dpi, type, signal) }),
    );
    return { name: `${baseName} (Bilder).zip`, blob: zip.finish(), notice };
  });
}

export function exportTiff(job: ExportJob, dpi: number): Promise<ExportedFile> {
  return withPicturedDocument(job, async (proxy) => {
    // `encodeTiff` needs all pages at once, because the offsets it writes follow from the
    // compressed sizes of the pages before.
    const pages = await mapPages(proxy, job, (page) => renderTiffPage(page, dpi, job.signal));
    const text = `${pages.length === 1 ? 'Eine Seite' : `${pages.length} Seiten`} als TIFF exportiert.`;
    return { name: `${job.baseName}.tif`, blob: encodeTiff(pages), notice: { tone: 'ok', text } };
  });
}
