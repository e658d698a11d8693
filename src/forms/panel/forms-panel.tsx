/** The panel of the tool "Formular erstellen". */

import { useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { OnlyFields } from '../../viewer/only-fields.tsx';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { FieldPropertiesDialog } from '../fields/dialogs/field-properties-dialog.tsx';
import { type FieldInfo, listFields } from '../fields/field-info.ts';
import { allFields } from '../fields/form-fields.ts';
import { getTabOrder, setTabOrder, TAB_ORDERS, type TabOrder } from '../fields/whole-form.ts';
import { FieldRulesDialog } from '../rules/rules-dialog.tsx';
import { readAllRules } from '../rules/stored-rules.ts';
import { XfaSection } from '../xfa/xfa-section.tsx';
import { AddFieldSection } from './add-field-section.tsx';
import { type FieldDialogKind, FieldRow } from './field-row.tsx';
import { FormDataSection } from './form-data-section.tsx';

/**
 * Reads in one go what the sections below need. The fields are collected once and passed to both
 * the list and the rules, so the two describe the same set.
 */
async function readForm({ bytes, password }: OpenDocument) {
  const pdf = await pdfDocumentCache(bytes, password);
  const all = allFields(pdf);
  // The parsed document goes along because the properties dialog needs it besides the list.
  return { pdf, fields: listFields(pdf, all), logic: readAllRules(pdf, all), tabOrder: getTabOrder(pdf) };
}

/**
 * Holds the open dialog for all rows together, so at most one is open, and a row needs to know
 * nothing but how to ask for it.
 */
function FieldList({ doc, form }: DocumentProps & { form: Awaited<ReturnType<typeof readForm>> }) {
  const { pdf, fields, logic } = form;
  // Remembers the field as it was when its button was pressed, together with the dialog that was
  // asked for. Undefined means that none is open.
  const [open, setOpen] = useState<{ dialog: FieldDialogKind; field: FieldInfo }>();
  const close = () => setOpen(undefined);
  // This return has to stay below useState: a hook that is skipped while the list is empty would
  // break React's order of hooks once the first field appears.
  if (fields.length === 0) return <Hint>Dieses Dokument hat noch keine Formularfelder.</Hint>;
  return (
    // Scrolls by itself, so that the sections below stay within reach of a long form.
    <div className="-mx-3 -my-1 max-h-[45vh] overflow-y-auto p-1">
      <VirtualList label="Felder" items={fields} keyOf={({ kind, name }) => `${kind} ${name}`} rowHeight={50}>
        {(field) => (
          <FieldRow
            documentId={doc.id}
            field={field}
            rules={logic.get(field.name)}
            onOpen={(dialog) => setOpen({ dialog, field })}
          />
        )}
      </VirtualList>
      {open?.dialog === 'properties' && (
        <FieldPropertiesDialog doc={doc} pdf={pdf} field={open.field} onClose={close} />
      )}
      {open?.dialog === 'rules' && (
        <FieldRulesDialog doc={doc} field={open.field} fields={fields} logic={logic} onClose={close} />
      )}
    </div>
  );
}

/**
 * Keeps no choice of its own. The control shows the order that was read from the document, so a
 * new choice appears there once the form has been read again.
 */
function TabOrderSection({ doc, order }: DocumentProps & { order: TabOrder | null }) {
  // The control works with strings, so an order of null is shown as an empty one that matches no
  // real order. The check keeps that empty value from being written back.
  const choose = (next: TabOrder | '') =>
    next && void editDocument(doc.id, 'Tab-Reihenfolge', (pdf) => setTabOrder(pdf, next));
  return (
    <PanelSection title="Tab-Reihenfolge">
      <SegmentedControl<TabOrder | ''>
        label="Tab-Reihenfolge"
        value={order ?? ''}
        options={TAB_ORDERS}
        onChange={choose}
      />
      <Hint>In welcher Folge die Tab-Taste durch die Felder springt.</Hint>
    </PanelSection>
  );
}

/**
 * Reads the form once and shares the result among the sections. Adding fields does not wait for
 * it, while the other sections need the form.
 */
function FieldSections({ doc }: DocumentProps) {
  // The form is read again when the bytes or the password change, not on every render.
  const { value: form, error, loading } = useLoaded(() => readForm(doc), [doc.bytes, doc.password], { keep: true });
  // Counts as zero until the form has been read. One field brings the section for form data but
  // none for the tab order, as there is nothing to put in order; from two on, both are shown.
  const count = form?.fields.length ?? 0;
  return (
    <>
      <AddFieldSection doc={doc} />
      <PanelSection title={form ? `Felder (${count})` : 'Felder'}>
        {form ? <FieldList doc={doc} form={form} /> : loading && <Hint>…</Hint>}
        <ErrorLine>{error}</ErrorLine>
      </PanelSection>
      {form && count > 1 && <TabOrderSection doc={doc} order={form.tabOrder} />}
      {form && count > 0 && <FormDataSection doc={doc} fields={form.fields} rules={form.logic} />}
    </>
  );
}

/**
 * The form is read inside FieldSections, so for a document that is pure XFA that reading does not
 * even start.
 */
export function FormsPanel({ doc }: DocumentProps) {
  return (
    <div className="flex flex-col">
      <XfaSection doc={doc} />
      {doc.proxy.isPureXfa ? <OnlyFields /> : <FieldSections doc={doc} />}
    </div>
  );
}
