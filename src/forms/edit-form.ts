/** The edit for everything that changes a form's fields or their values. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { deleteEntries, entryAt } from '../pdf/objects/dict-entries.ts';
import { ONLY_FIELDS } from '../pdf/xfa/hidden-pages.ts';
import { getDocument } from '../workspace/documents/document-store.ts';
import { editDocument } from '../workspace/documents/edit-document.ts';
import { drawFields } from './fields/draw-field.ts';
import { setFieldText } from './fields/field-value.ts';
import { acroFormOf, allFields, inherited } from './fields/form-fields.ts';

/**
 * Some forms describe themselves a second time in XFA, and other programs would go on showing that. Texts that only the
 * XFA data hold are taken over as the rendering engine shows them.
 */
async function dropStaticXfa(doc: PDFDocument, proxy: PDFDocumentProxy): Promise<void> {
  if (!entryAt(acroFormOf(doc), 'XFA')) return;
  const shown = (await proxy.getFieldObjects()) as Map<string, { value?: unknown }[]> | null;
  for (const field of allFields(doc)) {
    const value = shown?.get(field.name)?.find((widget) => widget.value)?.value;
    if (field.type !== 'text' || typeof value !== 'string' || inherited(field.dict, 'V')) continue;
    setFieldText(field, value);
    await drawFields(doc, [field]);
  }
  deleteEntries(acroFormOf(doc), 'XFA');
}

/** Like `editDocument`. Refuses dynamic XFA forms, whose fields aren't those of the PDF. */
export function editForm(id: string, label: string, change: (doc: PDFDocument) => unknown): Promise<true | undefined> {
  return editDocument(id, label, async (doc) => {
    const proxy = getDocument(id)?.proxy;
    if (!proxy) return;
    if (proxy.isPureXfa) throw new Error(ONLY_FIELDS);
    await dropStaticXfa(doc, proxy);
    await change(doc);
  });
}
