/** Appends a change to the file; where its structure doesn't allow that, the program must say so. */

import { appendToPdf } from '../../../src/pdf/incremental-save.ts';
import { PdfError } from '../../../src/pdf/pdf-error.ts';
import { expectSameLook, lookAt, lookAtOriginal } from '../document-look.ts';
import { Refused, type SweepStep } from '../step.ts';

export const appendStep: SweepStep = {
  name: 'append a change',
  endings: ['pdf'],
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    try {
      const saved = await appendToPdf(bytes, (doc) => doc.setTitle('Sweep'));
      if (bytes.some((byte, index) => byte !== saved[index])) throw new Error('the old bytes changed');
      expectSameLook(before, await lookAt(saved, { onlyFirstPicture: true }));
    } catch (error) {
      throw error instanceof PdfError && error.kind === 'append' ? new Refused(error.message) : error;
    }
  },
};
