import { expect, test, vi } from 'vitest';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { makeXfaForm } from '../../../pdf/xfa/xfa-fixture.ts';
import { xfaInputs } from '../../../pdf/xfa/xfa-inputs.ts';
import { printXfaForm } from './print-xfa-form.ts';

test('an XFA form is printed with what was typed, and leaves nothing behind', async () => {
  const doc = await openRenderDocument(await makeXfaForm());
  doc.annotationStorage.setValue(xfaInputs(doc)[1].attributes!.dataId!, { value: 'Ada' });
  const printed: string[][] = [];
  vi.spyOn(window, 'print').mockImplementation(() => {
    printed.push([...document.querySelectorAll<HTMLInputElement>('.pv-print input')].map(({ value }) => value));
    window.dispatchEvent(new Event('afterprint'));
  });
  await printXfaForm(doc);
  expect(printed).toEqual([['Köln', 'Ada']]);
  expect(document.querySelector('.pv-print')).toBeNull();
  expect(document.adoptedStyleSheets).toEqual([]);
});
