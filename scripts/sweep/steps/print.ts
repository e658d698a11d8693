/** For the print shop: every file checked and converted to PDF/X-4, and the plates of its first page. */

import { checkPdfX } from '../../../src/checks/pdfx/check-pdfx.ts';
import { assessPdfX, makePdfX } from '../../../src/checks/pdfx/make-pdfx.ts';
import { readPrintProfile } from '../../../src/checks/pdfx/print-profile.ts';
import { compositePlates } from '../../../src/checks/print/composite.ts';
import { printerProfileBytes } from '../../../src/checks/print/print-fixture.ts';
import { checkPrintReadiness } from '../../../src/checks/print/print-readiness.ts';
import { renderSeparations } from '../../../src/checks/print/separations.ts';
import { decodeLatin1 } from '../../../src/formats/bytes.ts';
import { loadPdf, savePdf } from '../../../src/pdf/document.ts';
import { withPageCanvas } from '../../../src/pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { expectQpdfAccepts, fontsNotEmbedded } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import { expectSamePicture } from '../poppler-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

export const printShopStep: SweepStep = {
  name: 'convert to PDF/X',
  endings: ['pdf'],
  share: 0.03,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const doc = await loadPdf(bytes);
    // Files with blockers are refused before makePdfX changes anything in the document.
    const { blockers } = assessPdfX(doc);
    if (blockers.length > 0) throw new Refused(blockers.join(' '));
    // Works on `doc` itself, which is why it is saved only afterwards and the picture is compared
    // with the untouched `bytes`.
    const { changes } = await makePdfX(doc, readPrintProfile(await printerProfileBytes()), 'Sweep');
    const saved = await savePdf(doc);
    await expectQpdfAccepts(saved, { original: bytes });
    await expectSamePicture(bytes, saved);
    // The first eight bytes hold the version line, such as "%PDF-1.6". They are taken from the
    // saved bytes and handed over beside the loaded document.
    const findings = checkPdfX(await loadPdf(saved), { header: decodeLatin1(saved.subarray(0, 8)) });
    // The claim is recognised by the last change, so its place in the list matters. Without it, or
    // with no changes at all, findings aren't counted as faults, but qpdf and the comparison of
    // pictures have already had their say.
    if (!changes.at(-1)?.startsWith('Druckbedingung')) return 'without claim';
    // Adds the verdict of an outside judge to the program's own findings; one entry from either is
    // enough to fail.
    const faults = [...findings, ...(await fontsNotEmbedded(saved))];
    if (faults.length > 0) throw new Error(`claims PDF/X-4, but: ${faults.join(' ')}`);
    return 'claimed';
  },
};

/** The lightness of each pixel of a picture with four bytes for each. */
const lightness = (data: Uint8ClampedArray) =>
  Float32Array.from(
    { length: data.length / 4 },
    (_, at) => 0.3 * data[4 * at] + 0.6 * data[4 * at + 1] + 0.1 * data[4 * at + 2],
  );

async function printedLightness(bytes: Uint8Array, width: number): Promise<Float32Array> {
  const doc = await openRenderDocument(bytes, { xfa: false });
  try {
    // The `await` is needed here: without it, `finally` would destroy the document while the page
    // is still being drawn.
    return await withPageCanvas(
      await doc.getPage(1),
      { width, intent: 'print', rounding: 'nearest' },
      ({ canvas, context }) => lightness(context.getImageData(0, 0, canvas.width, canvas.height).data),
    );
  } finally {
    await doc.loadingTask.destroy();
  }
}

export const platesStep: SweepStep = {
  name: 'prepress check and plates',
  endings: ['pdf'],
  share: 0.02,
  async run({ bytes }) {
    if (!(await lookAtOriginal(bytes)).pages.get(1)?.picture) throw new NotApplicable('the first page cannot be drawn');
    const doc = await loadPdf(bytes);
    // Its findings aren't looked at; the check only has to run through without throwing.
    await checkPrintReadiness(doc);
    const plates = await renderSeparations(doc, 1);
    // Drawn at the width of the plates, so that the same index means the same spot in both
    // pictures.
    const page = await printedLightness(bytes, plates.width);
    // Inks aren't the screen's colours, but what is dark on the page must be dark where they are printed together.
    const printed = lightness(compositePlates(plates, new Set()));
    // The weights add up to 1, so lightness runs from 0 to 255. White paper at 255 against a print
    // of 140 differs by 115 and counts; against 150 it doesn't. Up to 0.5 % of the pixels may
    // differ like this.
    const share = printed.filter((value, at) => Math.abs(value - page[at]) > 110).length / page.length;
    if (share > 0.005) throw new Error(`the plates differ from the page in ${(share * 100).toFixed(1)} % of it`);
  },
};
