/** One page as its printing plates make it, with a switch for each ink. */

import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type PointerEvent, useLayoutEffect, useRef, useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { typedNumber } from '../../ui/controls/number-field.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import { currentBytes } from '../../workspace/documents/install-bytes.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { compositePlates } from './composite.ts';
import { InkTable } from './ink-table.tsx';
import { renderSeparations, type SeparationPlates } from './separations.ts';

/** Percent. */
const USUAL_LIMIT = 300;

/**
 * `plates` and `hidden` are compared by identity when deciding whether to draw again, so a caller
 * must hand over a new set instead of changing the old one.
 */
interface PlatePictureProps {
  plates: SeparationPlates;
  pageNumber: number;
  hidden: ReadonlySet<string>;
  /**
   * Percent of total ink above which a pixel is marked; undefined switches the marking off.
   */
  limit: number | undefined;
  /** The index of the pixel under the pointer. */
  onPoint: (pixel: number | undefined) => void;
}

/**
 * The canvas has exactly one pixel per plate pixel and is scaled by its style alone, so the
 * drawing needs no resampling and only the pointer has to be converted back.
 */
function PlatePicture({ plates, pageNumber, hidden, limit, onPoint }: PlatePictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { width, height } = plates;
  // A layout effect runs after React has set the canvas size but before the browser paints.
  // Setting a canvas's width or height clears it, so a later effect could show an empty frame when
  // a page of another size arrives.
  useLayoutEffect(() => {
    // ImageData takes four bytes per pixel and throws if the array doesn't fit the width and
    // height, so both must come from the same plates as the composite.
    const picture = new ImageData(compositePlates(plates, hidden, limit), plates.width, plates.height);
    canvas.current?.getContext('2d')?.putImageData(picture, 0, 0);
  }, [plates, hidden, limit]);

  // Converts from the canvas as shown to plate pixels. With plates 1000 pixels wide in a box 500
  // wide, a pointer 250.4 from the left gives floor(0.5008 × 1000) = 500.
  const point = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const box = currentTarget.getBoundingClientRect();
    const x = Math.floor(((clientX - box.left) / box.width) * width);
    const y = Math.floor(((clientY - box.top) / box.height) * height);
    // The index counts row by row. Without the range check, x = width at the right edge would name
    // the first pixel of the next row.
    onPoint(x >= 0 && x < width && y >= 0 && y < height ? y * width + x : undefined);
  };
  return (
    <canvas
      ref={canvas}
      width={width}
      height={height}
      role="img"
      aria-label={`Seite ${pageNumber} aus den eingeschalteten Druckfarben`}
      onPointerDown={point}
      onPointerMove={point}
      // A finger leaves as soon as it is lifted, before its values could be read.
      onPointerLeave={({ pointerType }) => pointerType !== 'touch' && onPoint(undefined)}
      className="w-full max-w-[640px] cursor-crosshair bg-white ring-1 ring-line"
    />
  );
}

/**
 * Holds what the picture and the ink table share: the page, the hidden inks and the pixel under
 * the pointer. Plates are computed per page; switching an ink or the marking merely composites
 * them again.
 */
export function OutputPreview({ doc, onClose }: DocumentProps & { onClose: () => void }) {
  const pageCount = doc.proxy.numPages;
  const [chosen, setChosen] = useState(doc.page);
  // The document can lose pages while the dialog is open. The choice is therefore capped on each
  // render, and the buttons step from the capped number, not from the stored one.
  const pageNumber = Math.min(chosen, pageCount);
  // Kept by ink name and not reset on a page change, so an ink that is switched off stays off
  // while one flips through.
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set());
  const [highlight, setHighlight] = useState(false);
  const [typedLimit, setTypedLimit] = useState(String(USUAL_LIMIT));
  // The text stays as typed, so the field can be empty or half written in the meantime. The number
  // is derived on each render, and leaving the field writes that number back into it.
  const limit = typedNumber(typedLimit, USUAL_LIMIT);
  // The pixel is stored with the plates it was read from. After a page change the old index would
  // point to an unrelated spot, so it counts only while those plates are the ones shown.
  const [pointer, setPointer] = useState<{ plates: SeparationPlates; pixel: number | undefined }>();

  // The list at the end decides when to compute again: another document, changed bytes or another
  // page. The signal goes to the task as well as to the renderer, so both can stop when the result
  // is no longer wanted.
  const { value: plates, loading } = useLoaded(
    (signal) =>
      runReadingTask(
        doc.id,
        'Farbauszüge berechnen',
        async (record) =>
          renderSeparations(await pdfDocumentCache(await currentBytes(record), record.password), pageNumber, signal),
        signal,
      ),
    [doc.id, doc.bytes, pageNumber],
  );

  return (
    <Dialog
      open
      onOpenChange={onClose}
      width="xl"
      title="Ausgabevorschau"
      description="Die Seite, wie ihre Druckplatten sie ergeben; Überdrucken ist berücksichtigt."
    >
      <div className="grid items-start gap-6 md:grid-cols-[minmax(0,1fr)_300px]">
        <div className="flex flex-col items-center gap-3">
          <div className="flex items-center gap-2 text-label tabular-nums">
            <IconButton
              size="sm"
              label="Vorige Seite"
              disabled={pageNumber <= 1}
              onClick={() => setChosen(pageNumber - 1)}
            >
              <ChevronLeft />
            </IconButton>
            <span aria-live="polite">
              Seite {pageNumber} von {pageCount}
            </span>
            <IconButton
              size="sm"
              label="Nächste Seite"
              disabled={pageNumber >= pageCount}
              onClick={() => setChosen(pageNumber + 1)}
            >
              <ChevronRight />
            </IconButton>
          </div>
          {plates ? (
            <PlatePicture
              plates={plates}
              pageNumber={pageNumber}
              hidden={hidden}
              limit={highlight ? limit : undefined}
              onPoint={(pixel) => setPointer({ plates, pixel })}
            />
          ) : (
            // As high as a page, so that the buttons stay under the pointer while one flips through.
            <div className="flex aspect-[210/297] w-full max-w-[640px] justify-center rounded-field bg-sunken px-4 pt-24">
              {loading ? (
                <p role="status" className="text-label text-muted">
                  Die Farbauszüge werden berechnet …
                </p>
              ) : (
                <ErrorLine>Die Farbauszüge dieser Seite ließen sich nicht berechnen.</ErrorLine>
              )}
            </div>
          )}
        </div>
        <div className="flex flex-col gap-4 md:sticky md:top-0">
          {plates && (
            <InkTable
              inks={plates.inks}
              hidden={hidden}
              onHide={setHidden}
              pixel={pointer?.plates === plates ? pointer.pixel : undefined}
            />
          )}
          <Checkbox
            checked={highlight}
            onChange={setHighlight}
            hint="Grün markiert, was mehr Farbe trägt, als die Druckerei angibt."
          >
            Gesamtfarbauftrag über {limit} % markieren
          </Checkbox>
          <div className="flex items-center gap-2 text-label">
            <span aria-hidden className="font-medium">
              Grenze
            </span>
            <div className="w-24">
              <TextInput
                type="number"
                aria-label="Grenze"
                min={100}
                max={400}
                step={10}
                value={typedLimit}
                onChange={({ target }) => setTypedLimit(target.value)}
                onBlur={() => setTypedLimit(String(limit))}
              />
            </div>
            %
          </div>
          {plates?.converted && (
            <Hint>RGB und Grau sind hier einfach getrennt; die Druckerei rechnet sie mit ihrem Farbprofil um.</Hint>
          )}
        </div>
      </div>
    </Dialog>
  );
}
