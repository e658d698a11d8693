/*
 * Prints an XFA form with values from the file and from the annotation storage, and checks which
 * inputs reach the paper. `window.print` is mocked to read the sheets while they stand in the
 * page.
 */
import { expect, test, vi } from 'vitest';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { makeXfaForm, xfaGroup, xfaWith } from '../../../pdf/xfa/xfa-fixture.ts';
import { xfaInputs } from '../../../pdf/xfa/xfa-inputs.ts';
import { printXfaForm } from './print-xfa-form.ts';

test('an XFA form is printed with what was typed and chosen, and leaves nothing behind', async () => {
  const doc = await openRenderDocument(
    await makeXfaForm(xfaWith(xfaGroup('anrede', ['Herr', 'Frau']), '<anrede>Frau</anrede>')),
  );
  doc.annotationStorage.setValue(xfaInputs(doc)[1].attributes!.dataId!, { value: 'Ada' });
  // The file itself has "Frau" chosen, so "Herr" in the result shows that the stored choice wins
  // over it.
  doc.annotationStorage.setValue(xfaInputs(doc)[2].attributes!.dataId!, { value: 'Herr' });
  const printed: string[][] = [];
  vi.spyOn(window, 'print').mockImplementation(() => {
    const inputs = document.querySelectorAll<HTMLInputElement>('.pv-print :is([type=text], :checked)');
    // An input that has no layout has no boxes, and would print nothing.
    const laidOut = [...inputs].filter((input) => input.getClientRects().length > 0);
    printed.push(laidOut.map((input) => input.getAttribute('xfaOn') ?? input.value));
    window.dispatchEvent(new Event('afterprint'));
  });
  await printXfaForm(doc);
  expect(printed).toEqual([['Köln', 'Ada', 'Herr']]);
  expect(document.querySelector('.pv-print')).toBeNull();
  expect(document.adoptedStyleSheets).toEqual([]);
});
