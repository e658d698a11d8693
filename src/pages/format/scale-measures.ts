/** Plans say how long a length on the page is in reality. On another paper that is another length. */

import { PDFArray, type PDFDict, PDFNumber, type PDFPage, PDFString } from '@cantoo/pdf-lib';
import {
  dictAt,
  dictOf,
  dictsAt,
  entryAt,
  numberAt,
  pdfName,
  readNumberArray,
} from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';

/** "1 m = 100 m", or "1 in = 4 ft". */
const RATIO = /^(.*=\s*)(\d+(?:\.\d+)?)(.*)$/s;

/** `perPoint` is the change of the printed length; `perUnit` that of the page's own numbers. */
export interface LengthChange {
  perUnit: number;
  perPoint: number;
}

/** New objects throughout: measurements and pages may share theirs. */
export function scaleMeasure(holder: PDFDict, { perUnit, perPoint }: LengthChange): void {
  const measure = dictAt(holder, 'Measure')?.clone();
  if (!measure) return;
  for (const key of ['X', 'Y']) {
    const formats = entryAt(measure, key);
    const first = formats instanceof PDFArray ? dictOf(formats.lookup(0))?.clone() : undefined;
    const length = numberAt(first, 'C');
    if (!(formats instanceof PDFArray) || !first || length === undefined) continue;
    first.set(pdfName('C'), PDFNumber.of(length / perUnit));
    // What follows are smaller units of the first.
    measure.set(pdfName(key), measure.context.obj([first, ...formats.asArray().slice(1)]));
  }
  const ratio = RATIO.exec(decodePdfText(entryAt(measure, 'R')));
  if (ratio) measure.set(pdfName('R'), PDFString.of(`${ratio[1]}${Number(ratio[2]) / perPoint}${ratio[3]}`));
  holder.set(pdfName('Measure'), measure);
}

/** The parts of the page that have a scale of their own. */
export function scaleViewports(page: PDFPage, change: LengthChange): void {
  const viewports = dictsAt(page.node, 'VP').map((viewport) => viewport.clone());
  if (viewports.length === 0) return;
  for (const viewport of viewports) {
    const box = readNumberArray(entryAt(viewport, 'BBox')) ?? [];
    viewport.set(pdfName('BBox'), page.doc.context.obj(box.map((value) => value * change.perUnit)));
    scaleMeasure(viewport, change);
  }
  page.node.set(pdfName('VP'), page.doc.context.obj(viewports));
}
