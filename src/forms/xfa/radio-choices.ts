/** The engine forgets a chosen option on drawing a page again when the preset one stands later in the form. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { xfaInputs } from '../../pdf/xfa/xfa-inputs.ts';

export function restoreRadioChoices(proxy: PDFDocumentProxy, layer: Element): void {
  const keys = new Map(xfaInputs(proxy).map(({ attributes }) => [attributes?.fieldId, attributes?.dataId]));
  for (const radio of layer.querySelectorAll<HTMLInputElement>('.xfaLayer input[type=radio]')) {
    const key = keys.get(radio.getAttribute('fieldId') ?? '');
    const { value } = proxy.annotationStorage.getValue(key ?? '', { value: null }) as { value: unknown };
    if (value !== null) radio.checked = value === radio.getAttribute('xfaOn');
  }
}
