/** Opens the document, changes its description, writes it anew and looks whether all is still there. */

import { modifyPdf } from '../../../src/pdf/document.ts';
import { expectSameLook, lookAt, lookAtOriginal } from '../document-look.ts';
import type { SweepStep } from '../step.ts';

export const rewriteStep: SweepStep = {
  name: 'change and save',
  endings: ['pdf'],
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    const saved = await modifyPdf(bytes, (doc) => doc.setTitle('Sweep'));
    expectSameLook(before, await lookAt(saved));
  },
};
