/** Asks what a field that has just been drawn is called and what it offers. */

import { useState } from 'react';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { textLoss } from '../../../ui/close-after-asking.ts';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { FormDialog } from '../../../ui/controls/form-dialog.tsx';
import { SelectField } from '../../../ui/controls/labelled-choice.tsx';
import { TextField, type TextFieldProps } from '../../../ui/controls/text-input.tsx';
import { errorMessage } from '../../../ui/error-message.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { actionFromInput, type FieldAction } from '../button-actions.ts';
import { checkNewOption } from '../create-field.ts';
import { uniqueFieldName } from '../field-names.ts';
import { BUTTON_ACTIONS } from '../field-tables.ts';
import { fieldNameSet } from '../form-fields.ts';
import { writeNewFields } from '../write-new-fields.ts';
import { dropNewField, type NewFieldDraft, newFieldStore, typedAboutField } from './new-field-draft.ts';
import { typedOptions } from './typed-options.ts';

/**
 * Action kinds without an entry here need no target, and the dialog shows no input for them.
 */
const actionInputs = (pageCount: number): Partial<Record<FieldAction['kind'], TextFieldProps>> => ({
  url: { label: 'Webadresse', placeholder: 'https://…', inputMode: 'url' },
  page: { label: 'Seite', placeholder: `1 bis ${pageCount}`, inputMode: 'numeric' },
  email: {
    label: 'E-Mail-Adresse',
    placeholder: 'name@beispiel.de',
    inputMode: 'email',
    hint: 'Sendet die Formulardaten aus Acrobat und Reader; in Parvela über „Formulardaten exportieren“.',
  },
});

/**
 * What is typed lives in `newFieldStore` under the document's id, not in the component, so it
 * outlasts the dialog being taken off the screen. Only the error is local. Cancelling and creating
 * both end by dropping the draft.
 */
export function NewFieldDialog({ doc, draft }: { doc: OpenDocument; draft: NewFieldDraft }) {
  const { kind, page, rect, texts, required, actionKind } = draft;
  const change = (changes: Partial<NewFieldDraft>) => newFieldStore.setState({ [doc.id]: { ...draft, ...changes } });
  const close = () => dropNewField(doc.id);
  const [error, setError] = useState<string>();
  // Binds an input to one of the draft's texts. The other texts are copied along, because `change`
  // replaces `texts` as a whole.
  const input = (key: keyof typeof texts): Pick<TextFieldProps, 'value' | 'onChange'> => ({
    value: texts[key],
    onChange: ({ target }) => change({ texts: { ...texts, [key]: target.value } }),
  });
  const actionInput = actionInputs(doc.proxy.numPages)[actionKind];

  // Runs the checks that need no document first, then, for an option, the one that has to wait for
  // the parsed PDF. Each failure keeps the draft and shows its reason. The draft is dropped only
  // once nothing can be refused here any more.
  const create = async () => {
    const [label, typedName] = [texts.label.trim(), texts.name.trim()];
    if (kind === 'button' && !label) return setError('Eine Schaltfläche braucht eine Beschriftung.');
    // A string is the message about an unusable target, anything else the action itself.
    const action = kind === 'button' ? actionFromInput(actionKind, texts.target, doc.proxy.numPages) : undefined;
    if (typeof action === 'string') return setError(action);
    // An option has one value, which may well hold a comma: "2,5 kg".
    const options = kind === 'radio' ? [texts.entries.trim()].filter(Boolean) : typedOptions(texts.entries);
    // Without a typed name the label serves, and without both the kind: an unlabelled dropdown is
    // called "dropdown".
    const name = typedName || label || kind;
    const field = { kind, page, rect, name, label: label || undefined, options, required, action };
    // Only a group name that was typed joins an existing group. An option named after its label
    // must not slip into a group that happens to be called the same.
    const joinsGroup = kind === 'radio' && !!typedName;
    if (kind === 'radio') {
      try {
        const pdf = await pdfDocumentCache(doc.bytes, doc.password);
        // An option that joins no group is checked under a name that is still free, so that a
        // group of the same name can't refuse it. `field` keeps the plain name, and
        // `isNamedFreely` below tells the writing which case it is.
        checkNewOption(pdf, joinsGroup ? field : { ...field, name: uniqueFieldName(name, fieldNameSet(pdf)) });
      } catch (refusal) {
        return setError(errorMessage(refusal));
      }
      // A second Enter may have come meanwhile.
      if (!newFieldStore.getState()[doc.id]) return;
    }
    // Comes before the writing: the missing draft is what stops a second submit that was still
    // waiting for the PDF, and the field is created once.
    close();
    void writeNewFields(doc.id, { label: 'Feld anlegen', fields: [field], isNamedFreely: !joinsGroup });
  };

  return (
    <FormDialog
      title="Neues Feld"
      width="sm"
      submitLabel="Anlegen"
      error={error}
      loss={textLoss(typedAboutField(draft))}
      onSubmit={create}
      onClose={close}
    >
      <TextField
        label="Beschriftung"
        hint="Wird von Screenreadern vorgelesen und als Tooltip gezeigt."
        {...input('label')}
      />
      {kind === 'radio' ? (
        <TextField
          label="Gruppe"
          placeholder="Optionen mit gleichem Gruppennamen schließen sich aus…"
          {...input('name')}
        />
      ) : (
        <TextField label="Feldname" placeholder="Aus der Beschriftung…" {...input('name')} />
      )}
      {kind === 'dropdown' && <TextField label="Einträge" hint="Durch Komma getrennt." {...input('entries')} />}
      {kind === 'radio' && <TextField label="Wert dieser Option" {...input('entries')} />}
      {kind === 'button' && (
        <SelectField
          label="Beim Drücken"
          value={actionKind}
          options={BUTTON_ACTIONS}
          onChange={(actionKind) => change({ actionKind })}
        />
      )}
      {kind === 'button' && actionInput && <TextField {...actionInput} {...input('target')} />}
      {kind !== 'button' && kind !== 'signature' && (
        <Checkbox checked={required} onChange={(required) => change({ required })}>
          Pflichtfeld
        </Checkbox>
      )}
    </FormDialog>
  );
}
