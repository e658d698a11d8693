/** What the runner adds to the work of its steps. Both sides use the program's own stamping. */

import { createBatchContext } from '../../../src/batch/batch-context.ts';
import { runAction } from '../../../src/batch/run-action.ts';
import { stampHeaderFooter } from '../../../src/editing/marks/page-marks.ts';
import { createPdf, modifyPdf, savePdf } from '../../../src/pdf/document.ts';
import { sanitizeDocument } from '../../../src/protection/sanitising/sanitize-document.ts';
import { FOOTER } from '../page-numbers/footer.ts';

/**
 * Three pages are built once and copied 200 times, so that each file has bytes of its own.
 */
async function letters() {
  const doc = await createPdf();
  for (let number = 1; number <= 3; number++) doc.addPage().drawText(`Brief, Blatt ${number}`, { x: 60, y: 700 });
  const bytes = await savePdf(doc);
  return Array.from({ length: 200 }, (_, index) => ({ name: `${index}.pdf`, bytes: bytes.slice() }));
}

/**
 * The making of the files stays in prepare. Only the returned function is the work to compare.
 */
export const action = {
  async prepare() {
    const files = await letters();
    return async () => {
      const results = await runAction(files, [{ id: 'sanitize' }, { id: 'pageNumbers' }], createBatchContext());
      // A failed file comes back as a result with an error, not as an exception. Without this
      // check a run that failed early would look fast.
      for (const result of results) if ('error' in result) throw new Error(result.error);
    };
  },
};

/**
 * The same two changes without the runner: each file is opened and saved twice, and the second
 * change starts from the bytes of the first.
 */
export const steps = {
  async prepare() {
    const files = await letters();
    const parts = { metadata: true, javascript: true, hiddenLayers: true, thumbnails: true };
    return async () => {
      for (const { bytes } of files) {
        const clean = await modifyPdf(bytes, (doc) => sanitizeDocument(doc, parts));
        await modifyPdf(clean, (doc) => stampHeaderFooter(doc, FOOTER));
      }
    };
  },
};
