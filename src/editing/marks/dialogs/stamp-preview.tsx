/** A small picture of one page with the marks as they would be written. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { useEffect } from 'react';
import { loadPdf } from '../../../pdf/document.ts';
import { delay } from '../../../pdf/pause.ts';
import { encodeCanvas, withPageCanvas } from '../../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { useLoaded } from '../../../ui/use-loaded.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { previewBytes } from './preview-document.ts';

/** Milliseconds without a change before the picture is made anew. */
const PAUSE = 350;
/** Pixels. */
const SHOWN_WIDTH = 200;
/**
 * Least width in pixels for drawing. At a device ratio of 1 the picture is drawn 260 wide rather
 * than 200, at a ratio of 2 it is 400.
 */
const SMALLEST_WIDTH = 260;

interface StampPreviewProps {
  doc: Pick<OpenDocument, 'bytes' | 'password'>;
  /** Counts from 0. */
  page: number;
  /** Differs whenever `apply` would write something else. */
  settings: string;
  apply: (doc: PDFDocument) => unknown;
}

async function drawPreview({ doc, page, apply }: StampPreviewProps): Promise<Blob> {
  const stamped = await loadPdf(await previewBytes(doc.bytes, doc.password, page));
  await apply(stamped);
  const bytes = await stamped.save({ updateFieldAppearances: false, objectsPerTick: Number.POSITIVE_INFINITY });
  const rendered = await openRenderDocument(bytes);
  try {
    // Pages count from 0 here and from 1 in pdf.js; the minimum keeps the number within the
    // document.
    const proxy = await rendered.getPage(Math.min(page + 1, rendered.numPages));
    const width = Math.max(SMALLEST_WIDTH, SHOWN_WIDTH * devicePixelRatio);
    return new Blob([await withPageCanvas(proxy, { width }, ({ canvas }) => encodeCanvas(canvas, 'image/png'))]);
  } finally {
    // Stands in finally so that the rendered document is released after a failed drawing as well.
    void rendered.loadingTask.destroy();
  }
}

export function StampPreview(props: StampPreviewProps) {
  const { doc, page, settings } = props;
  const { bytes, password } = doc;
  // The settings string stands for apply among the dependencies, because the dialogs pass a new
  // function on every render.
  const { value: picture, error } = useLoaded(
    async (signal) => {
      await delay(PAUSE, signal);
      const blob = await drawPreview(props);
      // Drawing takes a while, and the settings may have changed meanwhile. Stopping here avoids
      // an object URL that no one would revoke.
      signal.throwIfAborted();
      return URL.createObjectURL(blob);
    },
    [bytes, password, page, settings],
    { keep: true },
  );
  // Object URLs hold their blob until revoked. The cleanup runs when another picture takes over
  // and when the preview goes away.
  useEffect(() => () => void (picture && URL.revokeObjectURL(picture)), [picture]);

  return (
    <figure className="flex w-[200px] flex-col gap-2">
      <div className="grid aspect-[1/1.414] place-items-center overflow-hidden rounded-field border border-line bg-sunken">
        {picture ? (
          <img
            src={picture}
            alt="Vorschau der Seite mit den Änderungen"
            className="max-h-full max-w-full shadow-page"
          />
        ) : (
          <span className="px-3 text-center text-caption text-muted">{error ?? 'Vorschau …'}</span>
        )}
      </div>
      <figcaption className="text-center text-caption text-muted">Vorschau, Seite {page + 1}</figcaption>
    </figure>
  );
}
