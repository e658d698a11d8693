/** Name, address and tax numbers of the sender or the recipient. */

import { SelectField } from '../../ui/controls/labelled-choice.tsx';
import { TextField, type TextFieldProps } from '../../ui/controls/text-input.tsx';
import type { DraftParty, PartyField } from '../writing/invoice-draft.ts';
import { INVOICE_COUNTRIES } from '../writing/invoice-tables.ts';
import { type ErrorOf, FULL } from './form-section.tsx';

interface PartyFieldsProps {
  /**
   * Begins the path of each error, as in `buyer.city`, and decides which fields appear: tax
   * number, contact and phone are for the seller alone.
   */
  prefix: 'seller' | 'buyer';
  party: DraftParty;
  onChange: (party: DraftParty) => void;
  error: ErrorOf;
}

/**
 * Keeps no state: each edit hands up a copy of the whole party with one field replaced, and the
 * caller has to pass it back for the input to show it.
 */
export function PartyFields({ prefix, party, onChange, error }: PartyFieldsProps) {
  const own = prefix === 'seller';
  // Called as a function, not used as a component: a component defined in here would be a new type
  // at each render, and its input would lose the focus. `input` is spread first, so label, value
  // and handler can't be overridden, and a missing field becomes '' to keep the input controlled.
  const text = (field: PartyField, label: string, { autoComplete, ...input }: Partial<TextFieldProps> = {}) => (
    <TextField
      {...input}
      label={label}
      // The browser knows the person's own address, not the customer's.
      autoComplete={(own && autoComplete) || 'off'}
      value={party[field] ?? ''}
      error={error(`${prefix}.${field}`)}
      onChange={({ target }) => onChange({ ...party, [field]: target.value })}
    />
  );
  return (
    <>
      {text('name', own ? 'Firma oder Name' : 'Name', { styleClass: FULL, autoComplete: 'organization' })}
      {text('street', 'Straße und Hausnummer', { styleClass: FULL, autoComplete: 'street-address' })}
      {text('postcode', 'PLZ', { inputMode: 'numeric', autoComplete: 'postal-code' })}
      {text('city', 'Ort', { autoComplete: 'address-level2' })}
      <SelectField
        label="Land"
        styleClass={FULL}
        options={INVOICE_COUNTRIES}
        value={party.country ?? 'DE'}
        onChange={(country) => onChange({ ...party, country })}
      />
      {text('vatId', 'USt-IdNr.', { placeholder: own ? 'DE123456789' : 'Optional', spellCheck: false })}
      {own && text('taxNumber', 'Steuernummer', { placeholder: 'Wenn keine USt-IdNr.', spellCheck: false })}
      {own && text('contactName', 'Ansprechpartner', { styleClass: FULL, autoComplete: 'name' })}
      {own && text('phone', 'Telefon', { type: 'tel', autoComplete: 'tel' })}
      {text('email', 'E-Mail', {
        type: 'email',
        autoComplete: 'email',
        placeholder: own ? undefined : 'Für XRechnung nötig',
      })}
    </>
  );
}
