/** The images of a page as boxes need them: current at once after each change, without waiting for the new document. */

import { useCallback, useEffect, useRef, useState } from 'react';
import { type ImagePlacement, listPageImages, reframeMatrix } from '../../pdf/content/image-placements.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import type { Matrix } from '../../pdf/geometry/matrix.ts';
import { getDocument, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { writeMove, writeMoveSoon } from './image-moves.ts';
import { type ImageChange, writeImageEdit } from './image-writing.ts';

export interface PageImages {
  images: readonly ImagePlacement[];
  /** The images are being read anew; none can be changed until then. */
  isReading: boolean;
  /** Moves what is seen of the image into the frame. `soon` waits for more moves of the same image. */
  reframe: (image: ImagePlacement, label: string, frame: Matrix, soon?: boolean) => void;
  /**
   * Any other change. `after` is the image as it will be, null when it goes; without it the images are read anew.
   */
  edit: (image: ImagePlacement, label: string, change: ImageChange, after?: ImagePlacement | null) => void;
  /** Whether changes are still to be written. */
  isWriting: () => boolean;
}

/** `page` counts from 1. */
export function usePageImages({ id, bytes }: Pick<OpenDocument, 'id' | 'bytes'>, page: number): PageImages {
  const [images, setImages] = useState<readonly ImagePlacement[]>([]);
  const [isReading, setReading] = useState(false);
  /** The bytes that the list describes. */
  const known = useRef<Uint8Array | null>(null);
  const running = useRef(0);
  const isStale = useRef(false);
  /** The image as the document holds it, while moves of it are still to be written. */
  const unwritten = useRef<ImagePlacement | null>(null);

  const load = useCallback(async () => {
    const isWaiting = () => running.current > 0 || unwritten.current !== null;
    const record = getDocument(id);
    if (!record || isWaiting() || known.current === record.bytes) return;
    const found = await pdfDocumentCache(record.bytes, record.password)
      .then((document) => listPageImages(document, page - 1))
      .catch(() => []);
    if (isWaiting() || getDocument(id)?.bytes !== record.bytes) return;
    known.current = record.bytes;
    setImages(found);
    setReading(false);
  }, [id, page]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: new bytes have a new list
  useEffect(() => void load(), [load, bytes]);
  // The document may go on without this view.
  useEffect(() => () => void writeMove(id), [id]);

  const run = async (image: ImagePlacement, label: string, change: ImageChange) => {
    running.current++;
    const isDone = await writeImageEdit(id, { page, image, label, change });
    running.current--;
    isStale.current ||= !isDone;
    if (running.current > 0) return;
    known.current = isStale.current ? null : (getDocument(id)?.bytes ?? null);
    isStale.current = false;
    void load();
  };

  const show = (image: ImagePlacement, after: ImagePlacement | null) =>
    setImages((list) => list.flatMap((other) => (other === image ? (after ?? []) : other)));

  return {
    images,
    isReading,
    reframe: (image, label, frame, soon = false) => {
      const write = (before: ImagePlacement) => run(before, label, { frame });
      if (soon) {
        const before = unwritten.current ?? image;
        unwritten.current = before;
        writeMoveSoon(id, () => {
          unwritten.current = null;
          return write(before);
        });
      } else {
        void writeMove(id);
        void write(image);
      }
      show(image, { ...image, frame, matrix: reframeMatrix(image, frame) });
    },
    edit: (image, label, change, after) => {
      void writeMove(id);
      if (after === undefined) {
        isStale.current = true;
        setReading(true);
      } else show(image, after);
      void run(image, label, change);
    },
    isWriting: () => running.current > 0 || unwritten.current !== null,
  };
}
