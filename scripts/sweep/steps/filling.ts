/** Form data finds its way back into a cleared form, and dynamic forms convert with their entries. */

import { collectFieldValues } from '../../../src/forms/exchange/field-values.ts';
import { fillForm } from '../../../src/forms/exchange/fill-form.ts';
import { formValueText } from '../../../src/forms/exchange/form-values.ts';
import { parseFormData } from '../../../src/forms/exchange/parse-form-data.ts';
import { writeFormData } from '../../../src/forms/exchange/write-form-data.ts';
import { clearForm } from '../../../src/forms/fields/whole-form.ts';
import { recalculateForm } from '../../../src/forms/rules/stored-rules.ts';
import { xfaToAcroForm } from '../../../src/forms/xfa/convert-xfa.ts';
import { loadPdf } from '../../../src/pdf/document.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { xfaInputs } from '../../../src/pdf/xfa/xfa-inputs.ts';
import { expectQpdfAccepts } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import { NotApplicable, type SweepStep } from '../step.ts';

export const formDataStep: SweepStep = {
  name: 'filling: export, clear and import form data',
  endings: ['pdf'],
  share: 0.2,
  async run({ bytes, name }) {
    await lookAtOriginal(bytes);
    const doc = await loadPdf(bytes);
    await recalculateForm(doc);
    const before = collectFieldValues(doc);
    if (before.size === 0) throw new NotApplicable('no fields');
    for (const format of ['xfdf', 'fdf', 'xml', 'json'] as const) {
      const file = new TextEncoder().encode(writeFormData(doc, format, name));
      await clearForm(doc);
      await fillForm(doc, parseFormData(file));
      const after = collectFieldValues(doc);
      const lost = [...before].find(([field, value]) => formValueText(value) !== formValueText(after.get(field)));
      if (lost) throw new Error(`${format} loses ${JSON.stringify(lost)}`);
    }
  },
};

export const convertXfaStep: SweepStep = {
  name: 'filling: convert a dynamic form',
  endings: ['pdf'],
  share: 0.2,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const proxy = await openRenderDocument(bytes);
    try {
      if (!proxy.isPureXfa) throw new NotApplicable('no dynamic form');
      const typed = xfaInputs(proxy).find(({ name, attributes }) => name === 'textarea' || attributes?.type === 'text');
      if (typed) proxy.annotationStorage.setValue(typed.attributes!.dataId!, { value: 'Łódź' });
      const saved = await xfaToAcroForm(proxy, 'Formular');
      await expectQpdfAccepts(saved);
      if (!typed) return 'without text fields';
      if (![...collectFieldValues(await loadPdf(saved)).values()].includes('Łódź')) throw new Error('an entry is lost');
    } finally {
      await proxy.loadingTask.destroy();
    }
  },
};
